import type { SegmentId } from '../Common/segments';
import type { fn_OrderEntryRequest } from './orderRequest';
import type { Awaited } from './requestEndings';
import { fn_Scrip, type Id, type ScripId } from './scrip';

export const SUBSCRIBE = 1;
export const UNSUBSCRIBE = 2;

/** `MTLREQ` (quotes) and `LTLREQ` (last prices only). */
export class fn_MultiTouchLineRequest {
  /** 1 subscribe, 2 unsubscribe. */
  OperationType = 0;
  ScripList: ScripId[] = [];
  /** True sends the list unchanged and uncounted. */
  BypassRequestStore = false;
}

export class fn_MoreIndicesInfoRequest {
  OperationType = 0;
  ScripList: ScripId[] = [];
  BypassRequestStore = false;
}

/** `B5REQ`: the market depth of one scrip. */
export class fn_BestFiveRequest {
  Scrip = new fn_Scrip();
  OperationType = SUBSCRIBE;
  /** False lets the channel count the subscribers. */
  ByPassRequestStore = true;
}

export class MoversRequest {
  SegmentId?: Id<SegmentId>;
  /** An index or series that narrows the list. */
  Series?: string;
  /** "-1" for all. */
  NoOfRecords: Id = '10';
  MarketType: Id = '0';
  BroadcastReqType?: Id;
  /** Highest and lowest last price of a listed scrip. */
  MaxValue: Id = '9999999999999';
  MinValue: Id = '0';
  /** Runs when no answer will come. */
  unanswered?: () => void;
}

/** `BroadcastReqType`: 1 gainers, 2 losers. */
export class fn_TopGainerRequest extends MoversRequest {}

/** `BroadcastReqType`: 1 by volume, 2 by value. */
export class fn_MostActiveRequest extends MoversRequest {}

/** `POSCONVREQ`: moves an open position to another product. */
export class fn_PosConvRequest implements Awaited {
  ScripName?: string;
  MktSegID: Id<SegmentId> = '';
  Token: Id = '';
  Symbol = '';
  Series = '';
  Quantity: Id = '';
  /** "1" buy, "2" sell. */
  BuySell = '';
  /** The product that the position becomes. */
  ProductType = '';
  SourceProductType = '';
  /** For a bracket order's position. */
  LegIndicator: Id = '';
  BOGatewayOrderNo: Id = '';
  /** What both products held when it left: of the day, or (1) since the contract was opened. */
  before: { type: 0 | 1; source: number; target: number; targetNet: number } = {
    type: 1,
    source: 0,
    target: 0,
    targetNet: 0,
  };
  ended?: Awaited['ended'];
  heardLate?: Awaited['heardLate'];
  refused?: Awaited['refused'];
}

/** What screens and models ask of the channel, by topic. */
export interface Requests {
  OEREQ: Readonly<fn_OrderEntryRequest>;
  POSCONVREQ: Readonly<fn_PosConvRequest>;
  MTLREQ: fn_MultiTouchLineRequest;
  LTLREQ: fn_MultiTouchLineRequest;
  B5REQ: fn_BestFiveRequest;
  INDEXINFOREQ: fn_MoreIndicesInfoRequest;
  INDEXDETAILSREQ: { SegmentId: Id };
  TGLREQ: fn_TopGainerRequest;
  MASREQ: fn_MostActiveRequest;
  MKTSTATUSREQ: { ended(): void } | undefined;
}

declare module '../Common/pubsub' {
  interface Carried extends Requests {}
}
