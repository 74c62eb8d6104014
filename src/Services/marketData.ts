import { guardedAsync, logFailure } from '../Common/failures';
import { Global } from '../Common/Global';
import { callForDevice, callService, type ServiceOutcome, type ServiceResponse } from '../Common/service';
import { tagValues } from '../Common/text';
import type { fn_WCFComm } from '../communicator/httpChannel';
import type {
  fn_BestFiveRequest,
  fn_MoreIndicesInfoRequest,
  fn_MostActiveRequest,
  fn_MultiTouchLineRequest,
  fn_TopGainerRequest,
} from '../communicator/requests';
import type { Id } from '../communicator/scrip';

/** The first "$"-field of the answer is the request's id; nothing when there is no answer. */
type LookUpCallback = (answer: string | undefined) => void;

/** What `ScenaGlobal.MarketDataService` offers besides the exchange list. */
export const marketData = {
  // One-shot market data, with or without a session: answers are published as the records of live data.
  sendTouchLineRequest: (request: fn_MultiTouchLineRequest) =>
    ask((channel) => channel.HandleTouchLineRequest(request)),
  sendLTPTouchLineRequest: (request: fn_MultiTouchLineRequest) =>
    ask((channel) => channel.HandleLTPTouchLineRequest(request)),
  sendBestFiveRequest: (request: fn_BestFiveRequest) =>
    ask((channel) => channel.HandleBestFiveRequest(request)),
  sendIndexInfoRequest: (request: fn_MoreIndicesInfoRequest) =>
    ask((channel) => channel.HandleMoreIndicesInfoRequest(request)),
  sendIndicesSubscriptionRequest: (request: { Data?: string }) =>
    ask((channel) => channel.HandleIndexSubscriptionRequest(request)),
  sendIndicesDetailsRequest: (request: { SegmentId: Id }) =>
    ask((channel) => channel.HandleIndexDetailsRequest(request)),
  sendTopGainerLoserRequest: (request: fn_TopGainerRequest) =>
    ask((channel) => channel.HandleTopGainerRequest(request), request.unanswered),
  sendMostActiveRequest: (request: fn_MostActiveRequest) =>
    ask((channel) => channel.HandleMostActiveRequest(request), request.unanswered),

  /** The symbol search of a client. */
  loadSymbolLookUpData: (
    callback: LookUpCallback,
    requestId: number,
    text: string,
    segment: string,
    market: string,
  ) => lookUp('GetSymbolLookUpApps', allowedSegments(), callback, requestId, text, segment, market),

  /** The same for a guest. */
  loadZorvaSymbolLookUpData: (
    callback: LookUpCallback,
    requestId: number,
    text: string,
    segment: string,
    market: string,
  ) => lookUp('GetSymbolLookUpForZorva', undefined, callback, requestId, text, segment, market),

  /** The same in the segments of a mask. */
  loadSymbolLookUpDataForGuest: (
    callback: LookUpCallback,
    requestId: number,
    text: string,
    segment: string,
    market: string,
    segments: number | string,
  ) => lookUp('GetSymbolLookUpApps', segments, callback, requestId, text, segment, market),

  /** Prices of a scrip as the server packs them: 1 of today, 2 of the days before. */
  loadChartData: (callback: LookUpCallback, token: Id, segment: Id, kind: Id) =>
    answerOf('GetChartDataApps', chartRequest(token, segment, kind), callback),

  // Pages and lists that the broker keeps. `failed` runs when there is no reply.
  loadMembershipDetails: content('GetBrokerInformationDetailsApps'),
  loadExchangeTimeDetails: content('GetMarketTimingsDetailsApps'),
  loadAboutUsDetails: content('GetAboutUsDetailsApps'),
  loadOfferDetails: content('GetOfferDetailsApps'),
  loadTermsConditionDetails: content('GetTermsConditionApps'),
  loadPolicyDetails: content('GetClientPolicyApps'),
  loadBranchLocatorDetails: content('GetBranchDetailsForApp'),
  loadExchangeLinksDetails: content('GetExchangeLinksForApp'),
  loadOfferPopupLinksDetails: content('GetOfferPopupLinksForApp'),
  loadTransferFundLinksDetails: content('GetTransferFundLinksForApp'),
  loadEqSIPDisclaimer: content('GetEqSIPDisclaimer', 'URL_EQSIPWCF'),
};

function content(method: string, service: 'URL_TESSVALWCF' | 'URL_EQSIPWCF' = 'URL_TESSVALWCF') {
  return (callback: (reply: ServiceResponse) => void, failed?: () => void): void => {
    void callForDevice(Global[service], method).then((result) => {
      if (result.outcome === 'reply') callback(result.reply);
      else failed?.();
    });
  };
}

let channel: Promise<fn_WCFComm> | undefined;

/** The code for market data comes with the first request. */
async function ask(send: (channel: fn_WCFComm) => void, failed?: () => void): Promise<void> {
  channel ??= openChannel();
  try {
    send(await channel);
  } catch (error) {
    channel = undefined;
    logFailure('sendRequest', 'marketItemservice', error);
    failed?.();
  }
}

async function openChannel(): Promise<fn_WCFComm> {
  const [{ fn_WCFComm }, { TradingGlobal }] = await Promise.all([
    import('../communicator/httpChannel'),
    import('../Trading/tradingMethods'),
  ]);
  return new fn_WCFComm(TradingGlobal.TradingMethods);
}

/** The mapped segments that this client may look up on this kind of device. */
function allowedSegments(): number | string | undefined {
  const { QCToken, ClientfacilityDic, ExchangeAllowedSegment } = Global.User;
  if (QCToken === '') return undefined;
  const facility = ClientfacilityDic?.getItem(Global.DeviceType);
  return String(facility?.nBitValue) === '1' ? facility?.nAllowedSegment : ExchangeAllowedSegment;
}

async function lookUp(
  method: string,
  segments: number | string | undefined,
  callback: LookUpCallback,
  requestId: number,
  text: string,
  segment: string,
  market: string,
): Promise<void> {
  const template = Global.User.SITemplateId || 'HTML5';
  const allowed = segments === undefined ? [] : ([['segments', segments]] as const);
  const request = tagValues([
    ['template', template],
    ['segment', segment],
    ['instrument', market],
    // No name holds these three, which would end the field or the request.
    ['text', text.replace(/[/|=]/g, '')],
    ...allowed,
    ['question', requestId],
  ]);
  await answerOf(method, request, callback);
}

/** The server finds the scrip by its ids; it only wants some symbol and time beside them. */
const chartRequest = (token: Id, segment: Id, kind: Id): string =>
  tagValues([
    ['segment', segment],
    ['token', token],
    ['text', 'TEST'],
    ['time', 0],
    ['isHistory', 0],
    ['days', 0],
    ['chartData', kind],
    ['chartType', 0],
    ['records', 0],
    ['isContinuous', ''],
    ['interval', 0],
    ['template', Global.User.SITemplateId],
  ]);

async function answerOf(method: string, request: string, callback: LookUpCallback): Promise<void> {
  const result = await callService(Global.URL_TRADINGWCF, method, request);
  callback(await guardedAsync(method, 'marketItemservice', undefined, () => answerText(result)));
}

const ZLIB = 0x78;

async function answerText(result: ServiceOutcome): Promise<string | undefined> {
  if (result.outcome !== 'reply' || !result.reply.ResponseStatus) return undefined;
  const bytes = Uint8Array.from(result.reply.ByteData ?? []);
  if (bytes[0] !== ZLIB) return new TextDecoder('latin1').decode(bytes);
  const { TradingGlobal } = await import('../Trading/tradingMethods');
  return TradingGlobal.TradingMethods.UnCompressData(bytes);
}
