import { guarded } from '../Common/failures';
import { Global } from '../Common/Global';
import { device } from '../device';

const LIMIT_MS = 45_000;

const log = (method: string, what: string, text: string) => {
  if (Global.BQAPIBackOfficeLogWritting)
    Global.LogManager?.WriteBQAPILog(`MORVANE_BQ_API_LOGWRITING : Function : ${method}${what} : ${text}`);
};

type Report =
  'getFinancialstatement' | 'getCashGlobalreport' | 'getDerivativeGlobalreport' | 'getUltimateDelivery';

/** One row as the back office writes it. */
export type ReportRow = Readonly<Record<string, unknown>>;

/** The rows, or why there are none in the words of the back office; nothing without an answer. */
export type ReportAnswer = { rows: readonly ReportRow[] } | { refusal: string } | undefined;

/** A report of the broker's back office, which is a service of its own. */
export async function askBackOffice(
  method: Report,
  members: Readonly<Record<string, string>>,
): Promise<ReportAnswer> {
  const base = Global.BQApiServiceUrl;
  if (!base) return undefined;
  const body = JSON.stringify(members);
  log(method, 'Request_Parameters', body.slice(1, -1));
  const answer = await device.askJson(base + method, LIMIT_MS, body);
  const isReply = answer?.status === 200;
  log(method, 'Response_Data', isReply ? String(answer.content) : `HTTP ${answer?.status ?? 'no answer'}`);
  if (!isReply) return undefined;
  return guarded(method, 'BQservice', undefined, () => readReport(answer.content));
}

/** A text that holds a record, whose rows are a text again. */
function readReport(content: unknown): ReportAnswer {
  if (content === '') return { rows: [] };
  const { Status, result } = typeof content === 'string' ? JSON.parse(content) : (content as ReportRow);
  if (Status !== 'true') return { refusal: String(result ?? '') };
  return { rows: JSON.parse(result) as ReportRow[] };
}
