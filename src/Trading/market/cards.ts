import { ofClient } from '../../Common/clientFields';
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { callService, type ServiceResponse } from '../../Common/service';
import { escapeMarkup, tagValues } from '../../Common/text';
import type { ScreenScope } from '../../framework/types';
import { askFundsSummary } from '../funds/fundsSummary';
import { afterAlerts, afterNews } from '../known/tradeNews';

/** One of the news for a client at the top of the dashboard. */
export interface InfoCard {
  title: string;
  /** May hold plain markup. */
  data: string;
}

const CLIENT_KIND = 'R';
const SUMMARY = -24;
/** Up to where the broker has sent its news to this device. */
const LAST_NEWS = 'LastLoggedOutTime';

/** News of the broker, the client's free funds and his triggered alerts, in the order in which they come. */
export class DashboardCards {
  InfoData: InfoCard[] = [];
  private loading: InfoCard[] | undefined;
  private ends: readonly (() => void)[] = [];

  constructor(private readonly Scope: Pick<ScreenScope, 'refresh'>) {}

  get isLoading(): boolean {
    return this.loading !== undefined;
  }

  /** Those of before stay until new ones come. Cards of an earlier load that come late belong to nobody. */
  async load(): Promise<void> {
    const cards: InfoCard[] = [];
    this.loading = cards;
    const add = (found: readonly InfoCard[]) => {
      if (found.length === 0 || this.loading !== cards) return;
      // they were renewed meanwhile
      if (cards.some(({ title }) => title === found[0]!.title)) return;
      cards.push(...found);
      this.InfoData = cards;
      this.Scope.refresh();
    };
    await Promise.all([fetchFunds().then(add), fetchAlerts().then(add), fetchNews().then(add)]);
    if (this.loading !== cards) return;
    this.loading = undefined;
    this.InfoData = cards;
    this.Scope.refresh();
  }

  /** While the client sees them, they count what has happened since. */
  follow(): void {
    this.leave();
    this.ends = [
      afterNews(() => void this.renew(fetchFunds)),
      afterAlerts(() => void this.renew(fetchAlerts)),
    ];
  }

  leave(): void {
    for (const end of this.ends) end();
    this.ends = [];
  }

  /** The new cards stand where those of their kind stood. Without an answer these stay. */
  private async renew(fetch: () => Promise<InfoCard[]>): Promise<void> {
    const cards = this.InfoData;
    if (cards.length === 0) return;
    const found = await fetch();
    if (found.length === 0 || cards !== this.InfoData) return;
    const isOld = ({ title }: InfoCard) => title === found[0]!.title;
    const place = cards.findIndex(isOld);
    const others = cards.filter((card) => !isOld(card));
    cards.splice(0, cards.length, ...others.toSpliced(place < 0 ? others.length : place, 0, ...found));
    this.Scope.refresh();
  }

  clear(): void {
    this.loading = undefined;
    this.InfoData = [];
  }
}

async function ask(method: string, request: string): Promise<ServiceResponse | undefined> {
  const result = await callService(Global.URL_TRADINGWCF, method, request);
  return result.outcome === 'reply' ? result.reply : undefined;
}

/** No line ends between a minus and its sum. */
const inRupees = (amount: string) => `₹${amount}`.replace('₹-', '-\u2060₹');

async function fetchFunds(): Promise<InfoCard[]> {
  return ((await askFundsSummary()) ?? []).map(({ period, amount }) => ({
    title: 'FUNDS INFO',
    data: `You currently have ${inRupees(escapeMarkup(amount))} (<b>${escapeMarkup(period)}</b>) in your account.`,
  }));
}

async function fetchAlerts(): Promise<InfoCard[]> {
  const { QCToken } = Global.User;
  const request = tagValues([['message', SUMMARY], ...ofClient('userId', 'groupId', 'template')]);
  // not every server sets the status of these counts
  const counts = (await ask('GetUserAlertSummary', `${request}/${QCToken}`))?.ResponseString;
  const [, , , triggered = 0] = (counts ?? '').split('|').map(Number);
  if (!(triggered > 0)) return [];
  return [{ title: 'ALERTS INFO', data: `You currently have ${triggered} Triggered Alerts.` }];
}

/** The last row is no news: it comes back with the next request. */
async function fetchNews(): Promise<InfoCard[]> {
  const { LocalStorage } = ScenaGlobal;
  const { UserId, GroupId, SITemplateId } = Global.User;
  const request = tagValues([
    ['userCode', UserId],
    ['groupCode', GroupId],
    ['template', SITemplateId],
    ['logout', LocalStorage.get(LAST_NEWS)],
    ['clientKind', CLIENT_KIND],
  ]);
  const reply = await ask('GetDashbordCard', request);
  if (!reply?.ResponseStatus || !reply.ResponseString) return [];
  const rows = reply.ResponseString.split('^');
  LocalStorage.set(LAST_NEWS, rows.pop() ?? '');
  return rows
    .filter((row) => row !== '')
    .map((row) => {
      const [data = '', , title = ''] = row.split('|');
      return { title, data };
    });
}
