import { Constants } from '../../Common/constants';

/** Orders in the words of a client. The broker may rename products: a name that is not here is shown as it is. */
const WORDS: Readonly<Record<string, string | undefined>> = {
  LIMIT: 'Limit',
  MARKET: 'Market',
  'SL LMT': 'SL',
  RL: 'Limit',
  'RL MKT': 'Market',
  'SL MKT': 'SL market',
  CA: 'Call auction',

  DAY: 'Day',
  GTD: 'Till date',
  GTC: 'Till cancelled',
  EOS: 'Session',
  EOSESS: 'Session',
  EOTODY: 'Day',
  EOSTLM: 'Settlement',
  FillOrKill: 'Fill or kill',

  FULL: 'Full',

  BUY: 'Buy',
  SELL: 'Sell',

  MARGINPLUS: 'Margin plus',
  CARRYFORWARD: 'Carry forward',
  'AMO MARGIN': 'After-market margin',
  'AMO INTRADAY': 'After-market intraday',
  'AMO DELIVERY': 'After-market delivery',
  'AMO CARRYFORWARD': 'After-market carry forward',

  EQUITIES: 'Shares',
  FUTSTK: 'Stock futures',
  FUTIDX: 'Index futures',
  FUTIVX: 'Volatility futures',
  OPTSTK: 'Stock options',
  OPTIDX: 'Index options',
  FUTCOM: 'Commodity futures',
  OPTCOM: 'Commodity options',
  OPTFUT: 'Options on futures',
  COMDTY: 'Commodities',
  SPTCOM: 'Spot contracts',
  FUTCUR: 'Currency futures',
  OPTCUR: 'Currency options',
  CUR: 'Currencies',
  AUCBI: 'Buy-in auction',
  AUCSO: 'Sell-out auction',
  AUCTBI: 'Buy-in auction, trading',
  AUCTSO: 'Sell-out auction, trading',
  FUTIRF: 'Interest rate futures',
};

export function inWords(name: string): string {
  if (name === Constants.C_S_VALUE_EQUITY_GTD) return WORDS['GTD']!;
  const known = WORDS[name];
  if (known) return known;
  const [, alike, own] = /^(.+) \((.+)\)$/.exec(name) ?? [];
  if (alike && own) return `${inWords(alike)} (${inWords(own)})`;
  // short names are abbreviations: MTF, IOC
  return /^[A-Z]{5,}( [A-Z]+)*$/.test(name) ? name.charAt(0) + name.slice(1).toLowerCase() : name;
}
