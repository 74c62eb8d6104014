import { Global } from '../../Common/Global';
import type { SegmentId } from '../../Common/segments';

/** Nobody is logged in when there is none. */
function exchangeManager() {
  const manager = Global.ExchManager;
  if (!manager) throw new Error('No exchange manager before the login');
  return manager;
}

export function GetMarketSegmentId(exchange: string, instrument: string): SegmentId | undefined {
  return exchangeManager().GetMarketSegmentId(exchange, instrument);
}

/** What a blank order starts with. */
export function firstInstrument(): {
  exchange: string;
  instrument: string;
  segmentId: SegmentId | undefined;
} {
  const { ArrExch, InstrumentMaster } = exchangeManager();
  const exchange = ArrExch[0] ?? '';
  const instrument = InstrumentMaster.getItem(exchange)?.split('$')[0] ?? '';
  return { exchange, instrument, segmentId: GetMarketSegmentId(exchange, instrument) };
}
