import { Global } from '../../Common/Global';
import { intervalOr } from '../../Common/numbers';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { type fn_IndexInfoResponse, fn_MultiTouchLineResponse } from '../../communicator/records';
import { fn_MoreIndicesInfoRequest, fn_MultiTouchLineRequest, SUBSCRIBE } from '../../communicator/requests';
import type { ScripId } from '../../communicator/scrip';
import { ScripMap } from '../../communicator/scripMap';
import type { VendorScrip } from '../../Services/content/quotes';
import { type QuoteVendor, quoteInterval, quoteVendor } from '../../Services/content/quoteVendors';
import { type Follow, type FollowedScrip, onChannel } from '../watchlist/priceRows';

/** How the lists of the market screens know their scrips: values of indices are asked for differently. */
export interface MarketKey extends FollowedScrip {
  isIndex?: boolean;
}

const REFRESH_MS = 10_000;

/** Each scrip of a guest has one: who knows nothing of it is never asked. */
type Source = QuoteVendor | 'broker';

interface Followed {
  key: MarketKey & VendorScrip;
  lists: number;
  source: Source;
  /** A vendor that has fallen silent is not asked the same again and again. */
  isAsked?: boolean;
}

const followed = new ScripMap<Followed>();
const polling = new Map<Source, ReturnType<typeof setInterval>>();
let values: string | undefined;

/**
 * A guest has no live channel: what his lists follow is asked for at once, and again and again. The answers
 * come as live prices do.
 */
function followForGuest(operation: number, scrips: readonly MarketKey[]): void {
  if (operation === SUBSCRIBE) {
    ask(
      scrips.map((key) => {
        const known = followed.get(key);
        if (known) known.lists++;
        return known ?? followed.add(key, { key, lists: 1, source: quoteVendor(key) ?? 'broker' });
      }),
    );
    keepAsking();
  } else {
    for (const key of scrips) {
      const known = followed.get(key);
      if (known && --known.lists === 0) followed.delete(key);
    }
    if (followed.values().length === 0) stopGuestPrices();
  }
}

function keepAsking(): void {
  values ??= Global.pubsub.subscribe('INDEXINFORES', (_, value) => publishValue(value));
  const refresh = intervalOr(Global.dConfigMaster['AUTOREFRESH_TIMER_VALUE'], REFRESH_MS);
  for (const { source } of followed.values()) {
    if (polling.has(source)) continue;
    const interval = source === 'broker' ? refresh : quoteInterval(source, refresh);
    const again = () => ask(followed.values().filter((each) => each.source === source));
    polling.set(source, setInterval(again, interval));
  }
}

function pause(): void {
  for (const timer of polling.values()) clearInterval(timer);
  polling.clear();
}

Global.pubsub.subscribe('APPSUSPEND', pause);
Global.pubsub.subscribe('APPRESUME', () => {
  if (followed.values().length === 0) return;
  ask(followed.values());
  keepAsking();
});

/** A client is about to log in. */
export function stopGuestPrices(): void {
  pause();
  Global.pubsub.unsubscribe(values);
  values = undefined;
  followed.clear();
}

function ask(entries: readonly Followed[]): void {
  askBroker(entries.filter(({ source }) => source === 'broker').map(({ key }) => key));
  for (const entry of entries) if (entry.source !== 'broker') void askVendor(entry, entry.source);
}

function askBroker(keys: readonly MarketKey[]): void {
  const { MarketDataService } = ScenaGlobal;
  const once = (list: readonly MarketKey[]) => ({
    OperationType: SUBSCRIBE,
    ScripList: list.map(({ MktSegId, Token }): ScripId => ({ MktSegId, Token })),
    BypassRequestStore: true,
  });
  const scrips = keys.filter((key) => !key.isIndex);
  const indices = keys.filter((key) => key.isIndex);
  if (scrips.length > 0)
    void MarketDataService.sendTouchLineRequest(Object.assign(new fn_MultiTouchLineRequest(), once(scrips)));
  if (indices.length > 0)
    void MarketDataService.sendIndexInfoRequest(
      Object.assign(new fn_MoreIndicesInfoRequest(), once(indices)),
    );
}

/**
 * The vendors answer by codes of their own: a price belongs to the scrip that was asked for. What fails is asked
 * again next time; who has logged in meanwhile has live prices.
 */
async function askVendor(entry: Followed, vendor: QuoteVendor): Promise<void> {
  if (entry.isAsked) return;
  entry.isAsked = true;
  const { key } = entry;
  try {
    const { askQuote } = await import('../../Services/content/quotes');
    const quote = await askQuote[vendor](key);
    if (!quote || followed.get(key) !== entry) return;
    quote.Scrip = { MktSegId: Number(key.MktSegId), Token: String(key.Token) };
    Global.pubsub.publish('MTLRES', quote);
  } catch {
    // the prices that are shown stay
  } finally {
    entry.isAsked = false;
  }
}

/** The value of an index as a quote, so that lists know one kind of price. */
function publishValue(value: fn_IndexInfoResponse): void {
  const { MktSegId, Token } = value.Scrip;
  if (MktSegId === undefined || Token === undefined) return;
  const quote = Object.assign(new fn_MultiTouchLineResponse(), {
    Scrip: { MktSegId, Token },
    LUT: value.LUT,
    LTP: value.IndexValue,
    ClosePrice: value.ClosingIndexValue,
    OpenPrice: value.OpenIndex,
    HighPrice: value.HighIndex,
    LowPrice: value.LowIndex,
  });
  Global.pubsub.publish('MTLRES', quote);
}

const forEverybody =
  (channel: Follow): Follow =>
  (operation, scrips) =>
    (Global.User.QCToken === '' ? followForGuest : channel)(operation, scrips);

/** Full quotes for clients and guests. */
export const followQuotes = forEverybody(onChannel('MTLREQ'));
/** Last price and close, which indices have no more of. */
export const followLastPrices = forEverybody(onChannel('LTLREQ'));
