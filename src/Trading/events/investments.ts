import { type Investment, investmentsOf } from '../../Services/content/dealings';
import type { EventTable } from './eventList';

/** The figures of a day come once a day: they are asked for once. */
const kept = new Map<string, readonly Investment[]>();

async function askOnce(name: string, ask: () => Promise<readonly Investment[]>) {
  const known = kept.get(name);
  if (known) return known;
  const rows = await ask();
  if (rows.length > 0) kept.set(name, rows);
  return rows;
}

export const INVESTMENTS: readonly EventTable<Investment>[] = Object.entries(investmentsOf).map(
  ([tab, ask]) => ({ tab, paging: 'whole', ask: () => askOnce(tab, ask) }),
);
