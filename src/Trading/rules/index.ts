import { fn_AuctionRules, fn_ExchangeRules, fn_SpecialPreOpenRules } from './exchangeRules';
import { EXCHANGES } from './exchanges';
import type { CreateRules } from './types';

/** The rules of an exchange for this login. */
export const createRules: CreateRules = (exchange, instruments) => {
  const table = EXCHANGES[exchange];
  if (!table) return undefined;
  if (table.auctions) return new fn_AuctionRules(table, table.auctions, instruments);
  if (table.preOpen) return new fn_SpecialPreOpenRules(table, table.preOpen, instruments);
  return new fn_ExchangeRules(table, instruments);
};
