/** What becomes of an order that is given now: it trades, waits for the next session, or is refused. */
export type Session = 'OPEN' | 'AMO' | 'CLOSE';

/** By the status of its market, which servers write in several ways. */
export function sessionOf(status = ''): Session {
  const text = status.toUpperCase();
  return text === 'AMO' || text === 'CLOSE' ? text : 'OPEN';
}
