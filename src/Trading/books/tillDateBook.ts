import { atSessionEnd } from '../../Common/atSessionEnd';
import { Global } from '../../Common/Global';
import { PagedList } from '../../Common/pagedList';
import type { ScreenScope } from '../../framework/types';
import { loadTillDateOrders } from '../known/bookRequest';
import { isAtMarket, tradedQuantity } from '../known/orderWords';
import { readTillDateRow, type TillDateRow, tillDateKey } from '../known/tillDateRecord';
import { afterNews } from '../known/tradeNews';
import { ALL, OrderChoices } from './orderFilter';
import { fn_TradeBookViewModel } from './tradeBook';

interface Choice {
  Key: string;
  Value: number;
}

const atMarket = new Set<string>();
atSessionEnd((isRenewed) => isRenewed || atMarket.clear());

/** As the book had it last: the days of such an order name a price all the same. */
export const standsAtMarket = (gtdOrdId: string): boolean => atMarket.has(gtdOrdId);

/** The client's orders that live for days, as he narrows them. */
export class fn_GTDOrderBookViewModel {
  readonly List: PagedList<TillDateRow>;
  FrontData: readonly TillDateRow[] = [];
  /** The order whose details are open, by its number. */
  openOrder: string | undefined;

  private readonly Trades: fn_TradeBookViewModel;
  private asked: readonly TillDateRow[] = [];
  private readonly endNews: () => void;

  constructor(
    readonly ScreenScope: ScreenScope,
    readonly Filter = new OrderChoices(),
  ) {
    this.List = new PagedList(
      {
        name: 'GetGTDBookCalyrApp',
        load: loadTillDateOrders,
        read: readTillDateRow,
        key: tillDateKey,
      },
      () => this.take(),
    );
    this.Trades = new fn_TradeBookViewModel(ScreenScope);
    this.endNews = afterNews(() => this.GetGTDOrderBook());
  }

  get OrdList(): readonly TillDateRow[] {
    return this.List.rows;
  }

  GetGTDOrderBook(): Promise<void> {
    return this.List.renew();
  }

  /** Where the whole order has traded today. */
  readonly paidFor = ({ Exc_Ord_No, Qty }: TillDateRow): string | undefined =>
    this.Trades.paidToday(Exc_Ord_No, Qty);

  private take(): void {
    for (const row of this.OrdList) atMarket[isAtMarket(row) ? 'add' : 'delete'](row.GTD_Ord_Id);
    if (this.OrdList !== this.asked && this.OrdList.some((row) => tradedQuantity(row) > 0)) {
      this.asked = this.OrdList;
      void this.Trades.GetTradeBook();
    }
    this.Filter.offer(this.OrdList);
    const shown = new Set(this.FrontData.map(tillDateKey));
    this.FrontData = this.OrdList.filter((row) => this.Filter.takes(row) || shown.has(tillDateKey(row)));
    this.ScreenScope.refresh();
  }

  readonly OnSearchtypeChange = (): void => {
    this.FrontData = this.OrdList.filter(this.Filter.takes);
  };

  readonly showAll = (): void => {
    this.Filter.showAll();
    this.OnSearchtypeChange();
  };

  /** Where orders can live for days. No screen uses it yet. */
  BindSegList(): readonly Choice[] {
    const { C_V_NSE_CASH, C_V_BSE_CASH } = Global.Constants;
    return [
      { Key: ALL, Value: 0 },
      { Key: 'NSE CASH', Value: C_V_NSE_CASH },
      { Key: 'BSE CASH', Value: C_V_BSE_CASH },
    ];
  }

  /** No screen uses it yet. */
  BindValidityList(): readonly Choice[] {
    const { C_S_VALUE_EQUITY_GTD, C_V_ORDER_EQUITY_GTD } = Global.Constants;
    return [{ Key: C_S_VALUE_EQUITY_GTD, Value: C_V_ORDER_EQUITY_GTD }];
  }

  DestroyView(): void {
    this.endNews();
    this.Trades.DestroyView();
    this.List.forget();
  }
}
