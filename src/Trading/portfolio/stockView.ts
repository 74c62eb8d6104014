import { ofClient } from '../../Common/clientFields';
import { Global } from '../../Common/Global';
import { PagedList } from '../../Common/pagedList';
import { callService } from '../../Common/service';
import { tagValues } from '../../Common/text';
import { tellApart } from '../../DPGateway/namesakes';
import type { ScreenScope } from '../../framework/types';
import { GetInteropSettings } from '../exchange/interoperability';
import { afterTrades } from '../known/tradeNews';
import { seenExchanges } from '../watchlist/listScrips';
import { HoldingOrders, type Side } from './holdingOrders';
import { sorted } from './holdings';
import {
  bought,
  deviceKind,
  type HoldingRecord,
  type HoldingsPage,
  missingCosts,
  purchasesOfToday,
  readHolding,
  type StockRecord,
} from './holdingsReply';
import { type fn_Holding, totalsOf } from './holdingValue';

/** Everything that the broker knows of a client's shares, at the prices of its last answer. */
export class fn_StockViewViewModel {
  readonly List: PagedList<fn_Holding, HoldingsPage>;
  /** What the service said when it refused. */
  refusal = '';
  private readonly orders = new HoldingOrders();
  private readonly endNews: () => void;

  constructor(scope: Pick<ScreenScope, 'refresh'>) {
    this.List = new PagedList<fn_Holding, HoldingsPage>(
      {
        name: 'GetStockViewCalyra',
        load: () => this.load(),
        read: (row) => readHolding(row as HoldingRecord),
      },
      () => {
        tellApart(this.List.rows, () => scope.refresh());
        scope.refresh();
      },
    );
    this.endNews = afterTrades(() => void this.GetStockView());
  }

  GetStockView(): Promise<void> {
    return this.List.renew();
  }

  private async load(): Promise<HoldingsPage | undefined> {
    await GetInteropSettings();
    const answer = await loadStockView();
    this.refusal = typeof answer === 'string' ? answer : '';
    return typeof answer === 'string' ? undefined : answer;
  }

  /** The best purchase first. */
  get CombineStocks(): readonly fn_Holding[] {
    return sorted(this.List.rows, { by: 'gain', rises: false });
  }

  /** With a depository or in the broker's pool. */
  get DPPOOLStocks(): readonly fn_Holding[] {
    return this.List.rows.filter(({ DP, Pool }) => DP.Avail !== 0 || Pool.Avail !== 0);
  }

  /** On their way, or bought today. */
  get SARTODAYSStock(): readonly fn_Holding[] {
    return this.List.rows.filter(({ SAR, Today }) => SAR.Avail !== 0 || Today.Avail !== 0);
  }

  /** Both percentages are of the current value. */
  get Totals() {
    const totals = totalsOf(this.List.rows);
    const { TotalMarketValue: value, TotalMTM: gain, TotaltodaysGL: today } = totals;
    return {
      CurrentValue: value,
      InvestedValue: totals.TotalPurchaseValue,
      PandLValue: gain,
      PandLPercentage: value && (gain / value) * 100,
      TodaysGain: today,
      TodaysGainPercentage: value && (today / value) * 100,
    };
  }

  OpenOrderEntry(holding: fn_Holding, side: Side, quantity: number): Promise<void> {
    return this.orders.open(holding, side, quantity);
  }

  DestroyView(): void {
    this.orders.drop();
    this.endNews();
    this.List.forget();
  }
}

async function loadStockView(): Promise<HoldingsPage | string | undefined> {
  const user = Global.User;
  const request = tagValues([
    ...ofClient('userId', 'userCode', 'groupId', 'groupCode'),
    ['text', ''],
    ['manager', user.ManagerVersion],
    ['ISIN', ''],
    ['EA', seenExchanges()],
    ['isTablet', deviceKind()],
    ['template', user.SITemplateId],
  ]);
  const [result, purchases] = await Promise.all([
    callService(Global.URL_TRADINGWCF, 'GetStockViewCalyra', `${request}/${user.QCToken}`),
    purchasesOfToday(),
  ]);
  if (result.outcome !== 'reply') return undefined;
  const { ResponseStatus, ResponseString } = result.reply;
  if (!ResponseStatus) return ResponseString;
  const stocks = ResponseString.split('$').filter(Boolean).map(readTags);
  const records = stocks.map((stock) => ({ stock, ...bought(purchases, stock, stocks) }));
  return { records, isLast: true, missing: missingCosts(purchases) };
}

/** The first field of a tag counts. */
function readTags(record: string): StockRecord {
  const fields = record.split('|').map((field) => field.split('='));
  return Object.fromEntries(fields.reverse().map(([tag, value]) => [tag, value]));
}
