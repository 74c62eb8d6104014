import { Global } from '../Common/Global';
import { readNumber } from '../Common/numbers';
import { RequestStore } from './requestStore';
import {
  type fn_BestFiveRequest,
  type fn_MoreIndicesInfoRequest,
  type fn_MostActiveRequest,
  type fn_MultiTouchLineRequest,
  type fn_TopGainerRequest,
  SUBSCRIBE,
} from './requests';
import type { fn_QCParser } from './requestTexts';
import { ResponseStore } from './responseStore';
import type { Id, ScripId } from './scrip';
import { WorkerHelper } from './workerHelper';

type ListRequest = fn_MultiTouchLineRequest | fn_MoreIndicesInfoRequest;
type Write = (operation: Id, scrips: readonly ScripId[]) => string;

/** What every channel does with the requests of the screens: counts them, writes them and sends them. */
export abstract class fn_Comm {
  protected abstract readonly QCParser: fn_QCParser;

  abstract SendMessage(text: string): void;

  HandleTouchLineRequest(request: fn_MultiTouchLineRequest): void {
    const scrips = everyOneWhenPolled(request, scripsToSend(request, RequestStore.GetTouchLineScripList));
    this.sendList(request, scrips, (...list) => this.QCParser.CreateTouchLineRequest(...list));
  }

  HandleLTPTouchLineRequest(request: fn_MultiTouchLineRequest): void {
    const scrips = everyOneWhenPolled(request, scripsToSend(request, RequestStore.GetLTPTouchLineScripList));
    this.sendList(request, scrips, (...list) => this.QCParser.CreateLTPTouchLineRequest(...list));
  }

  HandleMoreIndicesInfoRequest(request: fn_MoreIndicesInfoRequest): void {
    const indices = scripsToSend(request, RequestStore.GetMoreIndicesScripList);
    this.sendList(request, indices, (...list) => this.QCParser.CreateMoreIndicesInfoRequest(...list));
  }

  HandleBestFiveRequest(request: fn_BestFiveRequest): void {
    const { Scrip, OperationType, ByPassRequestStore } = request;
    if (!Scrip) return;
    const isNews = ByPassRequestStore !== false || RequestStore.GetBest5ScripList(OperationType, Scrip);
    if (isNews || isPolled()) this.SendMessage(this.QCParser.CreateBestFiveRequest(request));
    else if (Number(OperationType) === SUBSCRIBE) broadcastOldDepth(Scrip.ScripDet);
  }

  HandleTopGainerRequest(request: fn_TopGainerRequest): void {
    this.SendMessage(this.QCParser.CreateTopGainerRequest(request));
  }

  HandleMostActiveRequest(request: fn_MostActiveRequest): void {
    this.SendMessage(this.QCParser.CreateMostActiveRequest(request));
  }

  HandleIndexSubscriptionRequest(request: { Data?: string }): void {
    this.SendMessage(this.QCParser.CreateIndexSubscriptionRequest(request));
  }

  HandleIndexDetailsRequest(request: { SegmentId: Id }): void {
    this.SendMessage(this.QCParser.CreateIndexDetailsRequest(request));
  }

  HandleAppSuspendRequest(): void {
    this.SendMessage(this.QCParser.CreateAppSuspendRequest());
  }

  /** Nobody has told what changed in the meantime: a scrip without new trades would keep its old price. */
  HandleAppResumeRequest(): void {
    this.SendMessage(this.QCParser.CreateAppResumeRequest());
    this.SubscribeRequests();
  }

  /** Asks for everything that the screens follow, without counting it again. */
  SubscribeRequests(): void {
    this.renewal(SUBSCRIBE)();
  }

  /** Asks for what is followed now, or ends it, whenever it is called. */
  protected renewal(operation: number): () => void {
    const quotes = RequestStore.SendTouchLineRequest(operation);
    const depths = RequestStore.SendBest5Requests(operation);
    const indices = RequestStore.SendIndexInfoRequest(operation);
    const lastPrices = RequestStore.SendLTPTouchLineRequest(operation);
    return () => {
      this.HandleTouchLineRequest(quotes);
      for (const depth of depths) this.HandleBestFiveRequest(depth);
      this.HandleMoreIndicesInfoRequest(indices);
      this.HandleLTPTouchLineRequest(lastPrices);
    };
  }

  /** Long lists go out in the batches that the server allows. */
  private sendList({ OperationType }: ListRequest, scrips: readonly ScripId[], write: Write): void {
    const allowed = readNumber(Global.dConfigMaster['SCRIPS_BATCH_COUNT']) ?? 0;
    const size = Number.isInteger(allowed) && allowed > 0 ? allowed : scrips.length;
    for (let start = 0; start < scrips.length; start += size)
      this.SendMessage(write(OperationType, scrips.slice(start, start + size)));
  }
}

export function isPolled(): boolean {
  return Global.User.LoginMode === Global.Constants.C_S_REFRESH_MODE;
}

function scripsToSend(
  request: ListRequest,
  count: (operation: Id, scrips: readonly ScripId[]) => ScripId[],
): readonly ScripId[] {
  if (request.BypassRequestStore) return request.ScripList;
  return count(request.OperationType, request.ScripList);
}

/** Without a stream each screen's own request brings its quotes, also when others follow the scrips already. */
function everyOneWhenPolled(request: ListRequest, scrips: readonly ScripId[]): readonly ScripId[] {
  const wantsQuotes = Number(request.OperationType) === SUBSCRIBE;
  return isPolled() && (wantsQuotes || scrips.length === 0) ? request.ScripList : scrips;
}

function broadcastOldDepth(scrip: ScripId): void {
  const depth = ResponseStore.GetBest5ResponseObject(scrip, false);
  if (depth) WorkerHelper.SendMessageToUI('B5RES', depth);
  WorkerHelper.SendMessageToUI('TERRES', ResponseStore.GetTERResponseObject(scrip));
}
