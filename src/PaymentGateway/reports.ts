import { confirm } from '../Common/alerts';
import { Attempt } from '../Common/attempt';
import { formatDate, inIndia } from '../Common/dates';
import { Global } from '../Common/Global';
import { PagedList } from '../Common/pagedList';
import type { KeyValue, ServiceResponse } from '../Common/service';
import { plainField } from '../Common/text';
import { askGateway, moveMoney } from './gateway';
import { type ReportRow, reportRows } from './reportRows';
import { askWithdrawalRequests, type RequestStatus } from './withdrawalRequests';

/** The days of a report, today at first; without them it tells of all days. */
export interface ReportDays {
  from: Date;
  to: Date;
}

const today = (): ReportDays => ({ from: inIndia(), to: inIndia() });

/** "12:05:2015": the month comes first. */
const monthFirst = (days: ReportDays | undefined): string[] =>
  days ? [days.from, days.to].map((day) => formatDate(day, 'mm:dd:yyyy')) : ['0', '0'];

/** What is asked for at each request is what the filter says then. */
class GatewayReport {
  days: ReportDays | undefined = today();
  readonly List: PagedList<ReportRow>;

  constructor(name: string, ask: () => Promise<ReportRow[] | undefined>, changed: () => void) {
    const source = {
      name,
      load: async () => {
        const records = await ask();
        return records && { records, isLast: true };
      },
      read: (row: unknown) => row as ReportRow,
    };
    this.List = new PagedList(source, changed);
    this.fetch = () => this.List.ask(source);
  }

  readonly fetch: () => Promise<void>;
}

const rowsOf = (reply: ServiceResponse | undefined) => reply && reportRows(reply.ResponseObject);

export const SUCCESSFUL = 0;
export const FAILED = 1;
export const BOTH = 2;

/** What the broker has of payments through a bank; nothing when he does not say. */
export async function askPayments(
  bank: string,
  status: number,
  days: ReportDays | undefined,
): Promise<ReportRow[] | undefined> {
  const { UserId, GroupId, ManagerVersion } = Global.User;
  const fields = [UserId, ...monthFirst(days), status, GroupId, bank, ManagerVersion];
  const reply = await askGateway('GetFundsReport', fields);
  return reply?.ResponseStatus ? rowsOf(reply) : undefined;
}

/** Payments into the account, by bank. No screen uses it yet. */
export class fn_PGFundsReportViewModel extends GatewayReport {
  RadStatus: typeof SUCCESSFUL | typeof FAILED | typeof BOTH = BOTH;
  BankList: readonly KeyValue[] = [];
  SelectedBank: KeyValue | undefined;

  constructor(changed: () => void) {
    super('GetFundsReport', () => this.ask(), changed);
  }

  /** No report is asked for before its banks are known. */
  async Initialize(): Promise<void> {
    const reply = await askGateway('GetAllBankMappedToProduct', []);
    if (!reply?.ResponseStatus) return;
    this.BankList = reply.ResponseDictionary ?? [];
    this.SelectedBank = this.BankList[0];
    await this.fetch();
  }

  private ask(): Promise<ReportRow[] | undefined> {
    return askPayments(this.SelectedBank?.Value ?? '', this.RadStatus, this.days);
  }
}

/** Entries of the gateway's own ledger: debits, credits or both, below or above an amount. No screen uses it yet. */
export class fn_LedgerReportViewModel extends GatewayReport {
  SelectedTransactionType: 'B' | 'D' | 'C' = 'B';
  isAbove = false;
  /** The server reads it as it was typed. */
  SelAmount = '';
  /** All, IPO or mutual funds. */
  SelectedProductType: 0 | 7 | 8 = 0;

  constructor(changed: () => void) {
    super('GetLedgerReport', () => this.ask(), changed);
  }

  private async ask(): Promise<ReportRow[] | undefined> {
    const { UserId, GroupId } = Global.User;
    const kind = [this.SelectedTransactionType, Number(this.isAbove), this.SelAmount || 0];
    const fields = [UserId, GroupId, ...kind, ...monthFirst(this.days ?? today()), this.SelectedProductType];
    return rowsOf(await askGateway('GetLedgerReport', fields));
  }
}

/** At which places of a row the servers tell what a cancellation names. */
export type CancelColumns = Record<'nAmount' | 'sTxnRefNo' | 'Product' | 'ProductCode', number>;

/** Withdrawal requests, and their cancellation where the order of the columns is known. No screen uses it yet. */
export class fn_FundWithdrawalCancellationModel extends GatewayReport {
  SelectedStatusType: RequestStatus = 'P';

  constructor(
    changed: () => void,
    private readonly columns?: CancelColumns,
  ) {
    super(
      'getFundWithdrawalCancellationTable',
      () => askWithdrawalRequests(this.SelectedStatusType, this.days),
      changed,
    );
  }

  get isLinkVisible(): boolean {
    return this.columns !== undefined && this.SelectedStatusType === 'P';
  }

  CancelFundWithdrawClicked(row: ReportRow): void {
    const { columns } = this;
    if (!columns) return;
    const { nAmount, sTxnRefNo, Product, ProductCode } = columns;
    const text = (at: number) => row[at] ?? '';
    const fields = [text(nAmount), text(sTxnRefNo), plainField(text(Product)), text(ProductCode)];
    const attempt = new Attempt(`cancel withdrawal ${row[sTxnRefNo]}`, fields, {
      refused: 'The withdrawal was not cancelled.',
      unknown: 'No answer came: it is not known whether the withdrawal was cancelled.',
    });
    confirm('Are you sure you want to cancel the withdrawal request?', async () => {
      const ending = await attempt.send(cancel);
      if (ending && ending.end !== 'refused') await this.fetch();
    });
  }
}

const cancel = (fields: readonly string[]) => moveMoney('SubmitFundWithdrawalCancellationRequest', fields);
