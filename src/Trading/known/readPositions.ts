import { ofClient } from '../../Common/clientFields';
import { Global } from '../../Common/Global';
import { numberOr } from '../../Common/numbers';
import { callService, type ServiceResponse } from '../../Common/service';
import { tagValues } from '../../Common/text';
import { GetCombineTokenDetails } from '../exchange/interoperability';
import { GetMarketSegmentID } from '../scrips/segments';
import { productCodes } from './orderCodes';
import type { fn_NetPosition } from './position';
import { tookPositions } from './unshown';

/** Of the day, or since each contract was opened. */
export type PositionType = 0 | 1;
export const DAILY = 0;
export const EXPIRY = 1;

export function fn_CreateNetPosRequest(type: PositionType): string {
  const { User, boolInteropOnOffFlag } = Global;
  return tagValues([
    ['message', 'NetPosition'],
    ['positionType', type],
    ['product', 'A'],
    ...ofClient('userId', 'groupId', 'userCode', 'groupCode'),
    ['segment', boolInteropOnOffFlag ? '1' : '0'],
    ['token', '0'],
    ['manager', User.ManagerVersion],
    ['isTablet', '6'],
    ['template', User.SITemplateId],
  ]);
}

/** The records of all positions; nothing without an answer. */
export async function readPositions(type: PositionType): Promise<string[] | undefined> {
  const request = `${fn_CreateNetPosRequest(type)}/${Global.User.QCToken}`;
  const startedAt = performance.now();
  const result = await callService(Global.URL_TRADINGWCF, 'GetNetPositionCalyrApp', request);
  if (result.outcome !== 'reply') return undefined;
  const { ResponseString } = result.reply;
  const records = ResponseString === '' ? [] : ResponseString.split('$');
  tookPositions({ type, startedAt, records });
  return records;
}

export type CombinedPosition = Pick<fn_NetPosition, 'SegmentId' | 'Token' | 'Product_Type' | 'Whole'>;

export const NOT_READ = 'Your positions could not be read. Try again.';

/** The records of one position by exchange; nothing without an answer. Who refuses does not say that none is held. */
export function readParts(
  { SegmentId, Token, Product_Type }: Omit<CombinedPosition, 'Whole'>,
  type: PositionType,
): Promise<string[] | 'refused' | undefined> {
  const [product = ''] = productCodes(Product_Type, SegmentId);
  return new Promise((resolve) => {
    const replied = ({ ResponseStatus, ResponseString }: ServiceResponse) =>
      resolve(ResponseStatus ? ResponseString.split('$').filter(Boolean) : 'refused');
    GetCombineTokenDetails(type, SegmentId, Token, Token, product, replied, () => resolve(undefined));
  });
}

/** Those on which something may be closed, and which the client may trade. */
export function CheckMarketAllowed(records: readonly string[]): string[] {
  return records.filter((record) => {
    const fields = record.split('|');
    const segment = GetMarketSegmentID(numberOr(fields[15], -1));
    return numberOr(fields[25], 0) !== 0 && Global.CommonMethods.IsLoginAllowed(segment);
  });
}
