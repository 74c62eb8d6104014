import { inIndia } from '../../Common/dates';
import { Global } from '../../Common/Global';
import { sameId } from '../../Common/numbers';
import { clientId } from '../../communicator/orderNumbers';
import { fn_OnlineResponse } from '../../communicator/records';
import { type Awaited, unusualWords } from '../../communicator/requestEndings';
import type { fn_PosConvRequest } from '../../communicator/requests';
import { ResponseStore } from '../../communicator/responseStore';
import { brokersTime } from '../../communicator/times';
import { GetProductTypeValue } from './orderCodes';
import type { fn_NetPosition } from './position';
import { afterGap, LAG_MS, whileUnanswered } from './tradeNews';

const ACKNOWLEDGED = '251';
const ENDED = '252';
/** So long after the positions its own message may still come. */
const LATE_MS = 60_000;

const today = () => inIndia().toDateString();

interface Conversion {
  client: string;
  day: string;
  request: fn_PosConvRequest & Awaited;
  /** What he has read of it in the positions, and when. */
  told?: { isRefusal: boolean; at: number };
}

/** The oldest first. */
let conversions: Conversion[] = [];

/**
 * What becomes of a conversion is told once, and no book lists it. After a gap the positions say it: where shares are
 * still what they were, the client must not believe that they stay overnight.
 */
export function followConversions(): void {
  const sent = whileUnanswered(() => awaited().length > 0, askPositions);
  Global.pubsub.subscribe('POSCONVREQ', (_topic, request: fn_PosConvRequest) => {
    conversions.push({ client: clientId(), day: today(), request });
    sent();
  });
  ResponseStore.readFirst(hear);
  afterGap(askPositions);
}

const ofClient = () => conversions.filter(({ client }) => client === clientId());
const awaited = () => ofClient().filter(({ told }) => !told);

function hear(record: fn_OnlineResponse): void {
  const { MsgCode, isRefusal, Token, isBooked } = record;
  if (isBooked || ![ACKNOWLEDGED, ENDED].includes(MsgCode)) return;
  if (MsgCode === ACKNOWLEDGED && !isRefusal) {
    for (const one of ofClient()) if (sameId(one.request.Token, Token)) one.request.isPassedOn = true;
    return;
  }
  conversions = conversions.filter(({ told }) => !told || performance.now() - told.at < LATE_MS);
  const mine = ofClient().filter(({ request }) => Token === '' || sameId(request.Token, Token));
  // one that still waits for its message gets it: of an earlier one it comes hardly ever
  const ended =
    mine.find(({ told }) => !told) ?? mine.find(({ told }) => told?.isRefusal === isRefusal) ?? mine[0];
  conversions = conversions.filter((one) => one !== ended);
  if (ended && !ended.told) tellLate(ended, record);
  if (!ended?.told) return;
  if (ended.told.isRefusal === isRefusal) record.isShown = true;
  else record.isUnexpected = true;
}

/** Who has read that there was no answer reads this in its place. */
function tellLate({ request }: Conversion, record: fn_OnlineResponse): void {
  request.isHeard = true;
  if (request.ending?.end !== 'unknown' || !request.heardLate || !record.MsgData) return;
  request.heardLate(record.MsgData.trim());
  record.isShown = true;
}

/** False while nobody can say yet what becomes of one. */
async function askPositions(): Promise<boolean | undefined> {
  // he has read that it never left, or the positions are those of another day
  conversions = conversions.filter(
    ({ request, day }) => request.ending?.end !== 'refused' && day === today(),
  );
  if (awaited().length === 0) return undefined;
  const isSettled = ({ endedAt }: Awaited) => endedAt !== undefined && performance.now() - endedAt >= LAG_MS;
  const mine = awaited().filter(({ request }) => isSettled(request));
  const types = new Set(mine.map(({ request }) => typeOf(request)));
  const held = new Map<number, readonly fn_NetPosition[]>();
  for (const type of types) {
    const positions = await positionsOf(type);
    if (!positions) return false;
    held.set(type, positions);
  }
  // a message may have been quicker
  const left = mine.filter((one) => conversions.includes(one));
  for (const conversion of left) tell(conversion, held.get(typeOf(conversion.request))!);
  return awaited().length > 0 ? false : left.length > 0 || undefined;
}

const typeOf = ({ before }: Readonly<fn_PosConvRequest>) => before.type;

async function positionsOf(type: 0 | 1): Promise<fn_NetPosition[] | undefined> {
  const [{ readPositions }, { fn_NetPosition: Position }] = await Promise.all([
    import('./readPositions'),
    import('./position'),
  ]);
  return (await readPositions(type))?.map((record) => new Position(record));
}

/** What both products of a conversion hold on its exchange. */
export function heldBy(
  { MktSegID, Token, SourceProductType, ProductType }: Readonly<fn_PosConvRequest>,
  positions: readonly fn_NetPosition[],
  type: fn_PosConvRequest['before']['type'],
): fn_PosConvRequest['before'] {
  const here = positions.filter((each) => sameId(each.Token, Token) && sameId(each.SegmentId, MktSegID));
  const heldAs = (product: string) =>
    here.find(({ Product_Type }) => GetProductTypeValue(Product_Type) === product)?.Net_Qty ?? 0;
  return { type, source: heldAs(SourceProductType), target: heldAs(ProductType) };
}

function tell(conversion: Conversion, positions: readonly fn_NetPosition[]): void {
  const { Token, MktSegID, Symbol: symbol } = conversion.request;
  const held = positions.filter(
    (each) => sameId(each.Token, Token) && sameId(each.SegmentId, MktSegID) && each.Net_Qty !== 0,
  );
  const isRefusal = !hasMoved(conversion.request, positions);
  const parts = held.map(({ Net_Qty, Product_Type }) => `${Math.abs(Net_Qty)} ${Product_Type}`).join(', ');
  conversion.told = { isRefusal, at: performance.now() };
  const record = new fn_OnlineResponse();
  record.MsgCode = ENDED;
  record.MsgTime = brokersTime();
  record.MsgCategory = 'ACK';
  record.Token = String(Token);
  record.isRefusal = isRefusal;
  record.isBooked = true;
  record.MsgData = isRefusal
    ? `Position not converted: ${symbol}${parts && ` is still ${parts}`}`
    : `Position Conversion: ${symbol} is now ${parts || 'closed'}`;
  tellLate(conversion, record);
  // he has read why
  if (isRefusal && !conversion.request.isPassedOn && unusualWords(conversion.request.ending?.text))
    record.isShown = true;
  ResponseStore.SendOnlineResponse(record);
}

/** As the positions have it; nothing without an answer. */
export async function isConverted(request: Readonly<fn_PosConvRequest>): Promise<boolean | undefined> {
  const positions = await positionsOf(typeOf(request));
  return positions && hasMoved(request, positions);
}

/** Orders may have traded meanwhile in one of the two products: what has left one has come to the other. */
function hasMoved(request: Readonly<fn_PosConvRequest>, positions: readonly fn_NetPosition[]): boolean {
  const { before, BuySell, Quantity } = request;
  const now = heldBy(request, positions, before.type);
  const side = BuySell === '2' ? -1 : 1;
  const [left, come] = [(before.source - now.source) * side, (now.target - before.target) * side];
  return Math.min(left, come) > 0 && Math.max(left, come) >= Number(Quantity);
}
