import { type Investment, investmentsOf } from '../../Services/content/dealings';
import type { EventTable } from './eventList';

/** A day's figures come in the evening: an application that stays open overnight has to ask again. */
const KEPT_MS = 60 * 60 * 1000;

const kept = new Map<string, { rows: readonly Investment[]; until: number }>();

async function askSeldom(name: string, ask: () => Promise<readonly Investment[]>) {
  const known = kept.get(name);
  if (known && Date.now() < known.until) return known.rows;
  const rows = await ask();
  if (rows.length > 0) kept.set(name, { rows, until: Date.now() + KEPT_MS });
  return rows;
}

export const INVESTMENTS: readonly EventTable<Investment>[] = Object.entries(investmentsOf).map(
  ([tab, ask]) => ({ tab, paging: 'whole', ask: () => askSeldom(tab, ask) }),
);
