import { formatDate, inIndia } from '../Common/dates';
import { Global } from '../Common/Global';
import { type ListPage, PagedList } from '../Common/pagedList';
import { callService, replyOf } from '../Common/service';
import { recordOf } from '../Common/text';
import type { ScreenScope } from '../framework/types';

/** What the depository's gateway has recorded; every field as it writes it. */
export interface DepositoryTransaction {
  dpName: string;
  quantity: string;
  scripName: string;
  time: string;
  id: string;
  dpId: string;
  isin: string;
  type: string;
  status: string;
  initiatedBy: string;
}

export const STATUSES = [
  { Name: 'All', Value: 'A' },
  { Name: 'Success', Value: 'S' },
  { Name: 'Failure', Value: 'F' },
] as const;

export const TYPES = [
  { Name: 'All', Value: 0 },
  { Name: 'Hold', Value: 1 },
] as const;

export interface TransactionFilter {
  status: (typeof STATUSES)[number]['Value'];
  type: (typeof TYPES)[number]['Value'];
  /** Else those of all days. */
  isByDate: boolean;
  from: Date;
  to: Date;
}

const ALL = { status: 'A', type: 0, isByDate: true } as const;

/** The transactions of a client's depository account. */
export class fn_TransactionReportViewModel {
  readonly List: PagedList<DepositoryTransaction>;
  /** What the service said when it refused. */
  refusal = '';
  /** What the drawer shows; it is at work when it is asked for. */
  readonly filter: TransactionFilter = { ...ALL, from: inIndia(), to: inIndia() };
  asked: Readonly<TransactionFilter> = this.filter;

  constructor(scope: Pick<ScreenScope, 'refresh'>) {
    this.List = new PagedList(this.source, () => scope.refresh());
  }

  private get source() {
    const asked = { ...this.filter };
    return {
      name: 'getDPTransactionReportTable',
      load: async () => {
        const answer = await loadTransactions(asked);
        this.refusal = typeof answer === 'string' ? answer : '';
        return typeof answer === 'string' ? undefined : answer;
      },
      read: readTransaction,
    };
  }

  /** The client comes to it: everything of the days that he chose last. */
  Initialize(): void {
    Object.assign(this.filter, ALL);
    this.getTxnReport();
  }

  ResetDrawerFields(): void {
    Object.assign(this.filter, ALL, { from: inIndia(), to: inIndia() });
  }

  /** The client has closed the drawer. */
  dropUnapplied(): void {
    Object.assign(this.filter, this.asked);
  }

  getTxnReport(): void {
    this.asked = { ...this.filter };
    void this.List.ask(this.source);
  }

  refresh(): Promise<void> {
    return this.List.renew();
  }
}

const dayOf = (date: Date) => formatDate(date, 'mm:dd:yyyy');

async function loadTransactions({
  status,
  type,
  isByDate,
  from,
  to,
}: TransactionFilter): Promise<ListPage<string> | string | undefined> {
  const user = Global.User;
  if (user.QCToken === '') return undefined;
  const { UserId, GroupId, QuarnUser, LoginThruQuarn, SITemplateId, ManagerVersion } = user;
  const client = [UserId, GroupId, QuarnUser, LoginThruQuarn, SITemplateId, ManagerVersion];
  const asked = [status, type, isByDate ? 1 : 0, dayOf(from), dayOf(to)];
  const request = recordOf([...client.map((value) => value ?? ''), ...asked], '|');
  const reply = await replyOf(callService(Global.URL_PGDPWCF, 'getDPTransactionReportTable', request));
  if (!reply) return undefined;
  const { ResponseStatus, ResponseString, ResponseObject } = reply;
  if (!ResponseStatus) return ResponseString;
  return { records: (ResponseObject ?? '').split('$').filter(Boolean), isLast: true };
}

function readTransaction(record: string): DepositoryTransaction {
  const cell = record.split('|');
  const text = (at: number) => cell[at]?.trim() ?? '';
  return {
    dpName: text(0),
    quantity: text(1),
    scripName: text(2),
    time: text(3),
    id: text(4),
    dpId: text(5),
    isin: text(6),
    type: text(7),
    status: text(8),
    initiatedBy: text(9),
  };
}
