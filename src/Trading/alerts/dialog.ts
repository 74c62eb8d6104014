import { tellNoAnswer } from '../../Common/alerts';
import { ofClient } from '../../Common/clientFields';
import { guarded } from '../../Common/failures';
import { tagValues } from '../../Common/text';
import type { fn_Scrip } from '../scrips/scrip';
import { scripKey } from '../scrips/scrip';
import { GetMappedMarketSegmentId } from '../scrips/segments';
import { comparableWith, fn_AlertModel } from './alert';
import { addAlert, updateAlert } from './changes';
import { comparisonFaults, type DayBefore, entryFaults, type Faults } from './checks';
import { USE_VALUE } from './parameters';
import { Alerts, askAlerts } from './store';

/** What the client enters: a new alert on a scrip, or another condition for one that he has. */
export class fn_AlertUIModel {
  readonly AlertViewModel = new fn_AlertModel();
  /** The whole contract: one symbol has many. */
  scrip: fn_Scrip | undefined;
  isNewAlert = true;
  /** From the tap until the server's answer. */
  isBusy = false;
  faults: Faults = {};

  get SelAlertDetails(): readonly string[] {
    return comparableWith(this.AlertViewModel.SelParam1);
  }

  NewMWalert(scrip: fn_Scrip): void {
    const alert = this.AlertViewModel;
    const { MktSegId, Token } = scrip.ScripDet;
    alert.ScripData = scripKey(Number(MktSegId), Token);
    alert.Decimals = scrip.DecimalLocator === '0' || !scrip.DecimalLocator ? '100' : scrip.DecimalLocator;
    alert.Symbol = scrip.Symbol;
    this.scrip = scrip;
    alert.InstName = scrip.InstrumentName;
    // an exact price is seldom met
    alert.SelSign = '>';
  }

  /** The list's own alert stays as it is until the server has taken the change. */
  ReInit(alert: fn_AlertModel): void {
    this.isNewAlert = false;
    Object.assign(this.AlertViewModel, alert);
    const known = Alerts.ScripAlertList.find(({ AlertDataList }) => AlertDataList.includes(alert));
    this.scrip = known?.ScripObj;
  }

  readonly OnSelAlertChange = (): void => {
    const alert = this.AlertViewModel;
    if (!this.SelAlertDetails.includes(alert.SelParam2)) alert.SelParam2 = USE_VALUE;
    if (!alert.takesSign && alert.UseValue.startsWith('-')) alert.UseValue = '';
    this.faults = {};
  };

  readonly OnParam2Change = (): void => {
    if (!this.AlertViewModel.comparesWithValue) this.AlertViewModel.UseValue = '';
    this.faults = {};
  };

  /** True when the server has taken it. */
  async save(): Promise<boolean> {
    if (this.isBusy) return false;
    const alert = this.AlertViewModel;
    alert.Remark = alert.Remark.toUpperCase();
    this.faults = entryFaults(alert, Alerts.CheckDuplicateAlert(alert));
    if (this.hasFaults) return false;
    this.isBusy = true;
    try {
      const before = await dayBefore(alert);
      if (before === 'unknown') return false;
      this.faults = comparisonFaults(alert, before);
      if (this.hasFaults) return false;
      return await (this.isNewAlert ? addAlert(alert) : updateAlert(alert));
    } finally {
      this.isBusy = false;
    }
  }

  private get hasFaults(): boolean {
    return Object.keys(this.faults).length > 0;
  }
}

/** Yesterday's prices of the scrip; nothing where the exchange has none. */
async function dayBefore({ ScripData }: fn_AlertModel): Promise<DayBefore | 'unknown' | undefined> {
  const reply = await askAlerts(
    'GetBhavCopyData',
    tagValues([
      ...ofClient('userCode', 'template'),
      ['segment', GetMappedMarketSegmentId(Number(ScripData!.MktSegId))],
      ['token', ScripData!.Token],
    ]),
  );
  const rows = guarded('fn_GetBhavCopyDataCompleted', 'tr_AlertModel', undefined, () =>
    reply ? (JSON.parse(reply.ResponseString).BhavCopyData as DayBefore[]) : undefined,
  );
  if (rows) return rows[0];
  tellNoAnswer();
  return 'unknown';
}
