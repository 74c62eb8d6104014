import { Constants } from '../Common/constants';
import { guarded } from '../Common/failures';
import { Global } from '../Common/Global';
import { leadingInteger } from '../Common/numbers';
import { FindValue, RemoveFieldDelimiter } from './fields';
import { ProcessIndexDetailsResponse, ProcessIndexInfoResponse } from './indices';
import { publishMarketStatus } from './marketStatusMessages';
import {
  BRACKET_ACKNOWLEDGED,
  BRACKET_TOLD,
  BROKER_TOLD,
  CONVERSION_ACKNOWLEDGED,
  CONVERSION_ENDED,
  DEPTH,
  EXECUTION_RANGE,
  GAINERS_TOLD,
  HEARTBEAT_ANSWERED,
  INDEX_DETAILS,
  INDEX_VALUE,
  LAST_PRICE,
  LOGGED_OFF,
  LOGGED_ON,
  MARKET_STATUS,
  MOST_ACTIVE_TOLD,
  NEWS,
  ORDER_ACKNOWLEDGED,
  ORDER_TOLD,
  QUOTE,
  STOP_LOSS_TRIGGERED,
  TRADED,
} from './messageCodes';
import { ProcessMostActiveResponse, ProcessTopGainerResponse } from './movers';
import {
  ProcessAlerts,
  ProcessLogonResponse,
  ProcessNewsResponse,
  ProcessOrderAck,
  ProcessPosConvResp,
} from './notifications';
import { type OrderEvent, ProcessOrdResp } from './orderNotification';
import {
  ProcessBestFiveResponse,
  ProcessBestFiveResponseForMW,
  ProcessLTPMultiTouchLineResponse,
  ProcessMultiTouchLineResponse,
  ProcessTERResponse,
} from './quotes';
import type { Results } from './records';
import { fn_OnlineResponse } from './records';
import { ResponseStore } from './responseStore';
import { learnTimeOf } from './times';
import { WorkerHelper } from './workerHelper';

/** What a message may do to the connection that brought it. */
export interface MessageSource {
  readonly SocketChannelId: string;
  /** By the server, which may have ended the session with it. */
  logOff(endsSession: boolean): void;
  answersHeartbeat?(): void;
  answersFollower?(): void;
}

type Handler = (text: string, source: MessageSource) => void;

const CODE = '|64=';
const HEADER = '|63=DX3.0';

const HANDLERS: Record<string, Handler | undefined> = {
  [QUOTE]: on('MTLRES', ProcessMultiTouchLineResponse),
  [LAST_PRICE]: on('MTLRES', ProcessLTPMultiTouchLineResponse),
  [DEPTH]: depth,
  [INDEX_VALUE]: on('INDEXINFORES', ProcessIndexInfoResponse),
  [INDEX_DETAILS]: on('INDEXDETAILSRES', ProcessIndexDetailsResponse),
  [EXECUTION_RANGE]: on('TERRES', ProcessTERResponse),
  [GAINERS_TOLD]: on('TGLRES', ProcessTopGainerResponse),
  [MOST_ACTIVE_TOLD]: on('MASRES', ProcessMostActiveResponse),
  [NEWS]: on('NEWSRES', ProcessNewsResponse),
  [ORDER_TOLD]: order('order'),
  [BRACKET_TOLD]: order('order'),
  [TRADED]: order('trade'),
  [STOP_LOSS_TRIGGERED]: order('stopLossTrigger'),
  [ORDER_ACKNOWLEDGED]: notification(ProcessOrderAck),
  [BRACKET_ACKNOWLEDGED]: notification(ProcessOrderAck),
  [CONVERSION_ACKNOWLEDGED]: notification(ProcessPosConvResp),
  [CONVERSION_ENDED]: notification(ProcessPosConvResp),
  [BROKER_TOLD]: notification(ProcessAlerts),
  [LOGGED_ON]: logOn,
  [MARKET_STATUS]: marketStatus,
  [LOGGED_OFF]: logOff,
  [HEARTBEAT_ANSWERED]: heartbeat,
};

/** Hands one message of a socket to its reader, and what that makes of it to its topic. */
export function ProcessPacketString(text: string, source: MessageSource): void {
  const code = text.indexOf(CODE);
  if (code < 0) return;
  const end = text.indexOf('|', code + 1);
  const handle = HANDLERS[text.slice(code + CODE.length, end < 0 ? undefined : end)];
  if (handle)
    guarded('ProcessPacketString', 'SocketCom', undefined, () => handle(RemoveFieldDelimiter(text), source));
}

function on<T extends keyof Results>(topic: T, read: (text: string) => Results[T] | undefined): Handler {
  return (text, source) => {
    source.answersFollower?.();
    const record = read(text);
    if (record) WorkerHelper.SendMessageToUI(topic, record);
  };
}

function notification(read: (text: string) => fn_OnlineResponse | undefined): Handler {
  return (text) => ResponseStore.SendOnlineResponse(read(text));
}

function order(event: OrderEvent): Handler {
  return notification((text) => ProcessOrdResp(text, event));
}

function depth(text: string, source: MessageSource): void {
  source.answersFollower?.();
  const record = ProcessBestFiveResponse(text);
  if (record) WorkerHelper.SendMessageToUI('B5RES', record);
  if (Global.User.MULTIQC !== 'ON') return;
  const quote = ProcessBestFiveResponseForMW(text);
  if (quote) WorkerHelper.SendMessageToUI('MTLRES', quote);
}

/** A market status may be glued behind the answer to the log-on. */
function logOn(text: string, source: MessageSource): void {
  learnTimeOf(text);
  ResponseStore.SendOnlineResponse(ProcessLogonResponse(text, source.SocketChannelId));
  const [, status] = text.split(HEADER);
  if (status !== undefined) publishMarketStatus(HEADER.slice(1) + status);
}

function marketStatus(text: string): void {
  learnTimeOf(text);
  publishMarketStatus(text);
}

function heartbeat(text: string, source: MessageSource): void {
  learnTimeOf(text);
  source.answersHeartbeat?.();
  Global.pubsub.publish('APPHEARTBEATRES', text);
}

/** Of any other reason the client is told nothing, and his session goes on. */
const LAST_REASON = Constants.C_V_LOGOUT_ERRORCODE_USER_NOT_LOGGEDIN;

function logOff(text: string, source: MessageSource): void {
  const record = new fn_OnlineResponse();
  record.MsgCode = LOGGED_OFF;
  record.MsgData = FindValue(text, 451);
  const reason = leadingInteger(record.MsgData) ?? 0;
  source.logOff(reason >= 1 && reason <= LAST_REASON);
  Global.isSessionExpired = false;
  WorkerHelper.SendMessageToUI('OLRES', record);
}
