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
  /** Where a report is about them: what it has gained, and that as percent a year. */
  gain?: string;
  growth?: string;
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
const EARNED = ['Gain', 'CAGR %'];
/** What its row tells is not told again below. */
const earned = (record: FundRecord): FundRow => {
  const { details, ...row } = scheme(record);
  return {
    ...row,
    gain: moneyOf(record['Gain']),
    growth: textOf(record['CAGR']),
    details: details.filter(([label]) => !EARNED.includes(label)),
  };
};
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
    read: earned,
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

type Access = readonly [passkey: string, bid: string, cid: string];
type Entry =
  | { state: 'in'; access: Access; refusal?: undefined }
  | { state: 'refused' | 'failed'; refusal: string; access?: undefined };

const refused = (refusal: string): Entry => ({ state: 'refused', refusal });
const isGood = ({ Status }: PartnerReply) => String(Status) === 'True';

/** What a client has in mutual funds, as the broker's partner keeps it. */
export class fn_MutualFundReports {
  readonly List: PagedList<FundRow>;
  report: FundReportName = 'summary';
  summary: FundSummary | undefined;
  /** Whether the partner has let the client in; "failed" without an answer. */
  state: Entry['state'] | 'loading' = 'loading';
  /** Why there is nothing to see. */
  refusal = '';
  /** Why the summary was not told; the reports may be all the same. */
  summaryRefusal = '';
  /** The row that is open. */
  openRow: unknown;

  private readonly bid = Global.MF_BID ?? '';
  private readonly user = Global.User;
  private access: Access | undefined;
  private question = { refusal: '' };

  constructor(private readonly scope: ScreenScope) {
    this.List = new PagedList(this.source(), () => scope.refresh());
  }

  get MFHeaderText(): string {
    return FUND_REPORTS[this.report]?.title ?? 'MF Portfolio Summary';
  }

  /** Why the report that is open was refused. */
  get reportRefusal(): string {
    return this.question.refusal;
  }

  readonly logIn = async (): Promise<void> => {
    this.state = 'loading';
    this.scope.refresh();
    const { state, refusal = '' } = await this.enter();
    this.state = state;
    this.refusal = refusal;
    // the report that is open was asked for with the passkey of before
    if (state === 'in' && this.report !== 'summary') void this.List.ask(this.source());
    this.scope.refresh();
  };

  private async enter(): Promise<Entry> {
    if (this.bid === '') return refused('bid cannot be blank');
    try {
      const key = await MFInvestwellservice.getGeneratedPasskey(this.bid);
      if (!isGood(key)) return refused('MF login authentication unsuccessful');
      const passkey = textOf(key['Passkey']);
      const investor = await MFInvestwellservice.getLoginAuthentication(passkey, this.bid, this.user.UserId);
      if (!isGood(investor)) return refused(textOf(investor['ServiceMSG']));
      const cid = textOf(investor['CID']);
      if (cid === '') return refused('CID received is blank');
      const access: Access = [passkey, this.bid, cid];
      this.access = access;
      this.summaryRefusal = await this.loadSummary(access).catch((error: Error) => error.message);
      return { state: 'in', access };
    } catch (error) {
      return { state: 'failed', refusal: (error as Error).message };
    }
  }

  /** Why it was refused. */
  private async loadSummary(access: Access): Promise<string> {
    const reply = await MFInvestwellservice.getSnapshot(...access);
    if (!isGood(reply)) return textOf(reply['ServiceMSG']) || 'The summary could not be loaded';
    const last = ((reply['DBSnapshotDetail'] ?? []) as FundRecord[]).at(-1);
    if (last)
      this.summary = {
        InvestAmount: moneyOf(last['InitialValue']),
        Notional_GL: moneyOf(last['Gain']),
        Present_Value: moneyOf(last['CurrentValue']),
        XIRR: textOf(last['CAGR']),
      };
    return '';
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
    // a late refusal is told to nobody who has opened another report meanwhile
    const question = { refusal: '' };
    this.question = question;
    const refuse = (text = '') => {
      question.refusal = text;
      return undefined;
    };
    return {
      name: this.report,
      load: async () => {
        if (!report) return { records: [], isLast: true };
        refuse();
        const { access, refusal } = this.access ? { access: this.access } : await this.enter();
        if (!access) return refuse(refusal);
        const reply = await report.ask(...access);
        if (isGood(reply)) return { records: (reply[report.rows] ?? []) as FundRecord[], isLast: true };
        // he may have been let in too long ago: another try begins there
        if (this.access === access) this.access = undefined;
        return refuse(textOf(reply['ServiceMSG']));
      },
      read: (record: FundRecord) => report!.read(record),
    };
  }
}
