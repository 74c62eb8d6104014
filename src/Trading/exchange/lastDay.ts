import { formatDate, inIndia, readExpiry } from '../../Common/dates';
import { Global } from '../../Common/Global';
import type { SegmentId } from '../../Common/segments';
import { soon } from '../../Common/soon';
import { type ExchangeTimes, fn_ExchangeTimeModel } from '../market/exchangeTimes';
import { sessionOf } from './marketSession';

/** A contract as an order names it. */
interface Contract {
  SelExchange: string;
  SelExpire: string;
  MarketSegmentId: SegmentId | undefined;
}

const lastDayOf = ({ SelExpire }: Contract): Date | undefined => {
  const day = readExpiry(SelExpire);
  // some servers write 1980 where there is none
  return day && day.getFullYear() > 1980 ? day : undefined;
};

/** Its last day has come, and its market is closed: whether it trades once more, the hours of its exchange say. */
function mayBeOver(contract: Contract): boolean {
  const day = lastDayOf(contract);
  const status = Global.ExchManager?.GetMktStatus(contract.MarketSegmentId);
  return day !== undefined && day <= inIndia() && sessionOf(status) !== 'OPEN';
}

export const needsHours = (contract: Contract): boolean =>
  Global.MTimings.length === 0 && mayBeOver(contract);

/** Without an answer nobody knows them: it keeps nobody from closing what still trades. */
export const learnHours = (): Promise<void> =>
  soon(new Promise<void>((done) => new fn_ExchangeTimeModel().load(done)));

const TIME = /^([01]\d|2[0-3]):[0-5]\d$/;

/** After the close on its last day a contract never trades again. */
export function isOver(contract: Contract): boolean {
  if (!mayBeOver(contract)) return false;
  const hours = Global.MTimings.filter(({ ExchName }) => ExchName.trim() === contract.SelExchange);
  const now = inIndia();
  const isToday = lastDayOf(contract)?.toDateString() === now.toDateString();
  const isPast = (time: string) => !isToday || time <= formatDate(now, 'HH:MM');
  const isClosed = ({ NOpen, NClose }: ExchangeTimes) =>
    TIME.test(NOpen) && TIME.test(NClose) && NOpen < NClose && isPast(NClose);
  return hours.length > 0 && hours.every(isClosed);
}
