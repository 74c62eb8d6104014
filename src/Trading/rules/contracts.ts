import { Global } from '../../Common/Global';
import { messageText } from '../../Common/text';
import type { ScripSelection } from './types';

/** Where a check puts what it finds: the form's field and what the client is told. */
export type Report = (field: string, message: string) => void;

export const told = (code: string): string => messageText(Global.dMsgMaster, code);

/** The four fields that tell a contract from others of its symbol, by the names under which errors go. */
export type ContractField = 'Series' | 'ExpiryDate' | 'StrikePrice' | 'OptionType';

export interface ContractKind {
  needs: readonly ContractField[];
  /** One message a field, whether it is missing or should be empty. */
  codes: readonly [series: string, expiry: string, strike: string, optionType: string];
}

const DERIVATIVE = ['TSVK32', 'TSVK33', 'TSVK34', 'TSVK35'] as const;

const share: ContractKind = { needs: ['Series'], codes: ['TSVK27', 'TSVK28', 'TSVK29', 'TSVK30'] };
const future: ContractKind = { needs: ['ExpiryDate'], codes: DERIVATIVE };
const option: ContractKind = { needs: ['ExpiryDate', 'StrikePrice', 'OptionType'], codes: DERIVATIVE };

/** Currency and commodity contracts have messages of their own. */
export const lotFuture: ContractKind = { needs: future.needs, codes: ['OE60', 'OE61', 'OE57', 'OE58'] };
export const lotOption: ContractKind = { needs: option.needs, codes: ['OE60', 'OE61', 'OE64', 'OE65'] };

export type ContractKinds = Readonly<Record<string, ContractKind | undefined>>;

export const SHARES: ContractKinds = { EQUITIES: share };
export const EQUITY_CONTRACTS: ContractKinds = {
  ...SHARES,
  FUTIDX: future,
  FUTSTK: future,
  OPTIDX: option,
  OPTSTK: option,
};
export const NSE_CONTRACTS: ContractKinds = { ...EQUITY_CONTRACTS, FUTIVX: future };
export const MCX_SCRIPS: ContractKinds = { ...EQUITY_CONTRACTS, OPTFUT: option };

export interface Contract {
  instrument: string;
  symbol: string;
  series: string;
  expiry: string;
  strike: string;
  optionType: string;
}

export function checkContractFields(contract: Contract, kinds: ContractKinds, report: Report): void {
  const kind = kinds[contract.instrument];
  if (!kind) return;
  const fields = [
    ['Series', contract.series],
    ['ExpiryDate', contract.expiry],
    ['StrikePrice', contract.strike],
    ['OptionType', contract.optionType],
  ] as const;
  fields.forEach(([field, value], index) => {
    if (kind.needs.includes(field) === (value === '')) report(field, told(kind.codes[index]!));
  });
}

export function checkSymbolIsGiven(contract: Contract, report: Report): void {
  if (contract.symbol === '') report('Symbol', told('TSVK26'));
}

/** Only how the symbol ends is known to hold on every exchange: "M&M", "NIFTY 50" and "BAJAJ-AUTO" are symbols. */
export function checkSymbolEnd(contract: Contract, report: Report): void {
  if (contract.symbol !== '' && !/[A-Za-z0-9\-&*]$/.test(contract.symbol)) report('Symbol1', told('TSVK39'));
}

export function checkScrip({ items }: ScripSelection, kinds: ContractKinds, report: Report): void {
  const text = (key: string): string => String(items[key] ?? '');
  const contract: Contract = {
    instrument: text('SelInstrument'),
    symbol: text('SelSymbol'),
    series: text('SelSeries'),
    expiry: text('SelExpDate'),
    strike: text('SelStrikePrice'),
    optionType: text('SelOptionType'),
  };
  checkSymbolIsGiven(contract, report);
  checkContractFields(contract, kinds, report);
  checkSymbolEnd(contract, report);
}
