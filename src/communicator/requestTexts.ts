import { ofClient } from '../Common/clientFields';
import { Global } from '../Common/Global';
import { type Field, scripField, tagValues } from '../Common/text';
import { messageWithHeader } from './message';
import type {
  fn_BestFiveRequest,
  fn_MostActiveRequest,
  fn_TopGainerRequest,
  MoversRequest,
} from './requests';
import type { Id, ScripId } from './scrip';
import { mappedSegmentOf } from './segments';

/**
 * The requests as each channel writes them. On the sockets every message has the full header; over HTTP most
 * begin with their code alone and name the client's template.
 */
export class fn_QCParser {
  CreateTouchLineRequest(operation: Id, scrips: readonly ScripId[]): string {
    return messageWithHeader(206, scripFields(operation, scrips));
  }

  CreateLTPTouchLineRequest(operation: Id, scrips: readonly ScripId[]): string {
    return messageWithHeader(347, scripFields(operation, scrips));
  }

  CreateMoreIndicesInfoRequest(operation: Id, indices: readonly ScripId[]): string {
    return messageWithHeader(262, `${scripFields(operation, indices)}|${template()}`);
  }

  CreateBestFiveRequest({ Scrip, OperationType }: fn_BestFiveRequest): string {
    const { MktSegId, Token } = Scrip.ScripDet;
    return messageWithHeader(127, depthFields(Token, MktSegId, OperationType));
  }

  CreateTopGainerRequest(request: fn_TopGainerRequest): string {
    return messageWithHeader(157, tagValues([session(), ...gainerFields(request)]));
  }

  CreateMostActiveRequest(request: fn_MostActiveRequest): string {
    return messageWithHeader(
      159,
      tagValues([
        session(),
        kind(request),
        ...valuesBetween(request),
        ...placeOf(request),
        ['movers', request.NoOfRecords],
      ]),
    );
  }

  CreateIndexDetailsRequest({ SegmentId }: { SegmentId: Id }): string {
    return messageWithHeader(224, tagValues([session(), ['segment', SegmentId]]));
  }

  /** `Data` is a text of fields. */
  CreateIndexSubscriptionRequest({ Data = '' }: { Data?: string }): string {
    return messageWithHeader(1002, `${tagValues([['template', Global.DefaultSITemplate]])}|${Data}`);
  }

  CreateKeepAliveRequest(): string {
    return messageWithHeader(1000, tagValues([session()]));
  }

  CreateAppSuspendRequest(): string {
    return messageWithHeader(106, tagValues([['operation', SUSPEND]]));
  }

  CreateAppResumeRequest(): string {
    return messageWithHeader(106, tagValues([['operation', RESUME]]));
  }

  CreateAppHeartBeatRequest(): string {
    const { UserId } = Global.User;
    const id = Math.floor(Math.random() * 0x1000000)
      .toString(16)
      .padStart(6, '0');
    return messageWithHeader(349, tagValues([...ofClient('userId'), ['heartbeat', UserId + id]]));
  }
}

/** The interactive socket. */
export class fn_QCSocketParser extends fn_QCParser {
  CreateLoginRequest(): string {
    return messageWithHeader(255, tagValues([...logOnFields(Global.User.GroupId), ...connectionFields()]));
  }
}

/** The broadcast socket. */
export class fn_WFHParser extends fn_QCParser {
  CreateLoginRequest(): string {
    const group = Global.User.GroupId.replaceAll(' ', '');
    return messageWithHeader(
      101,
      tagValues([...logOnFields(group), ['loginProduct', 0], ...connectionFields()]),
    );
  }
}

/** HTTP. */
export class fn_WCFParser extends fn_QCParser {
  override CreateTouchLineRequest(operation: Id, scrips: readonly ScripId[]): string {
    return withCode(206, `${scripFields(operation, scrips)}|${template()}`);
  }

  override CreateLTPTouchLineRequest(operation: Id, scrips: readonly ScripId[]): string {
    return withCode(347, `${scripFields(operation, scrips)}|${template()}`);
  }

  override CreateBestFiveRequest({ Scrip, OperationType }: fn_BestFiveRequest): string {
    const { MktSegId, Token } = Scrip.ScripDet;
    const segment = mappedSegmentOf(MktSegId);
    return withCode(127, `${depthFields(Token, segment, OperationType)}|${template()}`);
  }

  override CreateTopGainerRequest(request: fn_TopGainerRequest): string {
    return withCode(157, tagValues(gainerFields(request)));
  }

  CreateMarketStatusRequest(): string {
    return withCode(110, tagValues([session(), ...ofClient('template')]));
  }
}

const SUSPEND = 1;
const RESUME = 2;

const session = (): Field => ['session', Global.User.QCToken];
const template = () => tagValues(ofClient('template'));
const withCode = (code: number, fields: string) => `${tagValues([['message', code]])}|${fields}`;

const logOnFields = (group: string): Field[] => [
  ...ofClient('userId'),
  ['password', ''],
  session(),
  ['groupId', group],
];

const connectionFields = (): Field[] => [
  ['connection', 4],
  ['ipAddress', Global.User.ClientIPAddress],
];

const scripFields = (operation: Id, scrips: readonly ScripId[]): string =>
  tagValues([
    session(),
    ...scrips.map(({ MktSegId, Token }) => scripField(MktSegId, Token)),
    ['operation', operation],
  ]);

const depthFields = (token: Id, segment: Id, operation: Id): string =>
  tagValues([session(), ['token', token], ['segment', segment], ['operation', operation]]);

const gainerFields = (request: fn_TopGainerRequest): Field[] => [
  kind(request),
  ...placeOf(request),
  ...valuesBetween(request),
  ['movers', request.NoOfRecords],
];

/** Gainers or by volume, else losers or by value. */
const kind = ({ BroadcastReqType }: MoversRequest): Field => [
  'moversKind',
  Number(BroadcastReqType) === 1 ? 1 : 2,
];

const placeOf = ({ SegmentId = '', MarketType, Series = '' }: MoversRequest): Field[] => [
  ['segment', SegmentId],
  ['marketType', MarketType],
  ['series', Series],
];

const valuesBetween = ({ MinValue, MaxValue }: MoversRequest): Field[] => [
  ['leastValue', MinValue],
  ['mostValue', MaxValue],
];
