/*
 * Answers symbol searches from the world's scrips. Filters narrow them by group, market, allowed
 * segments and text, the sort puts prefix matches on top, and the rows go out deflated as an array
 * of bytes. Both service names share one handler.
 */
import { deflateSync } from 'node:zlib';
import { scripDetails } from '../records';
import { type Call, type Reply, reply, type Scrip, type ServiceMethods } from '../types';

/** They stand in a block of their own, which the application shows at once. */
const FIRST_ROWS = 60;

const COMMODITY = new Set([5, 6, 7, 8, 9, 10, 18, 19]);
const CURRENCY = new Set([11, 12, 13, 14, 38, 39]);

function group({ segment }: Scrip): string {
  return COMMODITY.has(segment) ? 'COMMODITY' : CURRENCY.has(segment) ? 'CURRENCY' : 'EQUITY';
}

function market({ expiry, optionType }: Scrip): string {
  return optionType ? 'OPTION' : expiry ? 'FUTURE' : 'CASH';
}

/** Scrips whose symbol or company holds the text; those that begin with it first. */
function search({ fields, world }: Call): Reply {
  const text = (fields['31'] ?? '').trim().toUpperCase();
  // A missing mask becomes -1, which has all bits set and passes whatever mapped segment is not 0;
  // a mask of 3 passes 1 and 2 but not 8.
  const allowed = Number(fields['7'] ?? -1);
  const begins = (scrip: Scrip) => Number(scrip.symbol.startsWith(text));
  const found = world.scrips
    .filter((scrip) => group(scrip) === fields['1'] && market(scrip) === fields['43'])
    .filter(({ mappedSegment }) => (allowed & mappedSegment) !== 0)
    .filter(({ symbol, company }) => `${symbol} ${company}`.toUpperCase().includes(text))
    .sort((a, b) => begins(b) - begins(a) || (a.symbol < b.symbol ? -1 : Number(a.symbol > b.symbol)));
  const first = found.slice(0, FIRST_ROWS).map(scripDetails).join('#');
  const rest = found.slice(FIRST_ROWS).map(scripDetails).join('#');
  // Of 70 hits the last 10 come before the `$` and the first 60 after it; up to 60 hits make a
  // single block.
  const blocks = rest ? `${rest}$${first}` : first;
  return reply('', { ByteData: [...deflateSync(`${fields['32']}$${blocks}`)] });
}

export const methods: ServiceMethods = {
  'TradingJSONWCF.svc/GetSymbolLookUpApps': search,
  'TradingJSONWCF.svc/GetSymbolLookUpForZorva': search,
};
