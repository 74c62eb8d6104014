import { Global } from '../../Common/Global';
import { PagedList } from '../../Common/pagedList';
import type { ScreenScope } from '../../framework/types';
import { MFInvestwellservice, type PartnerReply } from '../../Services/fundPartner';
import { moneyOf, textOf } from './values';

/** One scheme, or one kind of money in the portfolio. */
export interface FundRow {
  name: string;
  /** What it is worth. */
  amount: string;
  details: readonly (readonly [label: string, value: string])[];
}

type FundRecord = Readonly<Record<string, unknown>>;

interface FundReport {
  title: string;
  ask: typeof MFInvestwellservice.getSnapshot;
  rows: string;
  read(record: FundRecord): FundRow;
}

const scheme = (record: FundRecord): FundRow => ({
  name: textOf(record['SchemeName']),
  amount: moneyOf(record['CurrentValue']),
  details: [
    ['Invested', moneyOf(record['InitialValue'])],
    ['Gain', moneyOf(record['Gain'])],
    ['CAGR %', textOf(record['CAGR'])],
    ['Units', textOf(record['Unit'])],
    ['Folio', textOf(record['FolioNo'])],
    ['Days held', textOf(record['Holdingdays'])],
  ],
});
const part =
  (name: string) =>
  (record: FundRecord): FundRow => ({
    name: textOf(record[name]),
    amount: moneyOf(record['Amount']),
    details: [['Share %', textOf(record['HoldingPercentage'])]],
  });

const { getPortfolioDetails, getPortfolioAllocation, getPortfolioAllocationByCategory } = MFInvestwellservice;
/** The summary stands above each of them. */
const FUND_REPORTS = {
  summary: undefined,
  return: {
    title: 'MF Portfolio Return',
    ask: getPortfolioDetails,
    rows: 'MFTransactionDetail',
    read: scheme,
  },
  holding: {
    title: 'MF Current Holding',
    ask: getPortfolioDetails,
    rows: 'MFTransactionDetail',
    read: scheme,
  },
  asset: {
    title: 'MF Asset Wise Portfolio Breakup',
    ask: getPortfolioAllocation,
    rows: 'PortfolioAllocationDetail',
    read: part('Asset'),
  },
  category: {
    title: 'MF Category Wise Portfolio Breakup',
    ask: getPortfolioAllocationByCategory,
    rows: 'AllocationCategoryDetail',
    read: part('Objective'),
  },
} as const satisfies Record<string, FundReport | undefined>;
export type FundReportName = keyof typeof FUND_REPORTS;

export interface FundSummary {
  InvestAmount: string;
  Notional_GL: string;
  Present_Value: string;
  XIRR: string;
}

const isGood = ({ Status }: PartnerReply) => String(Status) === 'True';

/** What a client has in mutual funds, as the broker's partner keeps it. */
export class fn_MutualFundReports {
  readonly List: PagedList<FundRow>;
  report: FundReportName = 'summary';
  summary: FundSummary | undefined;
  /** Whether the partner has let the client in; "failed" without an answer. */
  state: 'loading' | 'in' | 'refused' | 'failed' = 'loading';
  /** Why there is nothing to see. */
  refusal = '';
  /** The row that is open. */
  openRow: unknown;

  private readonly bid = Global.MF_BID ?? '';
  private readonly user = Global.User;
  private access: readonly [passkey: string, bid: string, cid: string] | undefined;

  constructor(private readonly scope: ScreenScope) {
    this.List = new PagedList(this.source(), () => scope.refresh());
  }

  get MFHeaderText(): string {
    return FUND_REPORTS[this.report]?.title ?? 'MF Portfolio Summary';
  }

  readonly logIn = async (): Promise<void> => {
    this.state = 'loading';
    this.scope.refresh();
    this.state = await this.enter();
    // the report that is open was asked for with the passkey of before
    if (this.state === 'in' && this.report !== 'summary') void this.List.ask(this.source());
    this.scope.refresh();
  };

  private async enter(): Promise<'in' | 'refused' | 'failed'> {
    this.refusal = '';
    if (this.bid === '') return this.refuse('bid cannot be blank');
    try {
      const key = await MFInvestwellservice.getGeneratedPasskey(this.bid);
      if (!isGood(key)) return this.refuse('MF login authentication unsuccessful');
      const passkey = textOf(key['Passkey']);
      const investor = await MFInvestwellservice.getLoginAuthentication(passkey, this.bid, this.user.UserId);
      if (!isGood(investor)) return this.refuse(textOf(investor['ServiceMSG']));
      const cid = textOf(investor['CID']);
      if (cid === '') return this.refuse('CID received is blank');
      this.access = [passkey, this.bid, cid];
      return await this.loadSummary();
    } catch (error) {
      this.refuse((error as Error).message);
      return 'failed';
    }
  }

  private refuse(text: string): 'refused' {
    this.refusal = text;
    return 'refused';
  }

  private async loadSummary(): Promise<'in' | 'refused'> {
    const reply = await MFInvestwellservice.getSnapshot(...this.access!);
    if (!isGood(reply)) return this.refuse(textOf(reply['ServiceMSG']));
    const last = ((reply['DBSnapshotDetail'] ?? []) as FundRecord[]).at(-1);
    if (last)
      this.summary = {
        InvestAmount: moneyOf(last['InitialValue']),
        Notional_GL: moneyOf(last['Gain']),
        Present_Value: moneyOf(last['CurrentValue']),
        XIRR: textOf(last['CAGR']),
      };
    return 'in';
  }

  /** Another report, or the same anew. */
  readonly show = (report: FundReportName): void => {
    this.report = report;
    this.openRow = undefined;
    if (!this.access) void this.logIn();
    else if (report === 'summary') void this.logIn();
    else void this.List.ask(this.source());
  };

  private source() {
    const report: FundReport | undefined = FUND_REPORTS[this.report];
    return {
      name: this.report,
      load: async () => {
        if (!report) return { records: [], isLast: true };
        if (!this.access && (await this.enter()) !== 'in') return undefined;
        this.refusal = '';
        const reply = await report.ask(...this.access!);
        if (!isGood(reply)) {
          // he may have been let in too long ago: another try begins there
          this.access = undefined;
          this.refuse(textOf(reply['ServiceMSG']));
          return undefined;
        }
        return { records: (reply[report.rows] ?? []) as FundRecord[], isLast: true };
      },
      read: (record: FundRecord) => report!.read(record),
    };
  }
}
