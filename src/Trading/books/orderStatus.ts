const STATES = {
  PENDING: 'Pending',
  'AMO SUBMITTED': 'Pending',
  'OMS XMITTED': 'Pending',
  EXECUTED: 'Executed',
  CANCELLED: 'Cancelled',
  'AMO CANCELLED': 'Cancelled',
  'OMS REJECT': 'Rejected',
  ACTIVE: 'Pending',
  COMPLETED: 'Executed',
} as const;

type State = (typeof STATES)[keyof typeof STATES];

/** Servers have more names for a status than clients have words. */
export function wordOfStatus(status: string): State | undefined {
  if (status in STATES) return STATES[status as keyof typeof STATES];
  if (status.includes('REJECT')) return 'Rejected';
  if (status.includes('CANCEL')) return 'Cancelled';
  return status.includes('PENDING') ? 'Pending' : undefined;
}

/** What has no word here may still trade; an error of the exchange has ended it. */
export const countsAsPending = (status: string): boolean =>
  (wordOfStatus(status) ?? (status.includes('ERROR') ? 'Rejected' : 'Pending')) === 'Pending';

const NAMES: Readonly<Record<string, string | undefined>> = {
  'AMO SUBMITTED': 'After-market, pending',
  'AMO CANCELLED': 'After-market, cancelled',
  'OMS XMITTED': 'On its way',
};

/** Where statuses stand side by side, each has a name of its own. */
export const statusName = (status: string): string =>
  NAMES[status] ??
  (status in STATES
    ? STATES[status as keyof typeof STATES]
    : status.charAt(0) + status.slice(1).toLowerCase());
