import { Global } from '../Common/Global';
import { readNumber } from '../Common/numbers';
import { askGateway } from './gateway';

/** What the table is asked for: to move money about, or to have it paid out. */
export const ALLOCATION = 1;
export const WITHDRAWAL = 2;
export type Mode = typeof ALLOCATION | typeof WITHDRAWAL;

export interface BalanceTable {
  rows: ProductBalance[];
  /** Whether a withdrawal names the bank and the account that receive it. Nothing: as before. */
  namesBank: boolean | undefined;
}

/** The texts are the server's own; what a product is made of has the labels of the table's first line. */
export interface ProductBalance {
  product: string;
  balance: string;
  madeOf: (readonly [label: string, amount: string])[];
}

/** Nothing when no answer came, or one for somebody else. */
export async function askBalanceTable(mode: Mode): Promise<BalanceTable | undefined> {
  const { UserId, GroupId, ManagerVersion, SITemplateId, QuarnUser, LoginThruQuarn } = Global.User;
  const fields = [UserId, GroupId, ManagerVersion, SITemplateId, QuarnUser, LoginThruQuarn, mode];
  const reply = await askGateway('GetProductBalanceTable', fields);
  return reply && readBalanceTable(reply.ResponseObject ?? '');
}

function readBalanceTable(text: string): BalanceTable {
  if (text === '') return { rows: [], namesBank: undefined };
  const [table = '', flag] = text.split('^');
  const lines = table.split('$').map((line) => line.split('|'));
  const heads = lines[0]!.some((cell) => readNumber(cell) !== undefined) ? [] : lines.shift()!;
  const rows = lines
    .filter((cells) => cells.some((cell) => cell.trim() !== ''))
    .map((cells) => ({
      product: cells[0]!,
      balance: cells.length > 1 ? cells.at(-1)! : '',
      madeOf: cells.slice(1, -1).map((cell, at) => [heads[at + 1] ?? '', cell] as const),
    }));
  return { rows, namesBank: flag === 'ON' };
}
