/** Clients choose between limit and market; the exchanges have one code for both and go by the price. */
const CODES: Readonly<Record<string, string | undefined>> = {
  LIMIT: 'RL',
  MARKET: 'RL',
  'SL LMT': 'SL',
  'SL MKT': 'SL',
};

const SHOWN: Readonly<Record<string, string | undefined>> = {
  RL: 'LIMIT',
  'RL MKT': 'MARKET',
  SL: 'SL LMT',
  'SL MKT': 'SL MKT',
};

/** What stands for itself ("CA") comes back unchanged, both ways. */
export const GetOrderTypeMapped = (shown: string): string => CODES[shown] ?? shown;
export const GetOrderTypeModified = (code: string): string => SHOWN[code] ?? code;

const AT_MARKET: Readonly<Record<string, string | undefined>> = { LIMIT: 'MARKET', 'SL LMT': 'SL MKT' };
export const atMarket = (shown: string): string => AT_MARKET[shown] ?? shown;

export const isAtMarket = (shown: string): boolean => shown === 'MARKET' || shown === 'SL MKT';
export const needsPrice = (shown: string): boolean => shown === 'LIMIT' || shown === 'SL LMT';

export interface OfferedOrderType {
  Name: string;
  Value: string;
  /** The exchange's code. */
  Desc: string;
}

export function offeredOrderTypes(codes: readonly string[]): OfferedOrderType[] {
  const offered = (code: string) => {
    const shown = Object.keys(CODES).filter((name) => CODES[name] === code);
    return shown.length > 0 ? shown : [code];
  };
  return codes.flatMap((Desc) => offered(Desc).map((Name) => ({ Name, Value: Name, Desc })));
}
