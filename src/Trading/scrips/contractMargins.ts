import { Constants } from '../../Common/constants';
import { readNumber } from '../../Common/numbers';
import type { SegmentId } from '../../Common/segments';
import { isAuction } from './auctions';
import { FormatToPercentage, fn_CheckForNonMinusOne } from './percentages';
import type { Id } from './scrip';
import { NONE, type ServerRecord, textOf } from './serverRecord';

/** What decides which terms and margins a contract has. */
export interface ContractKind {
  segment: SegmentId;
  instrument: string;
  isSpotCommodity: boolean;
  isNselAuctionOrSpot: boolean;
  isMcxWithoutDelivery: boolean;
}

const BARE_SEGMENTS: ReadonlySet<SegmentId> = new Set([
  Constants.C_V_DGCX_DERIVATIVES,
  Constants.C_V_DGCX_SPOT,
  Constants.C_V_BFX_DERIVATIVES,
  Constants.C_V_BFX_SPOT,
  Constants.C_V_UCX_DERIVATIVES,
  Constants.C_V_UCX_SPOT,
]);

/** Whether replies of the segment hold neither an issue date nor margins. */
export function isBare(segment: SegmentId): boolean {
  return BARE_SEGMENTS.has(segment);
}

/** Which member of the reply fills which margin. */
const EXTRA_MARGINS = new Map<SegmentId, Readonly<Record<string, string>>>([
  [Constants.C_V_MSX_DERIVATIVES, { OLongMargin: 'nOtherLongMargin', OShortMargin: 'nOtherShortMargin' }],
  [
    Constants.C_V_NCDEX_DERIVATIVES,
    {
      ExMargin: 'nExposureMarginAdditional',
      AddPreMargin: 'nPreExpiryMargin',
      AddShortMargin: 'nAdditionalShortMargin',
      SPLGCMargin: 'nSpecialCashLongMargin',
      AddLongMargin: 'nAdditionalLongMargin',
      SPSHCMargin: 'nSpecialCashShortMargin',
    },
  ],
]);

/** On MCX the other margins stand in the members `mcxSource` + "LongMargin" and "ShortMargin". */
export function extraMargins(record: ServerRecord, { segment }: ContractKind, mcxSource: string) {
  const shown = {
    OLongMargin: NONE,
    OShortMargin: NONE,
    ExMargin: NONE,
    AddPreMargin: NONE,
    AddShortMargin: NONE,
    SPLGCMargin: NONE,
    AddLongMargin: NONE,
    SPSHCMargin: NONE,
  };
  const sources =
    segment === Constants.C_V_MCX_DERIVATIVES
      ? { OLongMargin: `${mcxSource}LongMargin`, OShortMargin: `${mcxSource}ShortMargin` }
      : EXTRA_MARGINS.get(segment);
  for (const [name, source] of Object.entries(sources ?? {}))
    shown[name as keyof typeof shown] = givenPercentage(record, source) ?? NONE;
  return shown;
}

function givenPercentage(record: ServerRecord, name: string): string | undefined {
  const value = record[name] ?? undefined;
  return fn_CheckForNonMinusOne(value) ? FormatToPercentage(value) : undefined;
}

interface Margins {
  InLongMargin?: string;
  InShortMargin?: string;
  AppLongMargin?: Id;
  AppShortMargin?: Id;
}

function hasNoMargins({ segment, instrument, isNselAuctionOrSpot }: ContractKind): boolean {
  return (
    isNselAuctionOrSpot ||
    isBare(segment) ||
    segment === Constants.C_V_NMCE_DERIVATIVES ||
    segment === Constants.C_V_BSE_DERIVATIVES ||
    (segment === Constants.C_V_MCX_DERIVATIVES && isAuction(instrument))
  );
}

const NO_MARGINS: Margins = {
  InLongMargin: NONE,
  InShortMargin: NONE,
  AppLongMargin: NONE,
  AppShortMargin: NONE,
};

/** Initial and total margins as the reply names them; without names they can be added up from their parts. */
export function margins(record: ServerRecord, kind: ContractKind, addsUp: boolean): Margins {
  if (hasNoMargins(kind)) return NO_MARGINS;
  if ('Initial Margin Long' in record) {
    const given = (name: string) => textOf(record, name) || NONE;
    return {
      InLongMargin: given('Initial Margin Long'),
      InShortMargin: given('Initial Margin Short'),
      AppLongMargin: given('Total Margin Long'),
      AppShortMargin: given('Total Margin Short'),
    };
  }
  if (!addsUp) return NO_MARGINS;
  switch (kind.segment) {
    case Constants.C_V_MCX_DERIVATIVES:
      return {
        InLongMargin: givenPercentage(record, 'nPreExpiryMargin'),
        InShortMargin: givenPercentage(record, 'nAdditionalLongMargin'),
        AppLongMargin: totalPercentage(record, 'nPreExpiryMargin', 'nSpecialCashLongMargin'),
        AppShortMargin: totalPercentage(record, 'nAdditionalLongMargin', 'nSpecialCashShortMargin'),
      };
    case Constants.C_V_NCDEX_DERIVATIVES: {
      const common = ['nExposureMarginAdditional', 'nPreExpiryMargin'];
      return {
        AppLongMargin: total(record, ...common, 'nSpecialCashLongMargin', 'nAdditionalLongMargin'),
        AppShortMargin: total(record, ...common, 'nSpecialCashShortMargin', 'nAdditionalShortMargin'),
      };
    }
    default:
      return NO_MARGINS;
  }
}

/** The sum of margins that are all given; one that is not makes the total unknown. */
function total(record: ServerRecord, ...names: string[]): number | typeof NONE {
  let sum = 0;
  for (const name of names) {
    const part = readNumber(record[name]);
    if (part === undefined || !fn_CheckForNonMinusOne(part)) return NONE;
    sum += part;
  }
  return sum;
}

function totalPercentage(record: ServerRecord, ...names: string[]): string {
  const sum = total(record, ...names);
  return sum === NONE ? NONE : FormatToPercentage(sum);
}
