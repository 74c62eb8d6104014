import { inIndia } from '../../Common/dates';
import { Global } from '../../Common/Global';
import { sameId } from '../../Common/numbers';
import type { SegmentId } from '../../Common/segments';
import { CONVERSION_ACKNOWLEDGED, CONVERSION_ENDED } from '../../communicator/messageCodes';
import { clientId } from '../../communicator/orderNumbers';
import { fn_OnlineResponse } from '../../communicator/records';
import { type Awaited, isUsual } from '../../communicator/requestEndings';
import type { fn_PosConvRequest } from '../../communicator/requests';
import { ResponseStore } from '../../communicator/responseStore';
import { brokersTime } from '../../communicator/times';
import { inWords } from '../scrips/termWords';
import { LATEST_MS } from './absentOrders';
import { productCodes } from './orderCodes';
import type { fn_NetPosition } from './position';
import { afterGap, LAG_MS, whileUnanswered } from './tradeNews';

/** So long after the positions its own message may still come. */
const LATE_MS = 60_000;
/** Until its answer has come. */
const SOON_MS = 500;

const today = () => inIndia().toDateString();

interface Conversion {
  client: string;
  day: string;
  request: fn_PosConvRequest & Awaited;
  /** The same, sent before, that the positions did not show yet when it left. */
  ahead: readonly Conversion[];
  isRefused?: true;
  /** What he has read of it in the positions, and when. */
  told?: { isRefusal: boolean; at: number };
  /** He has read that nobody can say yet. */
  isOpen?: true;
  /** Its own message has come. */
  heardAt?: number;
}

/** The oldest first. */
let conversions: Conversion[] = [];

/**
 * What becomes of a conversion is told once, and no book lists it. Where it is not told the positions say it: where
 * shares are still what they were, the client must not believe that they stay overnight.
 */
export function followConversions(): void {
  const sent = whileUnanswered(() => awaited().length > 0, askPositions, LAG_MS + SOON_MS);
  Global.pubsub.subscribe('POSCONVREQ', (_topic, request: fn_PosConvRequest) => {
    const isRecent = (at = performance.now()) => performance.now() - at < LATE_MS;
    conversions = conversions.filter(({ told, heardAt }) => isRecent(heardAt ?? told?.at));
    const ahead = awaited().filter((one) => isSame(one.request, request) && !isShownIn(request.before, one));
    conversions.push({ client: clientId(), day: today(), request, ahead });
    sent();
  });
  ResponseStore.readFirst(hear);
  afterGap(askPositions);
}

const ofClient = () => conversions.filter(({ client }) => client === clientId());
/** No message has said what became of them. */
const unheard = () =>
  ofClient().filter(({ heardAt, request }) => !heardAt && request.ending?.end !== 'refused');
const awaited = () => unheard().filter(({ told }) => !told);

/** Of the same position into the same product. */
const isSame = (one: Readonly<fn_PosConvRequest>, other: Readonly<fn_PosConvRequest>): boolean =>
  sameId(one.Token, other.Token) &&
  sameId(one.MktSegID, other.MktSegID) &&
  one.BuySell === other.BuySell &&
  one.SourceProductType === other.SourceProductType &&
  one.ProductType === other.ProductType;

/**
 * So many of the same may still be converted beside what these positions show: who asks again has twice as many. What
 * only the positions have told as refused may come all the same.
 */
export const mayStillCome = (
  request: Readonly<fn_PosConvRequest>,
  positions: readonly fn_NetPosition[],
  type: Before['type'],
): number =>
  sumOf(
    unheard().filter(
      (one) =>
        one.told?.isRefusal !== false &&
        isSame(one.request, request) &&
        one.request.BOGatewayOrderNo === request.BOGatewayOrderNo &&
        busyMs(one.request) > 0 &&
        !(typeOf(one.request) === type && hasMoved(one, positions)),
    ),
  );

/**
 * Those that a message may mean: some name no scrip, and some no product. Of two into one product the quantity tells which
 * it is. A refusal may name the product that stays: where nothing is to become that one, what is to leave it is meant.
 */
export function meantBy<One extends { request: Readonly<fn_PosConvRequest>; heardAt?: number }>(
  { Token, Position, Quantity, isRefusal }: fn_OnlineResponse,
  all: readonly One[],
): readonly One[] {
  const product = Position?.Product;
  const ofScrip = all.filter(({ request }) => Token === '' || sameId(request.Token, Token));
  const into = ofScrip.filter(({ request }) => !product || request.ProductType === product);
  const isUnderWay = ({ heardAt }: One) => heardAt === undefined;
  const leaving = ofScrip.filter((one) => isUnderWay(one) && one.request.SourceProductType === product);
  const named = isRefusal && leaving.length > 0 && !into.some(isUnderWay) ? leaving : into;
  const alike = named.filter(({ request }) => Number(request.Quantity) === Quantity);
  return alike.length > 0 ? alike : named;
}

function hear(record: fn_OnlineResponse): void {
  const { MsgCode, isRefusal, isBooked } = record;
  if (isBooked || ![CONVERSION_ACKNOWLEDGED, CONVERSION_ENDED].includes(MsgCode)) return;
  const his = meantBy(record, ofClient());
  if (MsgCode === CONVERSION_ACKNOWLEDGED && !isRefusal) {
    for (const { request } of his) request.isPassedOn = true;
    return;
  }
  // a browser repeats what broke, and the gateway refuses the copy
  if (
    MsgCode === CONVERSION_ACKNOWLEDGED &&
    his.length > 0 &&
    his.every(({ request }) => request.isPassedOn)
  ) {
    Object.assign(record, { isShown: true, isCopy: true });
    return;
  }
  const mine = his.filter(({ heardAt }) => !heardAt);
  // one that still waits for its message gets it: of an earlier one it comes hardly ever
  const ended =
    mine.find(({ told }) => !told) ?? mine.find(({ told }) => told?.isRefusal === isRefusal) ?? mine[0];
  if (!ended) return;
  ended.heardAt = performance.now();
  if (isRefusal) noteRefused(ended);
  else setTimeout(lookForCopy, LAG_MS, ended);
  if (!ended.told) tellLate(ended, record);
  else if (ended.told.isRefusal === isRefusal) record.isShown = true;
  else record.isUnexpected = true;
}

function noteRefused(conversion: Conversion): void {
  const { request } = conversion;
  conversion.isRefused = true;
  request.refused?.(Number(request.Quantity));
}

/** Who has read that there was no answer, or that nobody can say yet, reads this in its place. */
function tellLate({ request, isOpen }: Conversion, record: fn_OnlineResponse): void {
  request.isHeard = true;
  const isAwaited = isOpen || request.ending?.end === 'unknown';
  if (!isAwaited || !request.heardLate || !record.MsgData) return;
  request.heardLate(record.MsgData.trim());
  record.isShown = true;
}

/** What the gateway has passed on may take its time. */
const isDue = ({ endedAt, isPassedOn }: Awaited): boolean =>
  endedAt !== undefined && performance.now() - endedAt >= (isPassedOn ? 2 * LAG_MS : LAG_MS);

/** False while nobody can say yet what becomes of one. */
async function askPositions(): Promise<boolean | undefined> {
  // he has read that it never left, or the positions are those of another day
  conversions = conversions.filter(
    ({ request, day }) => request.ending?.end !== 'refused' && day === today(),
  );
  if (awaited().length === 0) return undefined;
  const mine = awaited().filter(({ request }) => isDue(request));
  const types = new Set(mine.map(({ request }) => typeOf(request)));
  const held = new Map<number, readonly fn_NetPosition[]>();
  for (const type of types) {
    const positions = await positionsOf(type);
    if (!positions) return false;
    held.set(type, positions);
  }
  // a message may have been quicker
  const left = mine.filter((one) => awaited().includes(one));
  for (const conversion of left) {
    const positions = held.get(typeOf(conversion.request))!;
    if (hasMoved(conversion, positions) || openMs(conversion.request) <= 0) tell(conversion, positions);
    else if (!conversion.isOpen) tellOpen(conversion, positions);
  }
  return awaited().length > 0 ? false : left.length > 0 || undefined;
}

/** Not every gateway knows a copy of a conversion, and each is told as what was asked for. */
async function lookForCopy(conversion: Conversion): Promise<void> {
  const isHere = () => conversion.client === clientId();
  const positions = isHere() && (await positionsOf(typeOf(conversion.request)));
  if (positions && isHere() && isMore(conversion, positions)) tell(conversion, positions);
}

const typeOf = ({ before }: Readonly<fn_PosConvRequest>) => before.type;

async function positionsOf(type: 0 | 1): Promise<fn_NetPosition[] | undefined> {
  const [{ readPositions }, { fn_NetPosition: Position }] = await Promise.all([
    import('./readPositions'),
    import('./position'),
  ]);
  return (await readPositions(type))?.map((record) => new Position(record));
}

/** On its exchange: what is left in the product of before, and what has come to the new one, sold again or not. */
export function heldBy(
  { MktSegID, Token, BuySell, SourceProductType, ProductType }: Readonly<fn_PosConvRequest>,
  positions: readonly fn_NetPosition[],
  type: Before['type'],
): Before {
  const here = positions.filter((each) => sameId(each.Token, Token) && sameId(each.SegmentId, MktSegID));
  const heldAs = (product: string) =>
    here.find(({ Product_Type }) => productCodes(Product_Type, MktSegID).has(product));
  const target = heldAs(ProductType);
  const come = BuySell === '2' ? -(target?.Sell_Qty ?? 0) : (target?.Buy_Qty ?? 0);
  const source = heldAs(SourceProductType)?.Net_Qty ?? 0;
  return { type, source, target: come, targetNet: target?.Net_Qty ?? 0 };
}

/** So long a busy gateway may still convert it. */
const busyMs = ({ endedAt }: Awaited): number =>
  endedAt === undefined ? 0 : endedAt + LATEST_MS - performance.now();

/** So long he reads that nobody can say yet; where the service may have said no, he reads that at once. */
const openMs = (request: Awaited): number => (doubtfulWords(request) ? 0 : busyMs(request));

/** Of the service, where they are not known as a yes. */
function doubtfulWords({ ending, isPassedOn }: Awaited): string {
  const words = (ending?.end === 'done' ? ending.text : ending?.words)?.trim() ?? '';
  return isPassedOn || isUsual(words) ? '' : words;
}

/** "10 Margin, 5 Delivery" */
function stillHeld({ Token, MktSegID }: Readonly<fn_PosConvRequest>, all: readonly fn_NetPosition[]): string {
  const held = all.filter(
    (each) => sameId(each.Token, Token) && sameId(each.SegmentId, MktSegID) && each.Net_Qty !== 0,
  );
  return held.map(({ Net_Qty, Product_Type }) => `${Math.abs(Net_Qty)} ${inWords(Product_Type)}`).join(', ');
}

/** He may hold other contracts of the same symbol. */
const nameOf = ({ ScripName, Symbol: symbol }: Readonly<fn_PosConvRequest>): string => ScripName || symbol;

const endOf = (request: Readonly<fn_PosConvRequest>, MsgData: string): fn_OnlineResponse =>
  Object.assign(new fn_OnlineResponse(), {
    MsgCode: CONVERSION_ENDED,
    MsgTime: brokersTime(),
    MsgCategory: 'ACK',
    Token: String(request.Token),
    isBooked: true,
    MsgData,
  });

function tellOpen(conversion: Conversion, positions: readonly fn_NetPosition[]): void {
  const { request } = conversion;
  const parts = stillHeld(request, positions);
  conversion.isOpen = true;
  request.heardLate?.(
    `Not known yet whether your position was converted${parts && `: ${nameOf(request)} is still ${parts}`}`,
  );
  setTimeout(askPositions, openMs(request));
}

function tell(conversion: Conversion, positions: readonly fn_NetPosition[]): void {
  const { request } = conversion;
  const name = nameOf(request);
  const isRefusal = !hasMoved(conversion, positions);
  const parts = stillHeld(request, positions);
  const answer = doubtfulWords(request);
  const record = endOf(request, `Position Conversion: ${name} is now ${parts || 'closed'}`);
  record.isRefusal = isRefusal;
  if (isRefusal) {
    // another one of the same scrip may be on its way
    record.Position = {
      MktSegId: Number(request.MktSegID) as SegmentId,
      Token: record.Token,
      Symbol: request.Symbol,
      Product: request.ProductType,
    };
    record.Quantity = Number(request.Quantity);
    record.MsgData = `Position not converted: ${name}${parts && ` is still ${parts}`}`;
    if (answer) record.MsgData += `. The answer to your request was: ${answer}`;
  } else if (isMore(conversion, positions)) {
    const [moved] = movedIn(request, heldNow(request, positions));
    record.MsgData = `${moved} ${name} were converted, not ${request.Quantity}: it is now ${parts}`;
    record.isUnexpected = true;
  }
  conversion.told = { isRefusal, at: performance.now() };
  if (isRefusal) noteRefused(conversion);
  tellLate(conversion, record);
  ResponseStore.SendOnlineResponse(record);
}

/** As the positions have it; nothing without an answer. */
export async function isConverted(request: Readonly<fn_PosConvRequest>): Promise<boolean | undefined> {
  const positions = await positionsOf(typeOf(request));
  return positions && isMoved(request, heldNow(request, positions));
}

type Before = fn_PosConvRequest['before'];

const heldNow = (request: Readonly<fn_PosConvRequest>, positions: readonly fn_NetPosition[]): Before =>
  heldBy(request, positions, typeOf(request));

/** What has left one product and come to the other, the smaller first: orders may have traded in one of them. */
function movedIn(
  { before, BuySell }: Readonly<fn_PosConvRequest>,
  now: Before,
): [least: number, most: number] {
  const side = BuySell === '2' ? -1 : 1;
  const left = (before.source - now.source) * side;
  // not every broker counts a conversion among what was bought and sold
  const come = Math.max((now.target - before.target) * side, (now.targetNet - before.targetNet) * side);
  return [Math.min(left, come), Math.max(left, come)];
}

function isMoved(request: Readonly<fn_PosConvRequest>, now: Before, more = 0): boolean {
  const [least, most] = movedIn(request, now);
  return least > 0 && most >= Number(request.Quantity) + more;
}

const isShownIn = (now: Before, { request }: Conversion): boolean =>
  typeOf(request) !== now.type || isMoved(request, now);

const sumOf = (all: readonly Conversion[]): number =>
  all.reduce((sum, { request: { Quantity } }) => sum + Number(Quantity), 0);

/** Beside what was asked for before it. */
function hasMoved({ request, ahead }: Conversion, positions: readonly fn_NetPosition[]): boolean {
  const others = sumOf(ahead.filter(({ isRefused }) => !isRefused));
  return isMoved(request, heldNow(request, positions), others);
}

/** Than he has asked for, also since then. */
function isMore(conversion: Conversion, positions: readonly fn_NetPosition[]): boolean {
  const { request, ahead } = conversion;
  const later = ofClient().slice(ofClient().indexOf(conversion));
  const asked = later.filter(
    ({ request: { Token, MktSegID } }) => sameId(Token, request.Token) && sameId(MktSegID, request.MktSegID),
  );
  const [moved] = movedIn(request, heldNow(request, positions));
  return moved >= sumOf([...ahead, ...asked]) + Number(request.Quantity);
}
