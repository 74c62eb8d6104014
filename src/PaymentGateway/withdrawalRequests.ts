import { formatDate, inIndia } from '../Common/dates';
import { askGateway, holderHead, objectOf } from './gateway';
import { type ReportRow, reportRows } from './reportRows';

/** Pending, cancelled or accepted. */
export type RequestStatus = 'P' | 'C' | 'A';

/** The client's withdrawal requests of a status, of some days or of all. Nothing when no answer came, or a refusal. */
export async function askWithdrawalRequests(
  status: RequestStatus,
  days?: { from: Date; to: Date },
): Promise<ReportRow[] | undefined> {
  const [from, to] = days ? [days.from, days.to].map((day) => formatDate(day, 'dd-mm-yyyy')) : ['0', '0'];
  const reply = await askGateway('getFundWithdrawalCancellationTable', [...holderHead(), status, from!, to!]);
  const text = reply && objectOf(reply);
  return text === undefined ? undefined : reportRows(text);
}

/** Those that may still be paid, and those that are, of that day and later. */
export async function askRequestsSince(from: Date): Promise<ReportRow[] | undefined> {
  const days = { from, to: inIndia() };
  const [pending, accepted] = await Promise.all([
    askWithdrawalRequests('P', days),
    askWithdrawalRequests('A', days),
  ]);
  return pending && accepted && [...pending, ...accepted];
}
