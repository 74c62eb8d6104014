import { Global } from '../Common/Global';
import { askGateway, objectOf } from './gateway';
import { type ReportRow, reportRows } from './reportRows';

/** What the table is asked for: to move money about, or to have it paid out. */
export const ALLOCATION = 1;
export const WITHDRAWAL = 2;
export type Mode = typeof ALLOCATION | typeof WITHDRAWAL;

export interface BalanceTable {
  /** Of each product; only the server knows what its cells mean, and whether one row names them. */
  rows: ReportRow[];
  /** Whether a withdrawal names the bank and the account that receive it. Nothing: as before. */
  namesBank: boolean | undefined;
}

/** Nothing when no answer came, or a refusal: what is not told is no empty account. */
export async function askBalanceTable(mode: Mode): Promise<BalanceTable | undefined> {
  const { UserId, GroupId, ManagerVersion, SITemplateId, QuarnUser, LoginThruQuarn } = Global.User;
  const fields = [UserId, GroupId, ManagerVersion, SITemplateId, QuarnUser, LoginThruQuarn, mode];
  const reply = await askGateway('GetProductBalanceTable', fields);
  const text = reply && objectOf(reply);
  return text === undefined ? undefined : readBalanceTable(text);
}

function readBalanceTable(text: string): BalanceTable {
  if (text === '') return { rows: [], namesBank: undefined };
  const [table, flag] = text.split('^');
  const rows = reportRows(table).filter((cells) => cells.some((cell) => cell.trim() !== ''));
  return { rows, namesBank: flag === 'ON' };
}
