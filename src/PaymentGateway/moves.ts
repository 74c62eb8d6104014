import { duringSession } from '../Common/atSessionEnd';
import type { Ending } from '../Common/attempt';
import { inIndia } from '../Common/dates';
import type { Paise } from '../Common/numbers';
import { escapeMarkup } from '../Common/text';
import { rupees } from '../Trading/scrips/amounts';
import { roundPaise } from './amount';
import { askGateway, holderHead, moveMoney, tablesOf } from './gateway';
import { rowTexts } from './reportRows';
import { askRequestsSince } from './withdrawalRequests';

/** A product or a periodicity that holds money. The balance is the server's text. */
export interface Pot {
  Name: string;
  Value: number | string;
  Balance: string;
}

/** Where the answers keep each kind of move, and what the client reads. */
export const KINDS = {
  product: {
    sources: 'AllocateFundProductWiseFromList',
    targets: 'AllocateFundProductWiseToList',
    method: 'SubmitFundAllocationProductRequest',
    noSource: 'Please select move from product',
    noTarget: 'Please select move to product',
    tooMuch: 'PG11',
  },
  periodicity: {
    sources: 'AllocateFundPeriodicityWiseFromList',
    targets: 'AllocateFundPeriodicityWiseToList',
    method: 'SubmitFundAllocationPeriodicityRequest',
    noSource: 'Please select move from periodicity',
    noTarget: 'Please select move to periodicity',
    tooMuch: 'PG13',
  },
  withdrawal: {
    sources: 'WithdrawalFromProductWiseList',
    targets: '',
    method: 'SubmitFundWithdrawalRequest',
    noSource: 'Please select withdraw from',
    noTarget: '',
    tooMuch: 'PG13',
  },
} as const;

export type MoveKind = keyof typeof KINDS;
export type PotTables = Record<string, Record<string, string | number | undefined>[] | undefined>;

/** Without the first row, which stands there while nothing is chosen. */
export const potsIn = (tables: PotTables, name: string): Pot[] =>
  (tables[name] ?? [])
    .map((row) => ({
      Name: String(row['sProductName'] ?? row['PeriodicityName']),
      Value: row['nFromProductId'] ?? row['nToProductId'] ?? row['nPeriodicity'] ?? 0,
      Balance: String(row['Balance']),
    }))
    .filter(({ Value }) => Number(Value) !== 0);

/** Nothing where none can be read. */
export const balanceOf = (pot: Pot | undefined): Paise | undefined => roundPaise(pot?.Balance, Math.floor);

/** As the client has read it, and as it goes out. */
export interface Move {
  method: string;
  fields: (string | number)[];
  /** "₹500.00 from Trading to HDFC Bank •••• 5678" */
  named: string;
}

/** Of money that stays with the broker, with the balances that there were before. */
export interface Allocation extends Move {
  kind: 'product' | 'periodicity';
  from: Pot;
  to: Pot;
  paise: Paise;
}

export async function askTargets(kind: 'product' | 'periodicity', source: number | string) {
  const fields = [...holderHead(), kind === 'product', source];
  const reply = await askGateway('GetFundAllocationWithdrawalToComboItems', fields);
  return reply && { rows: potsIn(tablesOf<PotTables>(reply), KINDS[kind].targets) };
}

const submit = ({ method, fields }: Move) => moveMoney(method, fields);

export async function askSources(): Promise<PotTables | undefined> {
  const reply = await askGateway('GetFundAllocationWithdrawalComboItems', holderHead());
  return reply && tablesOf<PotTables>(reply);
}

/** Without an answer the balances tell: it was moved when one has lost as much as the other has gained. */
export async function allocate(move: Allocation): Promise<Ending> {
  const ending = await submit(move);
  if (ending.end !== 'unknown') return ending;
  const { kind, from, to, paise, named } = move;
  const asked = Promise.all([askSources(), askTargets(kind, from.Value)]);
  const [tables, targets] = (await duringSession(asked)) ?? [];
  const sources = tables && potsIn(tables, KINDS[kind].sources);
  const now = [from, to].map(({ Value }, at) =>
    (at === 0 ? sources : targets?.rows)?.find((pot) => pot.Value === Value),
  );
  const [left, held] = now.map((pot) => balanceOf(pot));
  if (left === undefined || held === undefined) return ending;
  if (left === balanceOf(from)! - paise && held === balanceOf(to)! + paise)
    return { end: 'done', text: `Your balances show that it was moved: ${named}.` };
  const shown = now.map((pot, at) => `${escapeMarkup(pot!.Name)} ${rupees((at === 0 ? left : held) / 100)}`);
  return {
    end: 'unknown',
    text: `No answer came: it is not known whether this was moved: ${named}. Your balances now: ${shown.join(', ')}. Look at them again before you move it once more.`,
  };
}

/** Balances don't tell whether a request has been filed: the broker's list of requests does. */
export async function withdraw(move: Move): Promise<Ending> {
  const today = inIndia();
  const ending = await submit(move);
  if (ending.end !== 'unknown') return ending;
  const requests = await duringSession(askRequestsSince(today));
  const filed = requests && rowTexts(requests);
  const again = 'Look again before you withdraw once more.';
  const known = {
    known: `${again} Your requests of today:${filed}`,
    none: `The broker has no request of today yet. ${again}`,
    unread: 'Look at your funds before you withdraw again.',
  }[filed ? 'known' : requests ? 'none' : 'unread'];
  return {
    end: 'unknown',
    text: `No answer came: it is not known whether your withdrawal of ${move.named} was filed. ${known}`,
  };
}
