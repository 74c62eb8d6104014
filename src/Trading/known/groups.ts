/** How positions are grouped in the choice of segments. Exchanges and instruments as the trading service names them. */

const CONTRACTS = ['FUTURES', 'FUTIDX', 'FUTSTK', 'OPTIONS', 'OPTIDX', 'OPTSTK'];

const GROUPS: readonly (readonly [group: string, exchanges: string[], instruments: string[]])[] = [
  ['EQUITY', ['NSE', 'BSE', 'MSE', 'DSE'], ['EQUITIES']],
  ['EQUITY FAO', ['NSE', 'BSE', 'MSE'], CONTRACTS],
  ['EQUITY FAO', ['NSE'], ['FUTIVX']],
  ['COMMODITY', ['MCX'], ['FUTCOM', 'OPTFUT', 'SPOT', 'OPTCOM']],
  ['COMMODITY', ['NCDEX'], ['FUTCOM', 'OPTFUT']],
  ['COMMODITY', ['NMCE'], ['FUTCOM']],
  ['COMMODITY', ['UCX'], ['FUTCOM', 'OPTCOM']],
  ['CURRENCY', ['MSE'], ['FUTCUR', 'CURRENCY', 'CUR', 'OPTCUR']],
  ['CURRENCY', ['NSECDS', 'BSECDS'], ['FUTCUR', 'OPTCUR']],
];

const COMBINED: Readonly<Record<string, string | undefined>> = {
  'EQ COMBINED': 'EQ Combined',
  'FNO COMBINED': 'Derv Combined',
  'DERV COMBINED': 'Derv Combined',
  'CDS COMBINED': 'Currency Combined',
  'CURRENCY COMBINED': 'Currency Combined',
};

const plain = (name: string) => name.trim().toUpperCase();

/** Empty for what belongs to no group. */
export function GetGroupedSegement(exchange = '', instrument = ''): string {
  const [market, kind] = [plain(exchange), plain(instrument)];
  const isListed = ([, exchanges, instruments]: (typeof GROUPS)[number]) =>
    exchanges.includes(market) && instruments.includes(kind);
  return COMBINED[market] ?? GROUPS.find(isListed)?.[0] ?? '';
}
