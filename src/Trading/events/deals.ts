import { type Deal, largeDeals } from '../../Services/content/dealings';
import type { Exchange } from '../../Services/content/events';
import { EXCHANGES } from './companyEvents';
import type { EventTable } from './eventList';

const deals = (kind: 'Bulk' | 'Block'): EventTable<Deal> => ({
  tab: `${kind} Deals`,
  choices: EXCHANGES,
  choiceLabel: 'Exchange',
  keepsChoice: true,
  dates: 'past',
  paging: 'whole',
  ask: ({ choice, days }) => largeDeals(kind, choice as Exchange, days),
});

export const DEALS: readonly EventTable<Deal>[] = [deals('Bulk'), deals('Block')];
