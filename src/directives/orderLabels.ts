import { Constants } from '../Common/constants';
import { sameId } from '../Common/numbers';
import { SHARE_SEGMENTS } from '../Common/segments';
import type { fn_Scrip } from '../communicator/scrip';
import type { OrderDetailValues } from '../Trading/order/orderDetails';
import { groupDigits } from '../Trading/scrips/prices';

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
  // short names are abbreviations: MTF, IOC
  return /^[A-Z]{5,}( [A-Z]+)*$/.test(name) ? name.charAt(0) + name.slice(1).toLowerCase() : name;
}

type Sided = Pick<Partial<OrderDetailValues>, 'SelOperation' | 'SelProduct' | 'ModifyFlag'>;

/** Of a margin-plus order its stop loss can be changed, which is written with the side of the first leg. */
export const changesStopLoss = ({ SelProduct, ModifyFlag }: Sided): boolean =>
  ModifyFlag === true && SelProduct === Constants.C_S_PRODUCTTYPE_MP_TEXT;

export const sideOf = (order: Sided): 'Buy' | 'Sell' => {
  const isSell = order.SelOperation === 'SELL';
  return isSell === changesStopLoss(order) ? 'Buy' : 'Sell';
};

/** What a client sells costs him nothing. */
export const costLabel = (side: 'Buy' | 'Sell'): string =>
  side === 'Sell' ? 'Estimated value' : 'Estimated cost';

export const sideWord = (side: string | undefined): 'Buy' | 'Sell' => (side === 'SELL' ? 'Sell' : 'Buy');

/** "1,20,000.50" */
export const shownPrice = (price: unknown): string => groupDigits(String(price ?? ''));

export const isNone = (amount: unknown): boolean => !amount || sameId(amount, 0) || Number(amount) === 0;

/** The product beside the name of a share; a contract needs the whole line. */
export const productNote = (row: { ScriptName: fn_Scrip; Product_Type: string }): string | undefined =>
  SHARE_SEGMENTS.has(Number(row.ScriptName.ScripDet.MktSegId)) ? inWords(row.Product_Type) : undefined;
