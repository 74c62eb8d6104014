import { ORDER_STATUSES } from '../../communicator/orderTerms';

export type StatusWord = 'Pending' | 'Executed' | 'Cancelled' | 'Rejected';

/** What each word of a book means to a client, and its own name where statuses stand side by side. */
const STATUSES: Readonly<Record<string, readonly [StatusWord, string?] | undefined>> = {
  'GATEWAY XMITTED': ['Pending', 'On its way to the broker'],
  'OMS XMITTED': ['Pending', 'On its way'],
  'EXCHANGE XMITTED': ['Pending', 'On its way to the exchange'],
  PENDING: ['Pending'],
  'AMO SUBMITTED': ['Pending', 'After-market, pending'],
  'ADMIN PENDING': ['Pending', 'Waits for the broker'],
  'M.PENDING': ['Pending', 'Waits for the branch'],
  'A.ACCEPT': ['Pending', 'Accepted by the broker'],
  'A.MODIFY': ['Pending', 'Changed by the broker'],
  ACTIVE: ['Pending'],
  EXECUTED: ['Executed'],
  COMPLETED: ['Executed'],
  CANCELLED: ['Cancelled'],
  'AMO CANCELLED': ['Cancelled', 'After-market, cancelled'],
  'A.CANCEL': ['Cancelled', 'Cancelled by the broker'],
  'OMS REJECT': ['Rejected'],
  'A.REJECT': ['Rejected', 'Rejected by the broker'],
  'ORDER ERROR': ['Rejected', 'Rejected by the exchange'],
};

const PARTS = { REJECT: 'Rejected', ERROR: 'Rejected', CANCEL: 'Cancelled', PENDING: 'Pending' } as const;

/** Servers have more names for a status than clients have words; "FROZEN" has none. */
export function wordOfStatus(status: string): StatusWord | undefined {
  const known = STATUSES[status.trim()];
  if (known) return known[0];
  for (const [part, word] of Object.entries(PARTS)) if (status.includes(part)) return word;
  return undefined;
}

const GATEWAY_REJECT = '9';

/** No exchange has said yet what becomes of it. */
export const isOnItsWay = (status: string): boolean => status.includes('XMITTED');

/** The same for the number that a message has in its place, which says nothing while the order is on its way. */
export function wordOfCode(code: string): StatusWord | undefined {
  const status = ORDER_STATUSES[code] ?? '';
  if (code === GATEWAY_REJECT) return 'Rejected';
  return isOnItsWay(status) ? undefined : wordOfStatus(status);
}

/** He cancels what a client may still count on. */
export const isByBroker = (status: string): boolean => status.trim() === 'A.CANCEL';

const EXPIRED = 'EXPIRED';

/** What has no word here may still trade. */
export const countsAsPending = (status: string): boolean =>
  (wordOfStatus(status) ?? 'Pending') === 'Pending' && status !== EXPIRED;

/** Where statuses stand side by side, each has a name of its own. */
export function statusName(status: string): string {
  const [word, name = word] = STATUSES[status.trim()] ?? [];
  return name ?? status.charAt(0) + status.slice(1).toLowerCase();
}

/** What was refused has no number there, and an after-market order gets it as the market opens; some books write 0. */
export const isAtExchange = (number: unknown): boolean => !['', '0'].includes(String(number).trim());
