import { Global } from '../Common/Global';
import type { SocketChannelId } from './heartbeat';
import { fn_OnlineResponse } from './records';
import { GetCurrentTime } from './times';

/** What the channel itself tells the client, where the message master has no text of its own. */
const TEXTS = {
  TSVK97: 'Live prices are not enabled for this account',
  TSVK98: 'Connected',
  TSVK99: 'Could not connect to live prices',
  TSVK100: 'Order updates disconnected',
  TSVK101: 'Live prices disconnected',
  TSVK102: 'Could not reconnect',
  TSVK103: 'Prices now refresh at intervals',
};

export type NoticeCode = keyof typeof TEXTS;

/** No server brings prices, whichever way they are asked for. */
export const PRICES_STAND_STILL = 'Prices stand still: no server answers at the moment.';
export const NO_NETWORK = 'Prices stand still: this device has no network.';

export function noticeText(code: NoticeCode): string {
  return Global.dMsgMaster[code] || TEXTS[code];
}

export function notice(text: string): fn_OnlineResponse {
  const record = new fn_OnlineResponse();
  record.MsgData = text;
  record.MsgCategory = 'ACK';
  record.MsgTime = GetCurrentTime();
  record.OrderSide = 'LOGIN';
  return record;
}

/** How a connection's end is called; one that never was has another name where there is no second. */
export function lossText(id: SocketChannelId, wasOpen: boolean): string {
  if (Global.User.MULTIQC === 'ON') return noticeText(id === 'Interactive' ? 'TSVK100' : 'TSVK101');
  return wasOpen ? 'Socket disconnected' : noticeText('TSVK99');
}
