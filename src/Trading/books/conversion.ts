import { Attempt } from '../../Common/attempt';
import { whileBusy } from '../../Common/busy';
import { isTooLate, TOO_LATE } from '../../Common/confirmed';
import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { numberOr, readNumber } from '../../Common/numbers';
import { segmentSet } from '../../Common/segments';
import { CONVERSION_ENDED } from '../../communicator/messageCodes';
import type { fn_OnlineResponse } from '../../communicator/records';
import { type Awaited, conversionWords } from '../../communicator/requestEndings';
import { fn_PosConvRequest } from '../../communicator/requests';
import type { DeliveryScope } from '../../DPGateway/delivery';
import type { OpenPopup } from '../../framework/types';
import { holdWhileConverting } from '../known/holds';
import { heldBy, mayStillCome } from '../known/missedConversion';
import { canConvert, type OrderRow, withLegs } from '../known/orderRecord';
import { wordOfStatus } from '../known/orderStatus';
import { ordersNow } from '../known/ordersNow';
import { type fn_NetPosition, positionKey } from '../known/position';
import { DAILY } from '../known/readPositions';
import { tradesNow } from '../known/tradesNow';
import { placedOrder, sendConversion } from '../order/sendOrder';
import { deliverConversion } from '../positions/depositorySteps';
import { Held } from '../positions/held';
import { contractInWords } from '../scrips/contractNames';

const TITLE = 'Position Conversion';
const NOT_READ = 'Your orders could not be read.';
const SHARES = segmentSet('NSE_CASH', 'BSE_CASH', 'MSX_CASH');

const STILL_OPEN = 'It is not known yet whether your last conversion of it was made. ';
const NOTHING_OPEN = 'No position available for conversion';

/** Asks, and turns what is open of a bracket order into an ordinary position. */
export async function convertPosition(row: OrderRow, scope: DeliveryScope): Promise<void> {
  let open = await whileBusy(openQuantity(row));
  let positions: readonly fn_NetPosition[] = [];
  if (open === undefined) return void Global.Popup.showAlert(TITLE, NOT_READ);
  if (open <= 0) return void Global.Popup.showAlert(TITLE, NOTHING_OPEN);
  // while its position changes its product, the order is neither changed nor left
  const order = placedOrder(row.orderGatewayID);
  const conversion = conversionOf(row, open);
  const attempt = new Attempt(order, conversion, conversionWords(conversion));
  const delivery = {
    scrip: row.ScriptName,
    product: SHARES.has(row.ScriptName.ScripDet.MktSegId) ? Constants.C_S_PRODUCTTYPE_DELIVERY_TEXT : '',
    quantity: open,
    side: row.Buy_Sell,
  };
  if (!(await isWanted(row, open))) return;
  let read = '';
  /** It may have traded on while the client was reading: nothing of it may stay without its legs. */
  const whyNot = async (): Promise<string | undefined> => {
    const lookedAt = Date.now();
    const held = await whileBusy(positionOf(row));
    if (!held) return 'Your position could not be read.';
    positions = held.positions;
    const now = await whileBusy(openNow(row));
    if (isTooLate(lookedAt)) return TOO_LATE;
    if (now === undefined) return NOT_READ;
    if (now <= 0) return `${NOTHING_OPEN}.`;
    const doubt = mayStillCome(conversion, positions, DAILY) > 0 ? STILL_OPEN : '';
    if (now === open && (doubt === '' || doubt === read)) return undefined;
    open = now;
    delivery.quantity = now;
    read = doubt;
    return (await isWanted(row, now, doubt)) ? whyNot() : '';
  };
  const send = async (request: Readonly<fn_PosConvRequest>, refused: Awaited['refused']) => {
    const told = tellSent();
    const asked = { ...request, refused, Quantity: open!, before: heldBy(request, positions, DAILY) };
    const ending = await holdWhileConverting(order, asked, () =>
      sendConversion(asked, (text) => {
        told.close();
        attempt.tellLate(text);
      }),
    );
    if (ending.end !== 'done') told.close();
    return ending;
  };
  await deliverConversion(attempt, delivery, scope, send, whyNot);
}

function isWanted({ ScriptName }: OrderRow, quantity: number, doubt = ''): Promise<boolean> {
  const product = SHARES.has(ScriptName.ScripDet.MktSegId) ? 'Delivery' : 'CarryForward';
  const question = `${doubt}Convert Position option shall cancel the pending orders and convert the open position of ${quantity} Qty to ${product} , Please confirm to Continue`;
  return new Promise((answer) => {
    Global.Popup.showConfirm(
      TITLE,
      question,
      () => answer(true),
      () => answer(false),
    );
  });
}

/** What came of it takes the place of this message. */
function tellSent(): OpenPopup {
  const news = Global.pubsub.subscribe('OLRES', (_topic, { MsgCode }: fn_OnlineResponse) => {
    if (MsgCode === CONVERSION_ENDED) popup.close();
  });
  const popup = Global.Popup.showAlert(TITLE, 'Position conversion request sent', () =>
    Global.pubsub.unsubscribe(news),
  );
  return popup;
}

/** Neither book may know yet what one of the legs has just traded: the positions know it last. */
function positionOf({ ScriptName, Product_Type }: OrderRow): Promise<Held | undefined> {
  const { MktSegId, Token } = ScriptName.ScripDet;
  return Held.settled(DAILY, [{ Whole: positionKey(MktSegId, Token, Product_Type) }], false);
}

async function openNow({ orderGatewayID }: OrderRow): Promise<number | undefined> {
  const orders = await ordersNow();
  const row = orders && withLegs(orders).find((each) => each.orderGatewayID === orderGatewayID);
  if (!row) return undefined;
  return canConvert(row) ? openQuantity(row) : 0;
}

/** What its main leg has traded, less what the others have closed of it; nothing when nobody can say. */
async function openQuantity(main: OrderRow): Promise<number | undefined> {
  const legs = [main, ...main.BracketOrderData];
  // what was cancelled need not count as pending: of such a leg only its trades tell
  const trades = legs.some(isBroken) ? await tradesNow() : [];
  const traded = (leg: OrderRow) => {
    if (!isBroken(leg)) return (readNumber(leg.Qty) ?? 0) - (readNumber(leg.Pending_Qty) ?? Number.NaN);
    return numberOr(trades?.find(({ Exc_Ord_No }) => Exc_Ord_No === leg.Exc_Ord_No)?.Qty, 0);
  };
  const open = legs.reduce((sum, leg) => (leg === main ? traded(leg) : sum - traded(leg)), 0);
  return trades && (Number.isNaN(open) ? 0 : open);
}

const isBroken = ({ Status }: OrderRow): boolean =>
  ['Cancelled', 'Rejected'].includes(wordOfStatus(Status) ?? '');

function conversionOf(row: OrderRow, quantity: number): fn_PosConvRequest {
  const { ScripDet, Token, Symbol: symbol, Series } = row.ScriptName;
  return Object.assign(new fn_PosConvRequest(), {
    MktSegID: ScripDet.MktSegId,
    Token,
    Symbol: symbol,
    ScripName: contractInWords(row.ScriptName),
    Series,
    Quantity: quantity,
    BuySell: row.Buy_Sell === 'SELL' ? '2' : '1',
    ProductType: Constants.C_S_PRODUCTTYPE_DELIVERY_CARRYFORWARD_VALUE,
    SourceProductType: Constants.C_S_PRODUCTTYPE_BRACKET_VALUE,
    LegIndicator: Constants.C_V_BRACKET_MAIN_LEG_INDICATOR,
    BOGatewayOrderNo: row.orderGatewayID,
  });
}
