import { readExpiry } from '../../Common/dates';
import { Global } from '../../Common/Global';
import { intervalOr, numberOr } from '../../Common/numbers';
import { segmentSet } from '../../Common/segments';
import type { VendorScrip } from './quotes';

export type QuoteVendor = 'cmots' | 'accord';

const SHORTEST_MS = 1000;

const SHARES = segmentSet('NSE_CASH', 'BSE_CASH');
const COMMODITIES = segmentSet('MCX_DERIVATIVES', 'NCDEX_DERIVATIVES');
const CONTRACTS = {
  cmots: segmentSet('NSE_DERIVATIVES', 'MCX_DERIVATIVES', 'NCDEX_DERIVATIVES', 'NSX_DERIVATIVES'),
  accord: segmentSet('NSE_DERIVATIVES', 'MCX_DERIVATIVES', 'NCDEX_DERIVATIVES'),
};

/** Who has the price of a scrip for guests: he is switched on and knows it, by a code of his own or as a contract. */
export function quoteVendor(key: VendorScrip): QuoteVendor | undefined {
  const { MktSegId, CMOTCode, CMOTIndexCode, FINCode, AccordIndexCode, scrip } = key;
  const isShare = SHARES.has(MktSegId);
  // of commodities the vendors know the futures alone
  const isOfOptions = COMMODITIES.has(MktSegId) && numberOr(scrip?.StrikePrice, 0) > 0;
  const isContract = Boolean(scrip?.InstrumentName && readExpiry(scrip.ExpiryDate)) && !isOfOptions;
  const knows = (vendor: QuoteVendor, hasCode: boolean) =>
    isShare ? hasCode : isContract && CONTRACTS[vendor].has(MktSegId);
  if (Global.CMOTApiBaseURL && knows('cmots', numberOr(CMOTCode, 0) > 0 || Boolean(CMOTIndexCode)))
    return 'cmots';
  const isKnown = knows('accord', numberOr(FINCode, 0) > 0 || Boolean(AccordIndexCode));
  return Global.AccordAllowed && isKnown ? 'accord' : undefined;
}

/** How often he is asked. */
export const quoteInterval = (vendor: QuoteVendor, usual: number): number =>
  Math.max(SHORTEST_MS, vendor === 'cmots' ? intervalOr(Global.CMOTBcastInterval, usual) : usual);
