import type { Index, Scrip, World } from '../types';
import { codeOf, moment, page, type Row } from './answer';
import { type By, change, futuresOf, ranked, rowOf, SEGMENTS, value, volume } from './prices';

type Tables = Record<string, Row[]>;

/** The vendor of quotes and news writes every value as a text. */
const written = (rows: readonly Row[]): Row[] =>
  rows.map((row) => Object.fromEntries(Object.entries(row).map(([name, each]) => [name, String(each)])));

/** His codes of the leading indices; the others have codes of the same kind. */
const LEADING: Record<string, string | undefined> = { 'Nifty 50': '123', SENSEX: '1' };
export const indexCode = (world: World, index: Index): string =>
  LEADING[index.name] ?? String(201 + world.indices.indexOf(index));

const indexOf = (world: World, code: string | null) =>
  world.indices.find((index) => indexCode(world, index) === code);

const named = (world: World, { symbol, company }: Scrip): Row => ({
  FINCODE: codeOf(world, symbol),
  SYMBOL: symbol,
  S_NAME: company,
});

/** "26MAR2026" as "2026-03-26T00:00:00". */
const lastDay = ({ expiry }: Scrip) =>
  moment(Date.parse(`${expiry.slice(0, 2)} ${expiry.slice(2, 5)} ${expiry.slice(5)} GMT+0530`));

/** His methods write the word in two ways. */
const rowsAsked = (query: URLSearchParams) => Number(query.get('Pagesize') ?? query.get('PageSize'));

/** Shares of an index. */
const shares =
  (kind: 'otherMoverShare' | 'otherActiveShare', by: By, code: string) =>
  (world: World, query: URLSearchParams): Tables => {
    const members = indexOf(world, query.get(code))?.members ?? [];
    const found = ranked(world, members, by, query.get('Type') === 'Lose', rowsAsked(query));
    const rows = found.map((scrip) => ({ ...named(world, scrip), ...rowOf(world, scrip, kind) }));
    return { Table: written(rows) };
  };

/** What the last word of a question ranks by. */
const RANKS: Record<string, [By, lowestFirst?: true] | undefined> = {
  G: [change],
  L: [change, true],
  vol: [volume],
  val: [value],
};

/** What moves most and the indices, of the vendor of quotes and news. */
export const moverAnswers: Record<string, (world: World, query: URLSearchParams) => Tables> = {
  GetGainersAndLosers: shares('otherMoverShare', change, 'Indices'),
  ShowVolumeToppers: shares('otherActiveShare', volume, 'IndexCode'),
  ShowValueToppers: shares('otherActiveShare', value, 'IndexCode'),
  /** Futures of indices stand among those of shares. */
  GetMarketWatch(world, query) {
    const [by, lowestFirst] = RANKS[query.get('Rtype') ?? ''] ?? [change];
    const futures = ['FUTSTK', 'FUTIDX'].flatMap((instrument) => futuresOf(world, 2, instrument));
    const rows = ranked(world, futures, by, lowestFirst, rowsAsked(query)).map((scrip) => ({
      InstName: scrip.instrument,
      Symbol: scrip.symbol,
      ExpDate: lastDay(scrip),
      StrikePrice: '0',
      OptType: 'XX',
      ...rowOf(world, scrip, 'moverContract'),
    }));
    return { Table: written(rows) };
  },
  GetReports_Live(world, query) {
    const [by, lowestFirst] = RANKS[query.get('SortExpression') ?? ''] ?? [change];
    const segment = SEGMENTS[(query.get('Exch') ?? '').toLowerCase()] ?? 0;
    const futures = futuresOf(world, segment, 'FUTCOM');
    const rows = ranked(world, futures, by, lowestFirst, rowsAsked(query)).map((scrip) => ({
      Symbol: scrip.symbol,
      ExpDate: lastDay(scrip),
      ...rowOf(world, scrip, 'otherMoverCommodity'),
    }));
    return { Table: written(rows) };
  },

  /** The codes come with a comma behind each. Who asks for both exchanges gets those of BSE in a second table. */
  GetSectoralIndices(world, query) {
    const [nse, bse] = ['NSEIndex', 'BSEIndex'].map((name) =>
      (query.get(name) ?? '').split(',').flatMap((code) => {
        const index = indexOf(world, code);
        const values = index && rowOf(world, index.scrip, 'otherIndex');
        return values ? written([{ INDEX_CODE: code, INDEX_NAME: index.name, ...values }]) : [];
      }),
    );
    const [Table = [], Table1 = []] = [nse!, bse!].filter(({ length }) => length > 0);
    return { Table, Table1 };
  },
  /** Who rose, who fell and the others, each list with its number behind it. */
  GetAdvanceDeclineDetails(world, query) {
    const members = indexOf(world, query.get('IndexCode'))?.members ?? [];
    const tables = [1, -1, 0].flatMap((move) => {
      const found = members.filter((scrip) => Math.sign(change(world)(scrip) - 1) === move);
      const rows = found.map((scrip) => ({
        ...named(world, scrip),
        ...rowOf(world, scrip, 'otherMoverShare'),
      }));
      const shown = page(rows, query.get('PageNo') ?? '1', query.get('Pagesize') ?? '10');
      return [written(shown), [{ TotalRows: String(rows.length) }]];
    });
    return Object.fromEntries(tables.map((rows, at) => [`Table${at || ''}`, rows]));
  },
};
