import { guarded } from '../Common/failures';
import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { callService, type ServiceOutcome } from '../Common/service';
import { eachAnswer, FindValue } from './fields';
import { ProcessIndexInfoResponse } from './indices';
import { publishMarketStatus } from './marketStatus';
import { ProcessMASResponse, ProcessTGLResponse, type ScripTexts } from './movers';
import { HandleOrderResponse, lastLoginNotice } from './notifications';
import { CreateOrderEntryRequest, CreatePositionConvRequest } from './orderMessage';
import type { fn_OrderEntryRequest } from './orderRequest';
import { fn_WCFParser } from './parser';
import {
  ProcessBestFiveResponse,
  ProcessLTPMultiTouchLineResponse,
  ProcessMultiTouchLineResponse,
} from './quotes';
import { fn_Comm } from './requestHandlers';
import type { fn_MostActiveRequest, fn_PosConvRequest, fn_TopGainerRequest, MoversRequest } from './requests';
import { ResponseStore } from './responseStore';
import { type Results, WorkerHelper } from './workerHelper';

const ORDER_ANSWERED = '121';
const GAINERS_ANSWERED = '161';
const MOST_ACTIVE_ANSWERED = '162';

/** What moves money or shares: where the client sees whether it has arrived. */
const ENDS = {
  order: {
    notSent: 'Your order was not sent.',
    noAnswer: 'No answer. Check the order book before you send it again.',
  },
  conversion: {
    notSent: 'Your position conversion was not sent.',
    noAnswer: 'No answer. Check your positions before you send it again.',
  },
};

type Answer = (reply: string, texts: ScripTexts, request?: MoversRequest) => void;

const ANSWERS: Record<string, Answer | undefined> = {
  '209': eachOn('MTLRES', ProcessMultiTouchLineResponse),
  '348': eachOn('MTLRES', ProcessLTPMultiTouchLineResponse),
  '222': eachOn('INDEXINFORES', ProcessIndexInfoResponse),
  '128': eachOn('B5RES', ProcessBestFiveResponse),
  [GAINERS_ANSWERED]: (reply, texts, Request) =>
    WorkerHelper.SendMessageToUI('TGLRES', Object.assign(ProcessTGLResponse(reply, texts), { Request })),
  [MOST_ACTIVE_ANSWERED]: (reply, texts, Request) =>
    WorkerHelper.SendMessageToUI('MASRES', Object.assign(ProcessMASResponse(reply, texts), { Request })),
  '110': (reply) => publishMarketStatus(reply, 'http'),
  '102': () => ResponseStore.SendOnlineResponse(lastLoginNotice()),
  // The same text for two orders is two answers.
  [ORDER_ANSWERED]: (reply) => WorkerHelper.SendMessageToUI('OLRES', HandleOrderResponse(reply)),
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
  private unanswered = 0;

  constructor(private readonly texts: ScripTexts) {
    super();
  }

  get isWaiting(): boolean {
    return this.unanswered > 0;
  }

  SendMessage(text: string): void {
    void this.call(text);
  }

  ManualMarketStatusRequest(): void {
    this.SendMessage(this.QCParser.CreateMarketStatusRequest());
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

  async HandleOrderEntryRequest(order: fn_OrderEntryRequest): Promise<void> {
    const isAnswered = await this.sendOnce(
      'order',
      CreateOrderEntryRequest(order),
      (reply) => FindValue(reply, 64) === ORDER_ANSWERED,
    );
    if (!isAnswered) order.unanswered?.();
  }

  /** The result comes on the interactive socket. */
  HandlePositionConversionRequest(request: fn_PosConvRequest): void {
    void this.sendOnce('conversion', CreatePositionConvRequest(request), () => true);
  }

  /**
   * Never repeated here; the client hears of every other end than an answer. Browsers do repeat a request when a
   * connection that was used before breaks without an answer, and cannot be told not to: the copy carries the
   * same client order number.
   */
  private async sendOnce(
    kind: keyof typeof ENDS,
    text: string | undefined,
    isAnswer: (reply: string) => boolean,
  ): Promise<boolean> {
    const { UserId } = Global.User;
    const result = text === undefined ? undefined : await this.call(text);
    if (result?.outcome === 'reply' && isAnswer(result.reply.ResponseString ?? '')) return true;
    const mayHaveArrived = result?.outcome === 'reply' || result?.outcome === 'failed';
    if (UserId === Global.User.UserId) tell(mayHaveArrived ? ENDS[kind].noAnswer : ENDS[kind].notSent);
    return false;
  }

  private async call(text: string, request?: MoversRequest): Promise<ServiceOutcome> {
    const { UserId } = Global.User;
    this.unanswered++;
    const result = await callService(Global.URL_TRADINGWCF, 'ProcessCommRequest', text);
    this.unanswered--;
    // What one client asked for is none of the next one's.
    if (result.outcome === 'reply' && UserId === Global.User.UserId)
      guarded('ProcessPacketString', 'WCFCom', undefined, () =>
        this.ProcessPacketString(result.reply.ResponseString ?? '', request),
      );
    return result;
  }

  /** The first answer's code tells what the reply is. */
  private ProcessPacketString(reply: string, request?: MoversRequest): void {
    ANSWERS[FindValue(reply, 64)]?.(reply, this.texts, request);
  }
}

function isAnsweredWith(code: string, result: ServiceOutcome): boolean {
  return result.outcome === 'reply' && FindValue(result.reply.ResponseString ?? '', 64) === code;
}

function tell(text: string): void {
  ScenaGlobal.Progress.hideLoader();
  Global.Popup.showAlert(Global.AppMsgBoxTitle, text);
}

/** For a request that comes while no session is open. */
export function tellNotSent(kind: keyof typeof ENDS): void {
  tell(ENDS[kind].notSent);
}
