import { alert } from '../Common/alerts';
import { guardedAsync, logFailure } from '../Common/failures';
import { Global } from '../Common/Global';
import { numberOr } from '../Common/numbers';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { callService, type ServiceResponse } from '../Common/service';
import { device, type Push } from '../device';
import { markup } from '../framework/markup';

/** What `TopicSubscription` carries: the one way to join or leave a topic of messages. */
export interface TopicRequest {
  strTopic: string;
  unsubscribe: boolean;
}

/** What the broker's buttons hand over: the side, "segment$token", and the recommendation behind it. */
interface TappedAction {
  action?: unknown;
  scrip?: unknown;
  recoId?: string | number | null;
  price?: string | number | null;
}

interface Recommendation {
  side: string;
  segment: string;
  token: string;
  id: string | undefined;
  price: string | undefined;
}

const SOURCE = 'app';
/** Any of these would add a field to an order text or cut a request. */
const SEPARATORS = /[|=$#/]/;

/** Set once the device takes messages. */
let push: Push | undefined;

export const appNotification = {
  /** After the first screen, so that a message that started the application finds its way. */
  async initialize(): Promise<void> {
    if (!device.push) return;
    try {
      await device.push.start({
        registered,
        received,
        acted: ({ callbackData }) => notificationCallback(callbackData),
        failed: (error) => alert(`notify error: ${error}`),
      });
    } catch (error) {
      console.warn('This device takes no messages:', error);
      return;
    }
    push = device.push;
    Global.pubsub.subscribe(
      'TopicSubscription',
      (_topic, request: TopicRequest) => void changeTopic(request),
    );
  },
};

function registered(id: string): void {
  ScenaGlobal.UserPushNotificationRegId = id;
  Global.pubsub.publish('REGKEYSAVE', 'A');
  GetUserSubscribeTopicList();
}

export function GetUserSubscribeTopicList(): void {
  const kind = device.platform === 'iOS' ? 2 : 1;
  const request = `31=${ScenaGlobal.DeviceUDID}|32=${kind}`;
  Global.CommonMethods.AjaxCall(
    Global.URL_TESSVALWCF,
    'FCMGetUserTopicList',
    request,
    GetSubscribeTopicListCallBack,
  );
}

/** Joins the topics that every client gets and those that this one chose. */
export function GetSubscribeTopicListCallBack(reply: ServiceResponse): void {
  const otherPlatform = device.platform === 'iOS' ? 'android' : 'ios';
  try {
    for (const record of (reply.ResponseString ?? '').split(/\r\n|\$/)) {
      if (record === '') continue;
      const [, strTopic, , compulsory, , chosen] = record.split('|');
      if (strTopic === undefined) throw new Error(`"${record}" names no topic`);
      if (strTopic.includes(otherPlatform)) continue;
      if (numberOr(compulsory, 0) > 0 || numberOr(chosen, 0) > 0)
        Global.pubsub.publish('TopicSubscription', { strTopic, unsubscribe: false } satisfies TopicRequest);
    }
  } catch (error) {
    alert(`error in GetSubscribeTopicListCallBack: ${(error as Error).message}`);
    logFailure('GetSubscribeTopicListCallBack', SOURCE, error);
  }
}

async function changeTopic({ strTopic, unsubscribe }: TopicRequest): Promise<void> {
  try {
    await (unsubscribe ? push?.leave(strTopic) : push?.join(strTopic));
  } catch (error) {
    alert(`Push topic subscription error reg ${(error as Error).message}`);
  }
}

function received({ title = '', message }: { title?: string; message?: string }): void {
  if (message === undefined || message === null) return;
  if (Global.User.QCToken === '') {
    Global.Popup.showAlert(title, message);
    return;
  }
  Global.Popup.show({
    title,
    template: () => markup(message) as never,
    scope: ScenaGlobal.RootScope,
    buttons: [
      { text: 'Ok' },
      { text: 'Go to Notification.', action: () => void ScenaGlobal.State.go('Main.Notification') },
    ],
  });
}

/** A buy or sell button of a message was tapped. */
export function notificationCallback(callbackData: unknown): void {
  try {
    const tapped = (
      typeof callbackData === 'string' ? JSON.parse(callbackData) : callbackData
    ) as TappedAction;
    const recommendation = readRecommendation(tapped);
    ScenaGlobal.researchcallid = recommendation.id;
    ScenaGlobal.researchcall_Price = recommendation.price;
    void guardedAsync('fnScripInfoCallback', SOURCE, undefined, () => openOrder(recommendation));
  } catch (error) {
    if (error instanceof UnsafeAction) logFailure('notificationCallback', SOURCE, error);
    else alert(`Error notificationCallback 2 ${(error as Error).message}`);
  }
}

/** An order must never come from a payload that says something else than it seems to. */
class UnsafeAction extends Error {}

function readRecommendation({ action, scrip, recoId, price }: TappedAction): Recommendation {
  const { C_S_ORDER_BUY_TEXT, C_S_ORDER_SELL_TEXT } = Global.Constants;
  const [segment = '', token = '', ...more] = String(scrip).split('$');
  const id = recoId === undefined || recoId === null ? undefined : String(recoId);
  const hasPrice = id !== undefined && price !== null && price !== undefined && Number(price) !== 0;
  const values = [segment, token, id ?? '', hasPrice ? String(price) : ''];
  if (action !== C_S_ORDER_BUY_TEXT && action !== C_S_ORDER_SELL_TEXT)
    throw new UnsafeAction(`The side of a tapped message is ${action}`);
  if (segment === '' || token === '' || more.length > 0 || values.some((value) => SEPARATORS.test(value)))
    throw new UnsafeAction(`A tapped message holds ${JSON.stringify({ scrip, recoId, price })}`);
  return { side: action, segment, token, id, price: hasPrice ? String(price) : undefined };
}

/** Fetches the scrip and opens order entry for it; a guest logs in first. */
async function openOrder({ side, segment, token, id, price }: Recommendation): Promise<void> {
  const [result, { ConvertScripDetailStringToObj }, { orderEntryText }] = await Promise.all([
    callService(
      Global.URL_TRADINGWCF,
      'LoadScripDetailsForApp',
      `5015=${Global.User.SITemplateId}|1=${segment}$7=${token}|`,
    ),
    import('../Trading/helpers/scripText'),
    import('../Trading/helpers/orderEntryText'),
  ]);
  if (result.outcome !== 'reply' || result.reply.ResponseStatus !== true) return;
  const record = (result.reply.ResponseString ?? '').split('|').find((text) => text !== '');
  const scrip = record && ConvertScripDetailStringToObj(record);
  if (!scrip) return;
  const { C_V_RECOMMENDATION_PAGE, C_V_TAG_RECOID, C_V_TAG_RECOPRICE } = Global.Constants;
  let order = orderEntryText({
    BuySell: side,
    ExchName: scrip.ExchangeName,
    InstName: scrip.InstrumentName,
    Symbol: scrip.Symbol,
    Series: scrip.Series,
    ExpDate: scrip.ExpiryDate,
    StrikePrice: scrip.StrikePrice,
    OptionType: scrip.OptionType,
    MarketLot: scrip.MarketLot,
    Qty: '',
    PriceTick: scrip.PriceTick,
    SellPrice: 0,
    BuyPrice: 0,
    DecimalLocator: scrip.DecimalLocator,
    MktSegID: scrip.ScripDet.MktSegId,
    TokenNo: scrip.ScripDet.Token,
    SPOSType: scrip.SPOS,
    POSType: scrip.POS,
    Spread: scrip.Spread,
    FIILimit: scrip.FIILimit,
    NRILimit: scrip.NRILimit,
    DiscQty: '',
    TriggerPrice: '',
    OrderType: '',
    ProductType: '',
    Validity: '',
    GTD: '',
    PageSource: C_V_RECOMMENDATION_PAGE,
    GatewayOrderNo: '',
    ClientOrderNumber: '',
    ExchangeOrderNo: '',
    OrderTime: '',
    BuyQty: 1,
    SellQty: 1,
    LTP: 0,
    ClosePrice: 0,
  });
  if (id !== undefined) order += `|${C_V_TAG_RECOID}=${id}`;
  if (price !== undefined) order += `|${C_V_TAG_RECOPRICE}=${price}`;
  const isLoggedIn = Global.User.QCToken !== '';
  void ScenaGlobal.State.openWith(isLoggedIn ? 'Main.OrderEntry' : 'Main.Login', order);
}
