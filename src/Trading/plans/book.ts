import { Attempt, endingOf, tellLasting } from '../../Common/attempt';
import { ofClient } from '../../Common/clientFields';
import { formatDate, inIndia } from '../../Common/dates';
import { guarded } from '../../Common/failures';
import { type ListPage, PagedList } from '../../Common/pagedList';
import { replyOf, type ServiceOutcome, type ServiceResponse } from '../../Common/service';
import { plainField } from '../../Common/text';
import type { ScreenScope } from '../../framework/types';
import type { SipChoice } from './days';
import { askPlans, askPlansOnce, loadTables, type PlanRow, readTables, templateField } from './service';

/** Where the fields of a plan stand in a record of the book. */
const FIELDS = {
  sSIPId: 1,
  sBasketName: 2,
  sSymbol: 3,
  sTransactionType: 5,
  sInvestedBy: 7,
  sFrequencyName: 8,
  sFrequencyDetails: 9,
  nNoOfInstallments: 10,
  dtCreatedDate: 11,
  dtFrequencyStartDate: 12,
  dtInstallmentDate: 13,
  nInvestmentValue: 18,
  nCurrentValue: 19,
  nInvestedVal: 23,
  sCAARemark: 24,
  nLTP: 25,
  nCapPrice: 26,
  sSeries: 30,
  sExchangeName: 31,
} as const;

export type SystematicPlan = Readonly<Record<keyof typeof FIELDS, string>> & {
  sStatusName: string;
  /** What the client may do with it now. */
  sStopText: 'Stop' | 'Start' | '';
  ModifyVisible: boolean;
  DetVisible: boolean;
};

const isTrue = (field: string | undefined) => field === 'True';

export function readPlan(row: PlanRow): SystematicPlan {
  const fields = Object.fromEntries(Object.entries(FIELDS).map(([name, place]) => [name, row[place] ?? '']));
  const status = row[4] ?? '';
  const hasRemark = fields['sCAARemark'] !== '';
  const sStatusName = status !== 'CAA_Stopped' ? status : hasRemark ? 'Cancelled' : 'Stopped';
  const ModifyVisible = (status === 'Pending' || status === 'Initial') && isTrue(row[14]);
  return {
    ...(fields as Record<keyof typeof FIELDS, string>),
    sStatusName,
    sStopText: status === 'Stopped' ? 'Start' : status === 'Running' || isTrue(row[16]) ? 'Stop' : '',
    ModifyVisible,
    DetVisible: isTrue(row[0]) && !ModifyVisible && sStatusName !== 'Cancelled',
  };
}

export interface Installment {
  nIntallmentNo: string;
  nOrderQty: string;
  nOrderPrice: string;
  nTradedQty: string;
  dtTransactionDate: string;
  sRemarks: string;
  nTradedPrice: string;
  nAmount: string;
}

/** The newest first. */
function readInstallments(rows: readonly PlanRow[]): Installment[] {
  return rows.toReversed().map((row) => {
    const [no = '', , , quantity = '', price = '', traded = '', day = '', remark = '', at = '', amount = ''] =
      row;
    return {
      nIntallmentNo: no,
      nOrderQty: quantity,
      nOrderPrice: price,
      nTradedQty: traded,
      dtTransactionDate: day,
      sRemarks: remark,
      nTradedPrice: at,
      nAmount: amount,
    };
  });
}

interface Period {
  from: Date;
  to: Date;
}

type Filter = Pick<
  fn_SysOrderBookViewModel,
  'SelectedAsset' | 'SelectedStatus' | 'SelectedType' | 'reqDateOrNextDate'
> & { period: Period };

const asked = (day: Date) => formatDate(day, 'dd-mm-yyyy');

const askBook = ({ SelectedAsset, SelectedStatus, SelectedType, period, reqDateOrNextDate }: Filter) =>
  askPlans('GetSystematicOrderBook', [
    ...ofClient('userId', 'groupId'),
    ['asset', SelectedAsset],
    ['planStatus', SelectedStatus],
    ['planType', SelectedType],
    ['fromDate', asked(period.from)],
    ['toDate', asked(period.to)],
    ['dateKind', reqDateOrNextDate],
    templateField(),
  ]);

/** A refusal has no plans, and may say why. */
function pageOf({ ResponseStatus, ResponseString: text }: ServiceResponse): PlanPage {
  if (!ResponseStatus) return { records: [], isLast: true, told: text };
  return { records: readTables(text)[0] ?? [], isLast: true, told: '' };
}

async function loadBook(filter: Filter): Promise<PlanPage | undefined> {
  const reply = await replyOf(askBook(filter));
  return reply && pageOf(reply);
}

function withDaysAround({ from, to }: Period): Period {
  const near = (day: Date, days: number) => new Date(day.getFullYear(), day.getMonth(), day.getDate() + days);
  return { from: near(from, -1), to: near(to, 1) };
}

/**
 * The plans set up these days by their ids; nothing without a list of them. The day before and the day
 * after belong to it, since midnight may pass while a plan is on its way.
 */
export async function recentPlans(): Promise<ReadonlyMap<string, SystematicPlan> | undefined> {
  const period = withDaysAround({ from: inIndia(), to: inIndia() });
  const reply = await replyOf(askBook({ ...ALL, period, reqDateOrNextDate: REQUEST_DATE }));
  if (!reply?.ResponseStatus) return undefined;
  const plans = readTables(reply.ResponseString)[0] ?? [];
  return new Map(plans.map(readPlan).map((plan) => [plan.sSIPId, plan]));
}

export const REQUEST_DATE = 1;
export const NEXT_DATE = 2;
const ALL = { SelectedAsset: '1', SelectedStatus: '0', SelectedType: '3' };

const changeOf = (id: string) => `plan ${id}`;

/** A started plan must not be stopped by an impatient second tap. */
const REST_MS = 1000;

interface PlanPage extends ListPage<PlanRow> {
  /** Why there is none, in the server's words. */
  told: string;
}

/** The book that the client looks at, or looked at last. */
let shown: fn_SysOrderBookViewModel | undefined;

/** The client's plans, as he narrows them. */
export class fn_SysOrderBookViewModel {
  readonly List: PagedList<SystematicPlan, PlanPage>;
  AssetArr: SipChoice[] = [];
  StatusArr: SipChoice[] = [];
  TransactionTypeArr: SipChoice[] = [];
  SelectedAsset = ALL.SelectedAsset;
  SelectedStatus = ALL.SelectedStatus;
  SelectedType = ALL.SelectedType;
  reqDateOrNextDate: number = NEXT_DATE;
  period = thisMonth();
  /** What the rows were asked for; the filter may say something else by now. */
  searched: Filter = this.filter;
  /** The plan whose details are open. */
  openPlan: string | undefined;

  /** Plans whose status is changing, or has just changed. */
  private readonly resting = new Set<string>();
  /** A changed status brings the book with it. */
  private brought: PlanPage | undefined;

  constructor(private readonly scope: ScreenScope) {
    shown = this;
    this.List = new PagedList(
      {
        name: 'GetSystematicOrderBook',
        load: async () => {
          const page = this.brought ?? (await loadBook(this.searched));
          this.brought = undefined;
          return page;
        },
        read: readPlan,
      },
      () => scope.refresh(),
    );
  }

  private get filter(): Filter {
    const { SelectedAsset, SelectedStatus, SelectedType, reqDateOrNextDate, period } = this;
    return { SelectedAsset, SelectedStatus, SelectedType, reqDateOrNextDate, period: { ...period } };
  }

  /** For whoever has just saved a plan: its first installment may be months away. */
  showRequested(): void {
    this.reqDateOrNextDate = REQUEST_DATE;
    this.period = withDaysAround(thisMonth());
    this.searched = this.filter;
  }

  /** Who comes back to his plans finds them as he has left them. */
  async FillDetails(before?: fn_SysOrderBookViewModel): Promise<void> {
    if (before) {
      this.searched = before.searched;
      this.openPlan = before.openPlan;
      this.dropUnapplied();
    }
    await this.loadChoices();
    if (!before) {
      this.SelectedAsset = this.AssetArr[0]?.Value ?? this.SelectedAsset;
      this.SelectedStatus = this.StatusArr[0]?.Value ?? this.SelectedStatus;
      this.SelectedType = this.TransactionTypeArr[0]?.Value ?? this.SelectedType;
    }
    await this.DisplayOrderBook();
  }

  private async loadChoices(): Promise<void> {
    const tables = await loadTables('GetSystematicOrderBookFilter', [templateField()]);
    guarded('fn_GetSystematicOrderBookFilter', 'tr_SysOrderBook', undefined, () => {
      const [assets = [], statuses = [], types = []] = tables ?? [];
      const choices = (rows: readonly PlanRow[]) =>
        rows.filter(([id]) => id !== '').map(([Value = '', Name = '']) => ({ Name, Value }));
      this.AssetArr = choices(assets);
      this.StatusArr = choices(statuses);
      this.TransactionTypeArr = choices(types);
    });
  }

  readonly DisplayOrderBook = (): Promise<void> => {
    this.searched = this.filter;
    this.brought = undefined;
    this.List.forget();
    return this.List.more();
  };

  /** The client has closed the filter: it opens again with what is shown. */
  dropUnapplied(): void {
    Object.assign(this, this.searched, { period: { ...this.searched.period } });
  }

  readonly renew = (): Promise<void> => this.List.renew();

  readonly ClearAll = (): void => {
    Object.assign(this, ALL, { reqDateOrNextDate: NEXT_DATE, period: thisMonth() });
  };

  isResting({ sSIPId }: SystematicPlan): boolean {
    return this.resting.has(sSIPId) || Attempt.isUnderWay(changeOf(sSIPId));
  }

  /** Stops a plan, or starts it again. */
  async ChangeStatus(plan: SystematicPlan): Promise<void> {
    if (this.isResting(plan)) return;
    this.resting.add(plan.sSIPId);
    this.scope.refresh();
    await this.sendWanted(plan);
    this.scope.after(REST_MS, () => this.resting.delete(plan.sSIPId));
  }

  private async sendWanted(plan: SystematicPlan): Promise<void> {
    const wanted = plan.sStopText === 'Start' ? 'Running' : 'Stopped';
    const verb = wanted === 'Running' ? 'started' : 'stopped';
    const refused = `Your plan was not ${verb}.`;
    const idOf = () => this.StatusArr.findLast(({ Name }) => Name === wanted)?.Value;
    if (idOf() === undefined) await this.loadChoices();
    const status = idOf();
    if (status === undefined) return void tellLasting(`${refused} Try again.`);
    const attempt = new Attempt(
      changeOf(plan.sSIPId),
      { id: plan.sSIPId, status },
      {
        refused,
        unknown: `No answer came: it is not known yet whether your plan was ${verb}. Look into the book again in a moment.`,
      },
    );
    const { searched } = this;
    let told: PlanPage | undefined;
    const ending = await attempt.send(async () => {
      const result = await this.sendStatus(plan, status, searched);
      // the answer brings the book with it; one without a text says nothing of it
      if (result.outcome === 'reply' && result.reply.ResponseString) told = pageOf(result.reply);
      return endingOf(result);
    });
    if (!ending || ending.end === 'refused') return;
    if (shown !== this && ending.end === 'done') tellLasting(`Your plan ${plan.sSymbol} was ${verb}.`);
    if (ending.end === 'done' && shown?.searched === searched) shown.brought = told;
    await shown?.renew();
  }

  private sendStatus(plan: SystematicPlan, status: string, searched: Filter): Promise<ServiceOutcome> {
    return askPlansOnce('ModifyOrderStatus', [
      ...ofClient('userId', 'groupId'),
      ['planId', plan.sSIPId],
      ['asset', searched.SelectedAsset],
      ['planStatus', status],
      ['planType', plan.sTransactionType],
      ['fromDate', asked(searched.period.from)],
      ['toDate', asked(searched.period.to)],
      ['dateKind', searched.reqDateOrNextDate],
      ['planSymbol', plainField(plan.sSymbol)],
      ['investedBy', plan.sInvestedBy],
      ['invested', plan.nInvestedVal],
      ['shownStatus', searched.SelectedStatus],
      ['shownType', searched.SelectedType],
      templateField(),
    ]);
  }

  /** What a plan has bought or sold so far. */
  async GetDOB(plan: SystematicPlan): Promise<Installment[] | undefined> {
    const tables = await loadTables('GetSystematicDetailedOrderBook', [
      ...ofClient('userId', 'groupId'),
      ['planId', plan.sSIPId],
      ['detailMode', 1],
      templateField(),
    ]);
    return tables?.[1] && readInstallments(tables[1]);
  }
}

function thisMonth(today = inIndia()) {
  const [year, month] = [today.getFullYear(), today.getMonth()];
  return { from: new Date(year, month, 1), to: new Date(year, month + 1, 0) };
}
