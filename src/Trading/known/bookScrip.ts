import { FormatScripDescForMW } from '../scrips/descriptions';
import { type fn_Scrip, scripKey } from '../scrips/scrip';
import { readScrip } from '../scrips/scripText';

export interface BookedContract {
  token: string;
  exchange: string;
  instrument: string;
  symbol: string;
  series: string;
  expiry: string;
  strikePrice: string;
  optionType: string;
  decimalLocator: string;
  marketLot?: string;
  priceTick?: string;
  SPOS?: string;
  POS?: string;
}

/** The contract that a row of a book is about, with its descriptions. */
export function bookScrip(segment: string, contract: BookedContract): fn_Scrip {
  const tags = new Map([
    ['31', contract.symbol],
    ['32', contract.series],
    ['33', contract.expiry],
    ['34', contract.strikePrice],
    ['35', contract.optionType],
    ['43', contract.instrument],
    ['47', contract.marketLot ?? ''],
    ['48', contract.priceTick ?? ''],
    ['399', contract.decimalLocator],
    ['462', contract.SPOS ?? ''],
    ['477', contract.POS ?? ''],
  ]);
  const scrip = readScrip(tags, scripKey(Number.parseInt(segment, 10), contract.token));
  scrip.ExchangeName = contract.exchange;
  scrip.ExpiryDate = scrip.ExpiryDate.replaceAll(' ', '');
  scrip.MWSecurityDesc = FormatScripDescForMW(scrip);
  return scrip;
}
