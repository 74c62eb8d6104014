import { alert, confirm } from '../../Common/alerts';
import { Attempt, type Ending } from '../../Common/attempt';
import { isTooLate, TOO_LATE } from '../../Common/confirmed';
import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { enteredNumber, readNumber, sameId } from '../../Common/numbers';
import { type SegmentId, segmentSet } from '../../Common/segments';
import { conversionWords } from '../../communicator/requestEndings';
import { fn_PosConvRequest } from '../../communicator/requests';
import type { DeliveryScope } from '../../DPGateway/delivery';
import { countsLots, shownQuantity } from '../exchange/lotSizes';
import { holdWhileConverting } from '../known/holds';
import { heldBy, mayStillCome } from '../known/missedConversion';
import { productCodes } from '../known/orderCodes';
import type { fn_NetPosition } from '../known/position';
import type { PositionType } from '../known/readPositions';
import { isUnshown } from '../known/unshown';
import { sendConversion } from '../order/sendOrder';
import { contractInWords, contractOnExchange } from '../scrips/contractNames';
import type { Id } from '../scrips/scrip';
import { staysBehind, UNDER_WAY } from './closing';
import { deliverConversion } from './depositorySteps';
import { Held } from './held';
import { heldWords } from './heldWords';
import { hasOwnExit, NO_ACTION } from './squareOff';

export interface fn_GetProductType {
  ProductTypeID: string;
  ProductTypeName: string;
}

export const QUANTITY_KINDS = ['Net Quantity', 'Buy Quantity', 'Sell Quantity'] as const;
export type QuantityKind = (typeof QUANTITY_KINDS)[number];

export const NOT_CONVERTED = 'Position conversion not allowed';
const TRADING = 'Your own order is trading this position now. Cancel it, or convert when it has traded.';
const LATE = 'Your positions do not show yet what you have traded. Try again in a moment.';
export const NOTHING_TO_CONVERT = 'No position available for conversion';

const STAYS = segmentSet('NSEL_DERIVATIVES', 'DGCX_DERIVATIVES', 'BFX_DERIVATIVES', 'MCX_DERIVATIVES');
const STAYS_ALONE = segmentSet('UCX_DERIVATIVES');

/** Why a position stays what it is; nothing when it can become another product. */
export function conversionRefusal(position: fn_NetPosition): string | undefined {
  if (hasOwnExit(position)) return NO_ACTION;
  const { MktSegId } = position.ScripDetail.ScripDet;
  const { CommonMethods: rights } = Global;
  const isAllowed = rights.IsAllowedClientFacility(Constants.C_S_FACILITY_POSITIONCONVERSION);
  if (!isAllowed || !rights.IsLoginAllowed(MktSegId))
    return 'You are currently not allowed to convert the position for this Segment';
  if (STAYS.has(MktSegId) || (!position.IsCombined && STAYS_ALONE.has(MktSegId))) return NOT_CONVERTED;
  const isNone = position.Net_Qty === 0;
  if (position.Product_Type === Constants.C_S_PRODUCTTYPE_MTF_TEXT)
    return isNone ? NOTHING_TO_CONVERT : NOT_CONVERTED;
  return isNone && position.IsCombined ? NOTHING_TO_CONVERT : undefined;
}

/** Segments whose quantities are whole lots. */
const WHOLE_LOTS = segmentSet('NSE_CASH', 'NSE_DERIVATIVES', 'BSE_DERIVATIVES', 'NCDEX_DERIVATIVES');

/** What is wrong, and with which field. */
export interface Fault {
  field: 'product' | 'quantity' | 'exchange';
  text: string;
}

type Side = 'BUY' | 'SELL';

const codeOf = (product: string, segment: Id<SegmentId>): string =>
  [...productCodes(product, segment)][0] ?? '';

/** As the client has entered it. */
interface Wanted {
  quantity: number;
  kind: QuantityKind;
  side: Side;
  product: string;
  requests: readonly fn_PosConvRequest[];
}

interface Share {
  part: fn_NetPosition;
  Quantity: number;
}

/** Moves all or a part of one position to another product, on each exchange where it lies. Made for one opening. */
export class fn_PosConvModel {
  NetPosSelQty: QuantityKind = 'Net Quantity';
  /** As the client enters it. */
  ModifiedQuantity: string;
  SelToProd: fn_GetProductType | undefined;
  readonly ToProduct: readonly fn_GetProductType[];
  fault: Fault | undefined;
  private readonly source: string;
  /** At the last look before it leaves. */
  private held: readonly fn_NetPosition[] = [];

  /** `parts` are the exchanges of a position that lies on several. */
  constructor(
    readonly position: fn_NetPosition,
    private readonly type: PositionType,
    private readonly parts: readonly fn_NetPosition[] = [],
  ) {
    this.source = codeOf(position.Product_Type, position.SegmentId);
    this.ModifiedQuantity = String(this.most);
    this.ToProduct = this.targets();
    this.SelToProd = this.ToProduct[0];
  }

  get isCombined(): boolean {
    return this.position.IsCombined;
  }

  quantityOf(kind: QuantityKind, { Net_Qty, Buy_Qty, Sell_Qty } = this.position): number {
    return Math.abs({ 'Net Quantity': Net_Qty, 'Buy Quantity': Buy_Qty, 'Sell Quantity': Sell_Qty }[kind]);
  }

  /** The most that can be converted. */
  private get most(): number {
    return this.quantityOf(this.NetPosSelQty);
  }

  OnChangeQty(kind: QuantityKind): void {
    this.NetPosSelQty = kind;
    this.ModifiedQuantity = String(this.most);
    this.fault = undefined;
  }

  /** The first exchanges give all that they may before the next one is asked. */
  get arryExeWiseQty(): readonly Share[] {
    let open = readNumber(this.ModifiedQuantity) ?? 0;
    return this.parts.map((part) => {
      const Quantity = Math.max(0, Math.min(open, Math.abs(part.AllowedNetQty)));
      open -= Quantity;
      return { part, Quantity };
    });
  }

  private targets(): fn_GetProductType[] {
    const places = this.isCombined ? this.parts : [this.position];
    const offered = places.flatMap(({ ScripDetail: { ExchangeName, ScripDet } }) =>
      (Global.ExchManager?.PopulateProductTypes(ExchangeName, ScripDet.MktSegId) ?? []).map((name) => ({
        ProductTypeID: codeOf(name, ScripDet.MktSegId),
        ProductTypeName: name,
      })),
    );
    const { C_S_PRODUCTTYPE_MP_VALUE: marginPlus, C_S_PRODUCTTYPE_BRACKET_VALUE: bracket } = Constants;
    const isTarget = ({ ProductTypeID: id }: fn_GetProductType) =>
      ![this.source, marginPlus, bracket].includes(id);
    if (!this.isCombined) return offered.filter(isTarget);
    const isFirst = ({ ProductTypeID: id }: fn_GetProductType, at: number) =>
      id !== '' && offered.findIndex((other) => other.ProductTypeID === id) === at;
    return offered.filter(isFirst).filter(isTarget);
  }

  /** The same words as everywhere else; the first fault counts. */
  private check(): Fault | undefined {
    const { SelToProd, most, position } = this;
    const quantity = enteredNumber(this.ModifiedQuantity);
    if (!SelToProd) return { field: 'product', text: 'To Product cannot be empty' };
    if (!Number.isInteger(quantity)) return { field: 'quantity', text: 'Quantity value is invaild' };
    if (quantity <= 0)
      return { field: 'quantity', text: 'Please enter Quantity between 0 and original quantity / Lot' };
    if (quantity > most) return { field: 'quantity', text: 'Value greater than original quantity / Lot' };
    for (const { ScripDetail } of this.isCombined ? this.filled.map(({ part }) => part) : [position]) {
      const { MktSegId } = ScripDetail.ScripDet;
      if (WHOLE_LOTS.has(MktSegId) && quantity % position.nRegLot !== 0)
        return { field: 'quantity', text: 'Entered quantity not in multiples of Market Lot' };
      if (!Global.User.LoginAllowedVal.split('$').some((segment) => sameId(segment, MktSegId)))
        return { field: 'exchange', text: 'You are currently not allowed to palce order in this segment' };
    }
    return undefined;
  }

  private get filled(): readonly Share[] {
    return this.arryExeWiseQty.filter(({ Quantity }) => Quantity > 0);
  }

  private get side(): Side {
    if (this.NetPosSelQty !== 'Net Quantity') return this.NetPosSelQty === 'Buy Quantity' ? 'BUY' : 'SELL';
    return this.position.Net_Qty < 0 ? 'SELL' : 'BUY';
  }

  /** One for each exchange. */
  private requests(): fn_PosConvRequest[] {
    const single = { part: this.position, Quantity: enteredNumber(this.ModifiedQuantity) };
    return (this.isCombined ? this.filled : [single]).map(({ part, Quantity }) => {
      const { ScripDetail: scrip } = part;
      const isSold = this.isCombined ? part.Net_Qty < 0 : this.side === 'SELL';
      return Object.assign(new fn_PosConvRequest(), {
        MktSegID: scrip.ScripDet.MktSegId,
        Token: part.Token,
        Symbol: scrip.Symbol,
        ScripName: this.isCombined ? contractOnExchange(scrip) : contractInWords(scrip),
        Series: part.series,
        Quantity,
        BuySell: isSold ? '2' : '1',
        ProductType: this.SelToProd!.ProductTypeID,
        SourceProductType: this.source,
      });
    });
  }

  /**
   * Nothing while something is wrong; else it settles when the positions show what came of it. What goes out is what
   * stood there at the tap.
   */
  OnSubmit(scope: DeliveryScope): Promise<unknown> | undefined {
    this.fault = this.check();
    if (this.fault) return undefined;
    const { position, side } = this;
    const requests = this.requests();
    const attempt = new Attempt(position.Whole, { requests }, conversionWords(...requests));
    const conversion = {
      scrip: position.ScripDetail,
      place: requests.map(({ MktSegID: MktSegId, Token }) => ({ MktSegId, Token })).at(-1),
      isCombined: position.IsCombined && sameId(position.SegmentId, Constants.C_V_COMBINED_CASH),
      product: this.SelToProd?.ProductTypeName ?? '',
      quantity: enteredNumber(this.ModifiedQuantity),
      side,
    };
    const kind = this.NetPosSelQty;
    const ending = deliverConversion(
      attempt,
      conversion,
      scope,
      ({ requests }, refused) => {
        const sent = requests.map((request) => ({
          ...request,
          refused,
          before: heldBy(request, this.held, this.type),
        }));
        return sendAll(position.Whole, sent, (text) => attempt.tellLate(text));
      },
      () => this.whyNot({ ...conversion, kind, requests }),
    );
    return ending.then(async (end) => {
      if (!end) alert(`${UNDER_WAY}.`);
      else if (end.end !== 'refused') await Held.settled(this.type, [position], false);
    });
  }

  /**
   * The form may have stood open while the position was closed elsewhere, and so may the question. `doubted` is what was
   * left while nobody knew of an earlier conversion: with less, that was made.
   */
  private async whyNot(wanted: Wanted, asked = '', doubted = 0): Promise<string | undefined> {
    const lookedAt = Date.now();
    let read: Held | undefined;
    const held = await Held.settled(this.type, [this.position], true, false, async () => {
      read = await Held.now(this.type);
      return read;
    });
    if (isTooLate(lookedAt)) return TOO_LATE;
    if (!held) return read ? this.whyUnsettled() : 'Your position could not be read.';
    this.held = held.positions;
    const { quantity, kind, requests } = wanted;
    const now = held.find(this.position);
    const isTurned = kind === 'Net Quantity' && (now?.Net_Qty ?? 0) * this.position.Net_Qty <= 0;
    const left = now && !isTurned ? this.quantityOf(kind, now) : 0;
    if (quantity > left || left < doubted) {
      const words = shownQuantity(left, countsLots(this.position.SegmentId));
      if (left > 0) return `Only ${words} of this position are left.`;
      return `${held.instead(this.position) || 'This position is closed already'}.`;
    }
    const unclear = requests.reduce(
      (sum, request) => sum + mayStillCome(request, held.positions, this.type),
      0,
    );
    const question = this.whatComes(held, wanted, unclear);
    if (question === '' || question === asked) return undefined;
    return (await isWanted(question)) ? this.whyNot(wanted, question, unclear > 0 ? left : 0) : '';
  }

  /** What was traded a moment ago goes on trading; else the positions are late. */
  private whyUnsettled(): string {
    const now = performance.now();
    const { Symbol: name } = this.position.ScripDetail;
    return isUnshown(({ symbol, until }) => symbol === name && until > now) ? TRADING : LATE;
  }

  /** Whoever moves more than is open, or what is closed, ends with two positions. */
  private whatComes(held: Held, { quantity, side, product }: Wanted, unclear: number): string {
    const { position } = this;
    const words = shownQuantity(unclear, countsLots(position.SegmentId));
    const moved = side === 'SELL' ? -quantity : quantity;
    const before = held.net(position);
    const after = before - moved;
    const isPart = after * before >= 0 && Math.abs(after) <= Math.abs(before);
    const both = [
      [position.Product_Type, after],
      [product, held.netIn(product, position) + moved],
    ] as const;
    const notes = new Set([
      unclear > 0 ? `It is not known yet whether ${words} of it were converted before.` : '',
      isPart ? '' : `After this ${heldWords(position, both)}.`,
      staysAfter(held, position, after),
    ]);
    // what was sold in one product and bought in the other is gone, and orders may wait that were to close it
    const other = held.findIn(product, position);
    if (other && held.net(other) * moved < 0) notes.add(staysAfter(held, other, held.net(other) + moved));
    return [...notes].filter(Boolean).join(' ');
  }
}

/** Orders that would close more of it than is left. */
function staysAfter(held: Held, position: fn_NetPosition, after: number): string {
  const before = held.net(position);
  const rest = before === 0 ? 0 : Math.max(0, (Math.abs(held.open(position)) * after) / before);
  return staysBehind(held, position, rest);
}

const isWanted = (note: string): Promise<boolean> =>
  new Promise((answer) => {
    confirm(
      `${note} Convert all the same?`,
      () => answer(true),
      () => answer(false),
    );
  });

/** One for each exchange. */
async function sendAll(
  whole: string,
  requests: readonly Readonly<fn_PosConvRequest>[],
  heardLate: (text: string) => void,
): Promise<Ending> {
  // they stand in one message
  const late = new Map<Readonly<fn_PosConvRequest>, string>();
  const send = (request: Readonly<fn_PosConvRequest>) =>
    holdWhileConverting(whole, request, () =>
      sendConversion(request, (text) => {
        late.set(request, text);
        heardLate([...late.values()].join('<br>'));
      }),
    );
  return together(await Promise.all(requests.map(send)), requests);
}

/** With several exchanges the client reads on which of them it went wrong. */
function together(endings: readonly Ending[], requests: readonly Readonly<fn_PosConvRequest>[]): Ending {
  if (endings.length === 1) return endings[0]!;
  const lost = endings.flatMap(({ end, text }, at) => {
    const request = requests[at]!;
    const quantity = shownQuantity(request.Quantity, countsLots(request.MktSegID));
    return end === 'done'
      ? []
      : [`${quantity} ${request.ScripName}: ${text || conversionWords(request)[end]}`];
  });
  if (lost.length === 0) return { end: 'done' };
  // one that was done has moved something
  const end = endings.every((each) => each.end === 'refused') ? 'refused' : 'unknown';
  return { end, text: lost.join('<br>') };
}
