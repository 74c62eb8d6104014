/*
 * Shows an advertisement page a limited number of times a day. A display is first counted in local
 * storage, and its number picks the page from the broker's settings. Fetching and opening then run
 * side by side: the reply fills the root scope and redraws it, while a timer opens the dialog
 * after the configured delay. The dialog has to be created before it can be opened or closed.
 */
import { guarded } from '../Common/failures';
import { Global } from '../Common/Global';
import { leadingInteger, sameId } from '../Common/numbers';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { callForDevice, type ServiceResponse } from '../Common/service';
import type { ModalDialog, ScreenScope, Template } from '../framework/types';

declare module '../Common/Global' {
  interface GlobalState {
    AdvertiseService: AdvertiseService;
  }
}

export interface AdvertiseScope extends ScreenScope {
  modalAdvertise: ModalDialog;
  AdvertiseData: string;
}

/**
 * Time is that of the day's first display and stays as it is while Count goes up.
 */
interface Shown {
  Time: string;
  Count: number;
}

const FIRST_PAGE = 'Ad1.html';

/** An advertisement of the broker, so many times a day and a while after it was asked for. */
export class AdvertiseService {
  /**
   * Turns false when a page is requested, not when the dialog opens.
   */
  private notAskedYet = true;

  constructor(private readonly template: Template<AdvertiseScope>) {}

  ShowAdvertise(): boolean {
    return this.notAskedYet;
  }

  loadAdvertiseTemplate(): void {
    const scope = ScenaGlobal.RootScope as AdvertiseScope;
    scope.modalAdvertise = ScenaGlobal.ModalDialog.create({ template: this.template, scope });
  }

  openAdvertise(): void {
    (ScenaGlobal.RootScope as AdvertiseScope).modalAdvertise.show();
  }

  closeAdvertise(): void {
    (ScenaGlobal.RootScope as AdvertiseScope).modalAdvertise.hide();
  }

  /** No screen uses it yet. */
  displayAdvertise(): void {
    guarded('AdvertiseService', 'AdvertiseService', undefined, () => {
      this.loadAdvertiseTemplate();
      const { ZORVA_ADVERTISE_TIMES, ZORVA_ADVERTISE_DELAY, ZORVA_ADVERTISE_PAGES } = Global.dConfigMaster;
      // A setting that is missing or has no leading number becomes 0, which turns the display off.
      const limit = leadingInteger(ZORVA_ADVERTISE_TIMES) ?? 0;
      const delay = leadingInteger(ZORVA_ADVERTISE_DELAY) ?? 0;
      const count = countToday(limit);
      if (count === undefined || limit === 0 || delay === 0) return;
      // With "1=Ad1.html,2=Ad2.html" the second display of the day gets Ad2.html, and a third,
      // having no entry, falls back to the first page.
      const pages = (ZORVA_ADVERTISE_PAGES ?? '').split(',').map((entry) => entry.split('='));
      const page = pages.find(([number]) => sameId(number, count))?.[1] ?? FIRST_PAGE;
      this.getAdvertise(page, (reply) => this.advertiseCallBack(reply));
      ScenaGlobal.Timeout(() => this.openAdvertise(), delay * 1000);
    });
  }

  getAdvertise(page: string, callback: (reply: ServiceResponse) => void): void {
    this.notAskedYet = false;
    void callForDevice(Global.URL_TESSVALWCF, 'GetAdvertiseForApps', page).then((result) => {
      if (result.outcome === 'reply') callback(result.reply);
    });
  }

  advertiseCallBack(reply: ServiceResponse): void {
    ScenaGlobal.RootScope['AdvertiseData'] = reply.ResponseString;
    ScenaGlobal.RootScope.refresh();
  }
}

/** The number of this display among today's; nothing when the day has had its share. */
function countToday(limit: number): number | undefined {
  const now = new Date();
  const before = ScenaGlobal.LocalStorage.getObject<Shown | null>('Advertise', null);
  // Days are compared by the device's own calendar, so the count starts again at local midnight.
  const isToday = before && before.Count > 0 && new Date(before.Time).toDateString() === now.toDateString();
  const shown = isToday ? { ...before, Count: before.Count + 1 } : { Time: now.toISOString(), Count: 1 };
  // With a limit of 2 the third try makes 3 and stops before it is stored, so the stored count
  // stays at 2.
  if (isToday && shown.Count > limit) return undefined;
  ScenaGlobal.LocalStorage.setObject('Advertise', shown);
  return shown.Count;
}
