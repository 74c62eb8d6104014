/*
 * Fetches company data from a content service for the quote screens. Each method only names a path
 * and the keys under which its records lie; ask builds the address, waits up to 45 seconds and
 * digs the records out. A missing record gives undefined, while a failed request, a timeout or an
 * error status rejects the promise, so callers must handle both.
 */
import { Global } from '../Common/Global';
import type { CompanyContent, ContentRecord } from '../Trading/quote/content';

const TIME_OUT_MS = 45_000;

/** One request to the content vendor: what its reply holds under these names, or nothing. */
async function ask<Content = ContentRecord>(
  path: readonly (string | number)[],
  ...names: string[]
): Promise<Content | undefined> {
  // Parts are encoded one by one, so a symbol such as M&M travels as M%26M and a slash cannot
  // split a part in two.
  const address = `${Global.CMOTApiBaseURL}${path.map((part) => encodeURIComponent(part)).join('/')}`;
  if (Global.CMOTLogWritting) Global.LogManager?.WriteCMOTLog(address);
  const answer = await fetch(`${address}${Global.CMOTApiURLSuffix}`, {
    signal: AbortSignal.timeout(TIME_OUT_MS),
  });
  if (!answer.ok) throw new Error(`The content service answered ${answer.status}`);
  const reply = (await answer.json()) as { response?: { data?: unknown } } | null;
  let found: unknown = reply?.response?.data;
  // Goes one level down for each name; a level that is absent makes the rest undefined instead of
  // throwing.
  for (const name of names) found = (found as ContentRecord | null | undefined)?.[name];
  return (found ?? undefined) as Content | undefined;
}

/**
 * The first entry is the path, the others the keys to follow in the reply. Yearly asks
 * Yearly-Results and then reads Yearlylist and YearlyResult.
 */
const RESULTS = {
  Quarterly: ['Quarterly-Results', 'quarterlrsltlist', 'quarterlrslt'],
  'Half-Yearly': ['Half-Yearly-Results', 'HalfYearlylist', 'HalfYearly'],
  Yearly: ['Yearly-Results', 'Yearlylist', 'YearlyResult'],
} as const;

export const companyContent: CompanyContent = {
  getCompanyAddress: (code) => ask(['compbackground', code, 2]),
  getKeyPersonalInfo: (code) => ask(['Board-Of-Directors', code, '-', '-']),
  getCompanyBackground: (code, section) => ask(['compbackground', code, section], 'compbackgroundlist'),
  getCompanySectorInfo: (code) => ask(['company-listing-information', code], 'ListingInformationlist2'),
  getShareHoldingPattern: (code) => ask(['shareholdingpattern-brief', code]),
  getCompanyResults: (kind, code, records, type) => {
    const [path, ...names] = RESULTS[kind];
    return ask([path, code, records, type], ...names);
  },
  getCompanyBalanceSheet: (code, type) => ask(['BalanceSheet', code, type], 'BalanceSheetlist'),
  getCompanyProfitLoss: (code, type) => ask(['proftandloss', code, type], 'proftandlosslist'),
  getCompanyFinancialRatio: (code, type) => ask(['FinancialRatio', code, type], 'FinancialRatiolist'),
  getCompanyMFHolding: (code, rows) => ask(['company-wise-mf-holdings', code, rows]),
  getPutCallRatio: (symbol, expiry) =>
    ask(['Pull-Call-Ratio', symbol, expiry, ''], 'putcallratioList', 'putcallratio'),
};
