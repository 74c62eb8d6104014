import { atSessionEnd } from '../../Common/atSessionEnd';
import { ofClient } from '../../Common/clientFields';
import { Global } from '../../Common/Global';
import { numberOr } from '../../Common/numbers';
import { callService, type ServiceResponse } from '../../Common/service';
import { tagValues } from '../../Common/text';
import { GetCombineTokenDetails } from '../exchange/interoperability';
import { GetMarketSegmentID } from '../scrips/segments';
import { productCodes } from './orderCodes';
import type { fn_NetPosition } from './position';
import { bookedProduct, textOf } from './productNames';
import { tookPositions, wereRead } from './unshown';

/** Of the day, or since each contract was opened. */
export type PositionType = 0 | 1;
export const DAILY = 0;
export const EXPIRY = 1;

const ALL_PRODUCTS = 'A';

export function fn_CreateNetPosRequest(type: PositionType, product = ALL_PRODUCTS): string {
  const { User, boolInteropOnOffFlag } = Global;
  return tagValues([
    ['message', 'NetPosition'],
    ['positionType', type],
    ['product', product],
    ...ofClient('userId', 'groupId', 'userCode', 'groupCode'),
    ['segment', boolInteropOnOffFlag ? '1' : '0'],
    ['token', '0'],
    ['manager', User.ManagerVersion],
    ['isTablet', '6'],
    ['template', User.SITemplateId],
  ]);
}

let tookMs: number | undefined;
/** So long the last answer about all positions was on its way, also when nobody waited for it any more. */
export const lastAnswerMs = () => tookMs;

/** The records of all positions; nothing without an answer. */
export async function readPositions(type: PositionType): Promise<string[] | undefined> {
  const startedAt = performance.now();
  const all = await ask(type);
  const records = all && (await productByProduct(all, type));
  if (records) {
    tookMs = performance.now() - startedAt;
    tookPositions({ type, startedAt, records });
    readOther(type, tookMs);
  }
  return records;
}

/** By then the screen that has waited for the first answer has its prices, and an order has left. */
const AFTER_MS = 1000;
let other: ReturnType<typeof setTimeout> | undefined;

/**
 * That positions lack a trade, only an answer of the same kind from before it can prove. Who has looked at those of the day
 * may close what his portfolio shows, and the other way round.
 */
function readOther(type: PositionType, tookMs: number): void {
  const kind = type === DAILY ? EXPIRY : DAILY;
  // a server that refuses the one refuses the other, too
  if (!wereRead(type) || wereRead(kind)) return;
  other ??= setTimeout(async () => {
    const answer = wereRead(kind) || (await readPositions(kind));
    // who refuses this kind alone is not asked again
    if (!answer || wereRead(kind)) other = undefined;
  }, tookMs + AFTER_MS);
}

atSessionEnd(() => {
  clearTimeout(other);
  other = undefined;
});

async function ask(type: PositionType, product?: string): Promise<string[] | undefined> {
  const request = `${fn_CreateNetPosRequest(type, product)}/${Global.User.QCToken}`;
  const result = await callService(Global.URL_TRADINGWCF, 'GetNetPositionCalyrApp', request);
  if (result.outcome !== 'reply') return undefined;
  const { ResponseString } = result.reply;
  return ResponseString === '' ? [] : ResponseString.split('$');
}

/** Where the book names two products alike, only who asks for one of them knows which it is. */
async function productByProduct(all: string[], type: PositionType): Promise<string[] | undefined> {
  const alike = namedAlike(all);
  if (alike.length === 0) return all;
  const codes = [...new Set(alike.flatMap(codesOf))];
  const answers = await Promise.all(codes.map((code) => ask(type, code)));
  if (answers.includes(undefined)) return undefined;
  const known = codes.flatMap((code, at) =>
    namedAlike(answers[at]!).map((record) => asProduct(record, code)),
  );
  // a server may give all of them each time
  if (known.length >= codes.length * alike.length) return all;
  return [...all.filter((record) => !alike.includes(record)), ...known];
}

/** Those whose name means several products. */
function namedAlike(records: readonly string[]): string[] {
  // one of them may tell how the book names them all
  for (const record of records) bookedProduct(nameIn(record));
  return records.filter((record) => codesOf(record).length > 1);
}

const codesOf = (record: string): string[] => [...productCodes(nameIn(record), segmentIn(record))];
const nameIn = (record: string) => record.split('|')[5] ?? '';
const segmentIn = (record: string) => GetMarketSegmentID(numberOr(record.split('|')[15], -1));

function asProduct(record: string, code: string): string {
  const fields = record.split('|');
  const data = fields[23]?.split(',') ?? [];
  fields[5] = data[7] = textOf(code, segmentIn(record));
  fields[23] = data.join(',');
  return fields.join('|');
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
    const replied = ({ ResponseStatus, ResponseString }: ServiceResponse) => {
      const records = ResponseStatus ? ResponseString.split('$').filter(Boolean) : [];
      const alike = namedAlike(records);
      const known = records.map((record) => (alike.includes(record) ? asProduct(record, product) : record));
      resolve(ResponseStatus ? known : 'refused');
    };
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
