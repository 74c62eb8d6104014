import { Constants } from '../../Common/constants';
import type { fn_Scrip } from '../../communicator/scrip';
import { GetExchangeName, SHARE_SEGMENTS } from './segments';

/** How contracts are called, wherever clients read or hear of them. */

const segmentOf = ({ ScripDet }: fn_Scrip) => Number(ScripDet.MktSegId);

/** "NSE FO": other exchanges list the same future. What lies on several at once has a word of its own. */
export const exchangeMark = (scrip: fn_Scrip): string =>
  scrip.DisplayExchange === 'FO' ? `${GetExchangeName(segmentOf(scrip))} FO` : scrip.DisplayExchange;

/** "24400.00" is read as 24400, and leaves a phone's row the place for "CE". */
const WHOLE = /\.0+$/;

/** "26 MAR'26" and "24400 CE" */
export const termsOf = ({ DisplayExpiryDate, DisplayStrikePrice, DisplayOptionType }: fn_Scrip): string[] =>
  [DisplayExpiryDate, `${DisplayStrikePrice.replace(WHOLE, '')} ${DisplayOptionType}`.trim()].filter(Boolean);

/** A share and its bond may have one symbol: there the series tells them apart, and "EQ" is the share. */
function nameOf(scrip: fn_Scrip): string {
  const series = segmentOf(scrip) === Constants.C_V_NSE_CASH ? scrip.Series?.trim() : '';
  return ['EQ', 'NA', 'XX', '', undefined].includes(series)
    ? scrip.DisplaySymbol
    : `${scrip.DisplaySymbol} ${series}`;
}

const ON_SEVERAL: readonly string[] = [
  Constants.C_S_CONST_COMBINED_EQ,
  Constants.C_S_CONST_COMBINED_DERV,
  Constants.C_S_CONST_COMBINED_CUR,
];

/** "ABCIND on BSE", "USDINR 26 MAR'26 on NSE": where the same may stand there from another exchange. */
export function contractOnExchange(scrip: fn_Scrip): string {
  const name = [nameOf(scrip), ...termsOf(scrip)].join(' ');
  if (ON_SEVERAL.includes(scrip.DisplayExchange)) return name;
  // currencies trade on a part of the exchange that has a name of its own
  const exchange = GetExchangeName(segmentOf(scrip)).replace(/CDS$/, '');
  return exchange ? `${name} on ${exchange}` : name;
}

/** The same in a sentence. A share that was bought on one exchange is sold on any: there its symbol says enough. */
export const contractInWords = (scrip: fn_Scrip): string =>
  SHARE_SEGMENTS.has(segmentOf(scrip)) ? nameOf(scrip) : contractOnExchange(scrip);
