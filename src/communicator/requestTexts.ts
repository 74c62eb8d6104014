import { Global } from '../Common/Global';
import { scripField, tagValue, tagValues } from '../Common/text';
import { messageWithHeader } from './message';
import type { fn_BestFiveRequest, fn_MostActiveRequest, fn_TopGainerRequest } from './requests';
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
    return messageWithHeader(127, `${session()}|7=${Token}|1=${MktSegId}|230=${OperationType}`);
  }

  CreateTopGainerRequest(request: fn_TopGainerRequest): string {
    return messageWithHeader(157, `${session()}|${gainerFields(request)}`);
  }

  CreateMostActiveRequest(request: fn_MostActiveRequest): string {
    return messageWithHeader(
      159,
      `${session()}|95=${kind(request)}|309=${request.MinValue}|310=${request.MaxValue}|` +
        `1=${request.SegmentId ?? ''}|38=${request.MarketType}|${tagValue(32, request.Series ?? '')}|36=${request.NoOfRecords}`,
    );
  }

  CreateIndexDetailsRequest({ SegmentId }: { SegmentId: Id }): string {
    return messageWithHeader(224, `${session()}|1=${SegmentId}`);
  }

  /** `Data` is a text of fields. */
  CreateIndexSubscriptionRequest({ Data = '' }: { Data?: string }): string {
    return messageWithHeader(1002, `5015=${Global.DefaultSITemplate}|${Data}`);
  }

  CreateKeepAliveRequest(): string {
    return messageWithHeader(1000, session());
  }

  CreateAppSuspendRequest(): string {
    return messageWithHeader(106, '230=1');
  }

  CreateAppResumeRequest(): string {
    return messageWithHeader(106, '230=2');
  }

  CreateAppHeartBeatRequest(): string {
    const { UserId } = Global.User;
    const id = Math.floor(Math.random() * 0x1000000)
      .toString(16)
      .padStart(6, '0');
    return messageWithHeader(349, `67=${UserId}|351=${UserId}${id}`);
  }
}

/** The interactive socket. */
export class fn_QCSocketParser extends fn_QCParser {
  CreateLoginRequest(): string {
    const { UserId, GroupId, ClientIPAddress } = Global.User;
    return messageWithHeader(
      255,
      `67=${UserId}|68=|${session()}|${tagValue(396, GroupId)}|51=4|395=${ClientIPAddress}`,
    );
  }
}

/** The broadcast socket. */
export class fn_WFHParser extends fn_QCParser {
  CreateLoginRequest(): string {
    const { UserId, GroupId, ClientIPAddress } = Global.User;
    const group = GroupId.replaceAll(' ', '');
    return messageWithHeader(
      101,
      `67=${UserId}|68=|${session()}|${tagValue(396, group)}|400=0|51=4|395=${ClientIPAddress}`,
    );
  }
}

/** HTTP. */
export class fn_WCFParser extends fn_QCParser {
  override CreateTouchLineRequest(operation: Id, scrips: readonly ScripId[]): string {
    return `64=206|${scripFields(operation, scrips)}|${template()}`;
  }

  override CreateLTPTouchLineRequest(operation: Id, scrips: readonly ScripId[]): string {
    return `64=347|${scripFields(operation, scrips)}|${template()}`;
  }

  override CreateBestFiveRequest({ Scrip, OperationType }: fn_BestFiveRequest): string {
    const { MktSegId, Token } = Scrip.ScripDet;
    const segment = mappedSegmentOf(MktSegId);
    return `64=127|${session()}|7=${Token}|1=${segment}|230=${OperationType}|${template()}`;
  }

  override CreateTopGainerRequest(request: fn_TopGainerRequest): string {
    return `64=157|${gainerFields(request)}`;
  }

  CreateMarketStatusRequest(): string {
    return `64=110|${session()}|${template()}`;
  }
}

const session = () => tagValue(4, Global.User.QCToken);
const template = () => `5015=${Global.User.SITemplateId}`;

function scripFields(operation: Id, scrips: readonly ScripId[]): string {
  let text = session();
  for (const { MktSegId, Token } of scrips) text += `|${tagValues([scripField(MktSegId, Token)])}`;
  return `${text}|230=${operation}`;
}

function gainerFields(request: fn_TopGainerRequest): string {
  return (
    `95=${kind(request)}|1=${request.SegmentId ?? ''}|38=${request.MarketType}|${tagValue(32, request.Series ?? '')}|` +
    `309=${request.MinValue}|310=${request.MaxValue}|36=${request.NoOfRecords}`
  );
}

/** Gainers or by volume, else losers or by value. */
function kind(request: fn_TopGainerRequest): 1 | 2 {
  return Number(request.BroadcastReqType) === 1 ? 1 : 2;
}
