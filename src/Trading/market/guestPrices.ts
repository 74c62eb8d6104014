import { Global } from '../../Common/Global';
import { intervalOr } from '../../Common/numbers';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { type fn_IndexInfoResponse, fn_MultiTouchLineResponse } from '../../communicator/records';
import { fn_MoreIndicesInfoRequest, fn_MultiTouchLineRequest, SUBSCRIBE } from '../../communicator/requests';
import type { ScripId } from '../../communicator/scrip';
import { ScripMap } from '../../communicator/scripMap';
import { type Follow, onChannel } from '../watchlist/priceRows';

/** How the lists of the market screens know their scrips: values of indices are asked for differently. */
export interface MarketKey extends ScripId {
  isIndex?: boolean;
}

const REFRESH_MS = 10_000;

const followed = new ScripMap<{ key: MarketKey; lists: number }>();
let polling: ReturnType<typeof setInterval> | undefined;
let values: string | undefined;

/**
 * A guest has no live channel: what his lists follow is asked for at once, and again and again. The answers
 * come as live prices do.
 */
function followForGuest(operation: number, scrips: readonly MarketKey[]): void {
  if (operation === SUBSCRIBE) {
    for (const key of scrips) {
      const known = followed.get(key);
      if (known) known.lists++;
      else followed.add(key, { key, lists: 1 });
    }
    ask(scrips);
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
  polling ??= setInterval(
    () => ask(followed.values().map(({ key }) => key)),
    intervalOr(Global.dConfigMaster['AUTOREFRESH_TIMER_VALUE'], REFRESH_MS),
  );
}

/** A client is about to log in. */
export function stopGuestPrices(): void {
  clearInterval(polling);
  Global.pubsub.unsubscribe(values);
  polling = undefined;
  values = undefined;
  followed.clear();
}

function ask(keys: readonly MarketKey[]): void {
  const { MarketDataService } = ScenaGlobal;
  const once = (ScripList: ScripId[]) => ({
    OperationType: SUBSCRIBE,
    ScripList,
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
