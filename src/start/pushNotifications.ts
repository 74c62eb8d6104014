import { alert } from '../Common/alerts';
import { atSessionEnd } from '../Common/atSessionEnd';
import { guarded, guardedAsync, logFailure } from '../Common/failures';
import { Global } from '../Common/Global';
import { askForSession } from '../Common/login/sessionEnd';
import { numberOr } from '../Common/numbers';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { callForDevice, isHere, replyOf, type ServiceResponse } from '../Common/service';
import { tagValues } from '../Common/text';
import type { fn_User } from '../Common/User';
import { device, type Push, type PushMessage } from '../device';
import { markup } from '../framework/markup';
import type { OpenPopup, PopupOptions, StateService } from '../framework/types';
import { checkTerms, type Recommendation, UnsafeAdvice } from '../Trading/recommendations/terms';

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

const SOURCE = 'app';
const LOGIN = 'Main.Login';
const UNREADABLE = "Your broker's advice can't be read, and nothing was ordered. Ask your broker for it.";

type Visit = StateService['current'];

/**
 * The order that was tapped last, until it has opened, where, and by which client; a guest is none. An older one whose
 * scrip arrives late opens nothing any more.
 */
let tapped: { order: Recommendation; on: Visit; client: fn_User | undefined } | undefined;
/** Messages that a client has opened. */
const shown = new Set<OpenPopup>();

/** What he has opened goes with him; what he has tapped he finds at his next login, and nobody else does. */
atSessionEnd(() => {
  if (Global.User.QCToken === '') {
    for (const message of shown) message.close();
    return;
  }
  // a login
  if (!tapped?.client) return;
  if (isHere(tapped.client)) void openOrder({ ...tapped.order }, tapped.on);
  else tapped = undefined;
});

export const appNotification = {
  /** The client may first be asked whether he wants messages; changes of topics wait for his answer. */
  initialize(): void {
    if (!device.push) return;
    const started = start(device.push);
    Global.pubsub.subscribe('TopicSubscription', async (_topic, request: TopicRequest) => {
      const push = await started;
      if (push) await changeTopic(push, request);
    });
  },
};

async function start(push: Push): Promise<Push | undefined> {
  try {
    await push.start({
      registered,
      received: (message) => void standing().then(() => received(message)),
      acted: ({ callbackData }) => void standing().then(() => notificationCallback(callbackData)),
      failed: (error) => alert(`notify error: ${error}`),
    });
    return push;
  } catch (error) {
    console.warn('This device takes no messages:', error);
    return undefined;
  }
}

/**
 * The tap on a message may have started the application, and a login may be on its way by itself: a client
 * stands somewhere when the first screen is there, or the one that follows the end of his session.
 */
function standing(): Promise<void> {
  const { State } = ScenaGlobal;
  const hasExpired = Global.isSessionExpired && !Global.IsGuestUser;
  if (State.current.name && !hasExpired) return Promise.resolve();
  return new Promise((resolve) => {
    const stop = State.onChanged(() => {
      stop();
      resolve();
    });
  });
}

function registered(id: string): void {
  ScenaGlobal.UserPushNotificationRegId = id;
  Global.pubsub.publish('REGKEYSAVE', 'A');
  GetUserSubscribeTopicList();
}

export function GetUserSubscribeTopicList(): void {
  const kind = device.platform === 'iOS' ? 2 : 1;
  const request = tagValues([
    ['text', String(ScenaGlobal.DeviceUDID)],
    ['choice', kind],
  ]);
  // the device joins them, whoever has gone meanwhile
  void replyOf(callForDevice(Global.URL_TESSVALWCF, 'FCMGetUserTopicList', request)).then(
    (reply) => reply && GetSubscribeTopicListCallBack(reply),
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

async function changeTopic(push: Push, { strTopic, unsubscribe }: TopicRequest): Promise<void> {
  try {
    await (unsubscribe ? push.leave(strTopic) : push.join(strTopic));
  } catch (error) {
    alert(`Push topic subscription error reg ${(error as Error).message}`);
  }
}

/** Android shows the buttons of no message: there the popup has them. */
function received({ title = '', message, callbackData }: PushMessage): void {
  const order = callbackData
    ? guarded('received', SOURCE, undefined, () => readRecommendation(callbackData))
    : undefined;
  // Android hands over the data of a message alone, which need not hold its text
  const text = message ?? (order && 'Your broker has a recommendation for you.');
  if (text === undefined) return;
  const { State } = ScenaGlobal;
  const buttons: PopupOptions['buttons'] = [{ text: 'Ok' }];
  // whoever is still asked for his second factor is no client yet, and not every broker has that screen
  if (!Global.IsGuestUser && State.has('Main.Notification'))
    buttons.push({
      text: 'Go to Notification.',
      // anew, also where the client reads the older ones
      action: () => void State.openWith('Main.Notification', null),
    });
  if (order)
    buttons.push({
      text: order.side === Global.Constants.C_S_ORDER_BUY_TEXT ? 'Buy' : 'Sell',
      action: () => follow(order),
    });
  const popup = Global.Popup.show({
    title,
    template: () => markup(text) as never,
    scope: ScenaGlobal.RootScope,
    buttons,
  });
  shown.add(popup);
  void popup.closed.then(() => shown.delete(popup));
}

/** A buy or sell button of a message was tapped. */
export function notificationCallback(callbackData: unknown): void {
  try {
    follow(readRecommendation(callbackData));
  } catch (error) {
    if (error instanceof UnsafeAdvice) {
      logFailure('notificationCallback', SOURCE, error);
      alert(UNREADABLE);
    } else alert(`Error notificationCallback 2 ${(error as Error).message}`);
  }
}

function follow(recommendation: Recommendation): void {
  ScenaGlobal.researchcallid = recommendation.id;
  ScenaGlobal.researchcall_Price = recommendation.price;
  void openOrder(recommendation);
}

function readRecommendation(callbackData: unknown): Recommendation {
  const { action, scrip, recoId, price } = (
    typeof callbackData === 'string' ? JSON.parse(callbackData) : callbackData
  ) as TappedAction;
  const [segment = '', ...rest] = String(scrip).split('$');
  const id = recoId === undefined || recoId === null ? undefined : String(recoId);
  const hasPrice = id !== undefined && price !== null && price !== undefined && Number(price) !== 0;
  return checkTerms({
    side: String(action),
    segment,
    token: rest.join('$'),
    id,
    price: hasPrice ? String(price) : undefined,
  });
}

/** What he has begun stays: the order of a message that comes late never takes its place under his finger. */
const HIS_OWN = ['Main.OrderEntry', 'Main.BulkOrderEntry', 'Main.OrderResult'];

/** What a login asks is none of it. */
function hasBegunMore(since: Visit, followsLogin: boolean): boolean {
  const { current, isCovered } = ScenaGlobal.State;
  return (isCovered && !followsLogin) || (current !== since && HIS_OWN.includes(current.name));
}

function offerOrder(order: string): void {
  Global.Popup.showAlert(Global.AppMsgBoxTitle, 'The order of your message is ready', undefined, false, {
    text: 'Open it',
    action: () => void showOrder(order),
  });
}

/** Fetches the scrip and opens order entry for it. Who has logged in again since he tapped it did so `before`. */
async function openOrder(recommendation: Recommendation, before?: Visit): Promise<void> {
  const { Progress, State } = ScenaGlobal;
  const on = before ?? State.current;
  const followsLogin = before !== undefined || on.name === '' || on.name === LOGIN;
  tapped = { order: recommendation, on, client: Global.IsGuestUser ? undefined : Global.User };
  // a login has a loader of its own, which is not ours to hide
  const isLoggingIn = State.current.name === LOGIN;
  if (!isLoggingIn) Progress.showLoader();
  // The message may have woken the application after days.
  const session = Global.User.QCToken === '' ? undefined : askForSession();
  const order = await guardedAsync('fnScripInfoCallback', SOURCE, undefined, async () => {
    const { recommendedOrder } = await import('../Trading/recommendations/recommendedOrder');
    return recommendedOrder(recommendation);
  });
  await session;
  if (!isLoggingIn && !Global.isSessionExpired) Progress.hideLoader();
  await standing();
  if (recommendation !== tapped?.order) return;
  // his session has ended: he finds it at his next login
  if (tapped.client && Global.User.QCToken === '') return;
  tapped = undefined;
  if (!order) return;
  if (hasBegunMore(on, followsLogin)) offerOrder(order);
  else await showOrder(order);
}

/** A guest logs in first. */
async function showOrder(order: string): Promise<void> {
  const { State } = ScenaGlobal;
  const isGuest = Global.User.QCToken === '';
  if (isGuest) ScenaGlobal.RedirectState = '';
  if (State.current.name === LOGIN) leaveToLogin(order);
  else await State.openWith(isGuest ? LOGIN : 'Main.OrderEntry', order, { reload: true });
}

/** The login goes on undisturbed, and opens what waits for it; unless it has looked already. */
function leaveToLogin(order: string): void {
  const { State } = ScenaGlobal;
  ScenaGlobal.SharedObject = order;
  const stop = State.onChanged(({ name }) => {
    const isWaiting = ScenaGlobal.SharedObject === order;
    if (isWaiting && (name === LOGIN || Global.User.QCToken === '')) return;
    stop();
    if (isWaiting) void State.openWith('Main.OrderEntry', order, { reload: true });
  });
}
