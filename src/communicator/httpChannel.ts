import { type Ending, endingOf } from '../Common/attempt';
import { guarded } from '../Common/failures';
import { Global } from '../Common/Global';
import { type CallTerms, callService, type ServiceOutcome } from '../Common/service';
import { eachAnswer, FindValue } from './fields';
import { ProcessIndexInfoResponse } from './indices';
import { answerMarketStatus } from './marketStatusMessages';
import {
  DEPTH,
  GAINERS_ANSWERED,
  INDEX_VALUE,
  LAST_PRICE,
  LOGGED_ON,
  MARKET_STATUS,
  MOST_ACTIVE_ANSWERED,
  ORDER_ANSWERED,
  QUOTE,
} from './messageCodes';
import { ProcessMASResponse, ProcessTGLResponse, type ScripTexts } from './movers';
import { HandleOrderResponse, lastLoginNotice } from './notifications';
import { CreateOrderEntryRequest, CreatePositionConvRequest } from './orderMessage';
import { awaitNumber } from './orderNumbers';
import type { fn_OrderEntryRequest } from './orderRequest';
import {
  ProcessBestFiveResponse,
  ProcessLTPMultiTouchLineResponse,
  ProcessMultiTouchLineResponse,
} from './quotes';
import type { Results } from './records';
import { conversionWords, deliver, doubted, orderWords, type RequestWords } from './requestEndings';
import { fn_Comm, isPolled } from './requestHandlers';
import type { fn_MostActiveRequest, fn_PosConvRequest, fn_TopGainerRequest, MoversRequest } from './requests';
import { fn_WCFParser } from './requestTexts';
import { ResponseStore } from './responseStore';
import { WorkerHelper } from './workerHelper';

/** Prices of scrips and indices, and the depth. */
const LIVE_ANSWERS: readonly string[] = [QUOTE, LAST_PRICE, INDEX_VALUE, DEPTH];

// biome-ignore lint/suspicious/noExplicitAny: each answer names the request that it belongs to
type Answer = (reply: string, texts: ScripTexts, request?: any) => void;

const ANSWERS: Record<string, Answer | undefined> = {
  [QUOTE]: eachOn('MTLRES', ProcessMultiTouchLineResponse),
  [LAST_PRICE]: eachOn('MTLRES', ProcessLTPMultiTouchLineResponse),
  [INDEX_VALUE]: eachOn('INDEXINFORES', ProcessIndexInfoResponse),
  [DEPTH]: eachOn('B5RES', ProcessBestFiveResponse),
  [GAINERS_ANSWERED]: (reply, texts, Request) =>
    WorkerHelper.SendMessageToUI('TGLRES', Object.assign(ProcessTGLResponse(reply, texts), { Request })),
  [MOST_ACTIVE_ANSWERED]: (reply, texts, Request) =>
    WorkerHelper.SendMessageToUI('MASRES', Object.assign(ProcessMASResponse(reply, texts), { Request })),
  [MARKET_STATUS]: (reply, _texts, asked) => answerMarketStatus(reply, asked.at),
  [LOGGED_ON]: () => ResponseStore.SendOnlineResponse(lastLoginNotice()),
  // The same text for two orders is two answers.
  [ORDER_ANSWERED]: (reply, _texts, order) =>
    WorkerHelper.SendMessageToUI('OLRES', HandleOrderResponse(reply, order)),
};

function eachOn<T extends keyof Results>(topic: T, read: (answer: string) => Results[T] | undefined) {
  return (reply: string) =>
    eachAnswer(reply, (answer) => {
      const record = read(answer);
      if (record) WorkerHelper.SendMessageToUI(topic, record);
    });
}

/** Sends requests as calls of the trading service; each reply brings its answers. */
export class fn_WCFComm extends fn_Comm {
  protected readonly QCParser = new fn_WCFParser();
  /** Of one call; without it the service's own limit holds. */
  protected limitMs: number | undefined;

  constructor(private readonly texts: ScripTexts) {
    super();
  }

  SendMessage(text: string): void {
    void this.call(text);
  }

  async ManualMarketStatusRequest(): Promise<void> {
    await this.call(this.QCParser.CreateMarketStatusRequest(), { at: performance.now() });
  }

  override HandleTopGainerRequest(request: fn_TopGainerRequest): void {
    void this.askForMovers(request, this.QCParser.CreateTopGainerRequest(request), GAINERS_ANSWERED);
  }

  override HandleMostActiveRequest(request: fn_MostActiveRequest): void {
    void this.askForMovers(request, this.QCParser.CreateMostActiveRequest(request), MOST_ACTIVE_ANSWERED);
  }

  private async askForMovers(request: MoversRequest, text: string, answer: string): Promise<void> {
    const result = await this.call(text, request);
    if (!isAnsweredWith(answer, result)) request.unanswered?.();
  }

  HandleOrderEntryRequest(order: fn_OrderEntryRequest): Promise<Ending | undefined> {
    const words = orderWords(order);
    return deliver(order, words, () =>
      awaitNumber(order, () => this.sendOnce(CreateOrderEntryRequest(order), words, order)),
    );
  }

  /** The result comes on the interactive socket. */
  HandlePositionConversionRequest(request: fn_PosConvRequest): Promise<Ending | undefined> {
    const words = conversionWords(request);
    return deliver(request, words, () => this.sendOnce(CreatePositionConvRequest(request), words));
  }

  /**
   * Never repeated here. Browsers do repeat a request when a connection that was used before breaks without an
   * answer, and cannot be told not to: the copy carries the same client order number. Of conversions not every gateway
   * looks at it.
   */
  private async sendOnce(
    text: string | undefined,
    words: RequestWords,
    order?: fn_OrderEntryRequest,
  ): Promise<Ending> {
    if (text === undefined) return { end: 'refused' };
    return endingOf(
      await this.call(text, order, {
        owner: 'client',
        isApart: !order,
        countsSleep: order && (!order.CancelFlag || order.IsExit),
      }),
      ({ ResponseStatus, ResponseString: answer }) => {
        const isTaken = order ? FindValue(answer, 64) === ORDER_ANSWERED : ResponseStatus;
        if (isTaken) return { end: 'done', text: FindValue(answer, 5022) };
        // fields are no words for a client
        return answer && !answer.includes('=') ? doubted(answer, words) : undefined;
      },
    );
  }

  protected async call(text: string, request?: object, terms: CallTerms = {}): Promise<ServiceOutcome> {
    const { limitMs } = this;
    const wasPolled = isPolled();
    const result = await callService(Global.URL_TRADINGWCF, 'ProcessCommRequest', text, {
      limitMs,
      ...terms,
    });
    if (result.outcome === 'reply')
      guarded('ProcessPacketString', 'WCFCom', undefined, () =>
        this.ProcessPacketString(result.reply.ResponseString ?? '', request, wasPolled && !isPolled()),
      );
    return result;
  }

  /** The first answer's code tells what the reply is. A late one must not take the place of what streams again. */
  private ProcessPacketString(reply: string, request: object | undefined, isOvertaken: boolean): void {
    const code = FindValue(reply, 64);
    if (!isOvertaken || !LIVE_ANSWERS.includes(code)) ANSWERS[code]?.(reply, this.texts, request);
  }
}

export const bringsPrices = (result: ServiceOutcome): boolean =>
  LIVE_ANSWERS.some((code) => isAnsweredWith(code, result));

function isAnsweredWith(code: string, result: ServiceOutcome): boolean {
  return result.outcome === 'reply' && FindValue(result.reply.ResponseString ?? '', 64) === code;
}
