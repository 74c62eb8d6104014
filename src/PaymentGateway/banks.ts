import type { Found } from './choiceList';
import { askGateway, clientHead, tablesOf } from './gateway';

/** Lists of both ways of the money. The servers send what stands there while nothing is chosen as their first row. */
export interface BankRow {
  sMasterBankId: string;
  sBankName: string;
  sProductId?: number | string;
}

export interface AccountRow {
  sAccountNo: string;
  /** Account and customer, joined by "#^#". */
  sAccountNoCustId: string;
}

export interface Usual {
  bank: string;
  account: string;
}

const NO_BANK = 'Select Bank';
const NO_ACCOUNT = 'Select Bank Account';

export interface UsualBank {
  Table2?: { PGDefaultBank?: string }[];
}

function usualOf({ Table2 }: UsualBank): Usual | undefined {
  const [bank = '', account = ''] = Table2?.[0]?.PGDefaultBank?.split('|') ?? [];
  return Table2?.[0] && { bank, account };
}

export async function askBanks(
  fields: (number | string)[],
): Promise<{ rows: BankRow[]; usual: Usual | undefined } | undefined> {
  const reply = await askGateway('GetBankListForSelectedProduct', [...clientHead(), ...fields]);
  if (!reply) return undefined;
  const tables = tablesOf<{ Table1: BankRow[] } & UsualBank>(reply);
  return {
    rows: (tables.Table1 ?? []).filter(({ sBankName }) => sBankName !== NO_BANK),
    usual: usualOf(tables),
  };
}

const KINDS: Record<string, string | undefined> = { 7: 'IPO', 8: 'MutualFund' };

/** What the servers call the kind of a product; the others have the name of the system that asks. */
export const productKind = (id: number | string, other: string): string => KINDS[String(id)] ?? other;

/** A client's accounts with one bank. */
export async function askAccounts(
  product: number | string,
  bank: string,
): Promise<Found<AccountRow> | undefined> {
  const fields = [...clientHead(), product, bank, productKind(product, 'Tessval')];
  const reply = await askGateway('GetBankAccountList', fields);
  if (!reply) return undefined;
  if (!reply.ResponseStatus) return { rows: [], refusal: reply.ResponseString };
  const { Table1 = [] } = tablesOf<{ Table1: AccountRow[] }>(reply);
  return { rows: Table1.filter(({ sAccountNo }) => sAccountNo !== NO_ACCOUNT) };
}

/** "•••• 5678"; whole where that would fit two of the client's accounts. */
export function accountName({ sAccountNo }: AccountRow, rows: readonly AccountRow[]): string {
  const end = sAccountNo.slice(-4);
  const isAlone = rows.filter((row) => row.sAccountNo.endsWith(end)).length < 2;
  return isAlone && sAccountNo.length > 4 ? `•••• ${end}` : sAccountNo;
}
