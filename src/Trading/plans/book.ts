import { Attempt, type Ending, endingOf } from '../../Common/attempt';
import { formatDate } from '../../Common/dates';
import { guarded } from '../../Common/failures';
import { sameId } from '../../Common/numbers';
import { PagedList } from '../../Common/pagedList';
import { plainField } from '../../Common/text';
import type { ScreenScope } from '../../framework/types';
import type { PlanTerms } from './form';
import { askPlans, clientFields, loadTables, type PlanRow, readTables, templateField } from './service';
import type { SipChoice } from './settings';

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

type Filter = Pick<
  fn_SysOrderBookViewModel,
  'SelectedAsset' | 'SelectedStatus' | 'SelectedType' | 'reqDateOrNextDate'
> & { period: { from: Date; to: Date } };

const asked = (day: Date) => formatDate(day, 'dd-mm-yyyy');

const loadBook = ({ SelectedAsset, SelectedStatus, SelectedType, period, reqDateOrNextDate }: Filter) =>
  loadTables('GetSystematicOrderBook', [
    ...clientFields(),
    [21014, SelectedAsset],
    [21012, SelectedStatus],
    [21001, SelectedType],
    [21015, asked(period.from)],
    [21016, asked(period.to)],
    [21017, reqDateOrNextDate],
    templateField(),
  ]);

/** After a save without an answer; nothing when the book gives none either. */
export async function planIsThere(terms: Readonly<PlanTerms>): Promise<boolean | undefined> {
  const today = new Date();
  const book = await loadBook({
    ...ALL,
    period: { from: today, to: today },
    reqDateOrNextDate: REQUEST_DATE,
  });
  return book?.[0]
    ?.map(readPlan)
    .some(
      (plan) =>
        plan.sSymbol === terms.scrip.Symbol &&
        sameId(plan.nInvestedVal, terms.quantity) &&
        sameId(plan.nNoOfInstallments, terms.installments) &&
        (terms.id === '' || plan.sSIPId === terms.id),
    );
}

export const REQUEST_DATE = 1;
const NEXT_DATE = 2;
const ALL = { SelectedAsset: '1', SelectedStatus: '0', SelectedType: '3' };

/** A started plan must not be stopped by an impatient second tap. */
const REST_MS = 1000;

/** The client's plans, as he narrows them. */
export class fn_SysOrderBookViewModel {
  readonly List: PagedList<SystematicPlan>;
  AssetArr: SipChoice[] = [];
  StatusArr: SipChoice[] = [];
  TransactionTypeArr: SipChoice[] = [];
  SelectedAsset = ALL.SelectedAsset;
  SelectedStatus = ALL.SelectedStatus;
  SelectedType = ALL.SelectedType;
  reqDateOrNextDate: number = NEXT_DATE;
  period = thisMonth();
  /** The plan whose details are open, and the one whose status is changing. */
  openPlan: string | undefined;
  resting: string | undefined;

  /** A changed status brings the book with it. */
  private brought: PlanRow[] | undefined;

  constructor(private readonly scope: ScreenScope) {
    this.List = new PagedList(
      {
        name: 'GetSystematicOrderBook',
        load: async () => {
          const rows = this.brought ?? (await loadBook(this))?.[0];
          this.brought = undefined;
          return rows && { records: rows, isLast: true };
        },
        read: readPlan,
      },
      () => scope.refresh(),
    );
  }

  async FillDetails(): Promise<void> {
    const tables = await loadTables('GetSystematicOrderBookFilter', [templateField()]);
    guarded('fn_GetSystematicOrderBookFilter', 'tr_SysOrderBook', undefined, () => {
      const [assets = [], statuses = [], types = []] = tables ?? [];
      const choices = (rows: readonly PlanRow[]) =>
        rows.filter(([id]) => id !== '').map(([Value = '', Name = '']) => ({ Name, Value }));
      this.AssetArr = choices(assets);
      this.StatusArr = choices(statuses);
      this.TransactionTypeArr = choices(types);
      this.SelectedAsset = this.AssetArr[0]?.Value ?? this.SelectedAsset;
      this.SelectedStatus = this.StatusArr[0]?.Value ?? this.SelectedStatus;
      this.SelectedType = this.TransactionTypeArr[0]?.Value ?? this.SelectedType;
    });
    await this.DisplayOrderBook();
  }

  readonly DisplayOrderBook = (): Promise<void> => {
    this.List.forget();
    return this.List.more();
  };

  readonly renew = (): Promise<void> => {
    this.List.expire();
    return this.List.more();
  };

  readonly ClearAll = (): void => {
    Object.assign(this, ALL, { reqDateOrNextDate: NEXT_DATE, period: thisMonth() });
  };

  /** Stops a plan, or starts it again. */
  async ChangeStatus(plan: SystematicPlan): Promise<void> {
    if (this.resting !== undefined) return;
    const wanted = plan.sStopText === 'Start' ? 'Running' : 'Stopped';
    const status = this.StatusArr.findLast(({ Name }) => Name === wanted)?.Value;
    if (status === undefined) return;
    const verb = wanted === 'Running' ? 'started' : 'stopped';
    const attempt = new Attempt(
      `plan ${plan.sSIPId}`,
      { id: plan.sSIPId, status },
      {
        refused: `Your plan was not ${verb}.`,
        unknown: `No answer came. The book shows whether your plan was ${verb}.`,
      },
    );
    this.resting = plan.sSIPId;
    this.scope.refresh();
    const ending = await attempt.send(() => this.sendStatus(plan, status));
    if (ending?.end === 'unknown') await this.renew();
    this.scope.after(REST_MS, () => {
      this.resting = undefined;
    });
  }

  private async sendStatus(plan: SystematicPlan, status: string): Promise<Ending> {
    const result = await askPlans('ModifyOrderStatus', [
      ...clientFields(),
      [21018, plan.sSIPId],
      [21014, this.SelectedAsset],
      [21012, status],
      [21001, plan.sTransactionType],
      [21015, asked(this.period.from)],
      [21016, asked(this.period.to)],
      [21017, this.reqDateOrNextDate],
      [21002, plainField(plan.sSymbol)],
      [21004, plan.sInvestedBy],
      [21005, plan.nInvestedVal],
      [21024, this.SelectedStatus],
      [21025, this.SelectedType],
      templateField(),
    ]);
    const ending = endingOf(result);
    if (result.outcome === 'reply' && ending.end === 'done') {
      this.brought = readTables(result.reply.ResponseString)[0] ?? [];
      await this.renew();
    }
    return ending;
  }

  /** What a plan has bought or sold so far. */
  async GetDOB(plan: SystematicPlan): Promise<Installment[] | undefined> {
    const tables = await loadTables('GetSystematicDetailedOrderBook', [
      ...clientFields(),
      [21018, plan.sSIPId],
      [21019, 1],
      templateField(),
    ]);
    return tables?.[1] && readInstallments(tables[1]);
  }
}

function thisMonth(today = new Date()) {
  const [year, month] = [today.getFullYear(), today.getMonth()];
  return { from: new Date(year, month, 1), to: new Date(year, month + 1, 0) };
}
