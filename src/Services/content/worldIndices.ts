import { numberOr, readNumber } from '../../Common/numbers';
import { GetChangeInRs } from '../../Trading/scrips/priceChanges';
import { AccordService, type RowOf } from './accord';

export interface WorldIndex {
  Name: string;
  Continent: string;
  LTP: string;
  NetChangeInRs: string;
  PercNetChange: string;
  LTPTrend: string;
}

/** Where the vendor has another word. */
const CONTINENTS: Record<string, string | undefined> = {
  Europe: 'European',
  'Asia Pacific/Australia': 'Asian',
};

export const worldIndices = async (): Promise<WorldIndex[]> =>
  (await AccordService.getGlobalIndices()).map(readIndex);

const isName = (value: unknown) =>
  typeof value === 'string' && value.trim() !== '' && readNumber(value) === undefined;

/** The vendor's table has no fixed column for the name: it is the first text that is neither continent nor figure. */
function readIndex({ PRICE, PREVIOUS, CONTINENT = '', ...rest }: RowOf<'getGlobalIndices'>): WorldIndex {
  const price = numberOr(PRICE, 0);
  const [NetChangeInRs, PercNetChange, LTPTrend] = GetChangeInRs(price, numberOr(PREVIOUS, 0), 2);
  const Name = String(Object.values(rest).find(isName) ?? '');
  const Continent = CONTINENTS[CONTINENT] ?? CONTINENT;
  return { Name, Continent, LTP: price.toFixed(2), NetChangeInRs, PercNetChange, LTPTrend };
}
