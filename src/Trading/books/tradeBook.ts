import { readNumber } from '../../Common/numbers';
import { PagedList } from '../../Common/pagedList';
import type { ScreenScope } from '../../framework/types';
import { loadTrades } from '../known/bookRequest';
import type { OrderRow } from '../known/orderRecord';
import { hasTradedAtMarket } from '../known/orderWords';
import { afterTrades } from '../known/tradeNews';
import { readTrade, type TradeGroup, type TradeRow, tradesByOrder } from '../known/tradeRecord';
import { SteppedRows } from './steppedRows';

/** The client's trades of the day, one row for each order. */
export class fn_TradeBookViewModel extends SteppedRows<TradeGroup> {
  readonly List: PagedList<TradeRow>;
  /** The order whose trades are open, by its number at the exchange. */
  openOrder: string | undefined;

  private TrdList: readonly TradeRow[] = [];
  private readonly endNews: () => void;

  constructor(ScreenScope: ScreenScope) {
    super(ScreenScope);
    this.List = new PagedList({ name: 'GetTradeBookCalyrApp', load: loadTrades, read: readTrade }, () =>
      this.take(),
    );
    this.endNews = afterTrades(() => this.GetTradeBook());
  }

  /** Trades come in bursts: what comes while the book is asked for is asked for after it. */
  GetTradeBook(): Promise<void> {
    return this.List.renew();
  }

  /** The price of an order at market is known by its trades alone. */
  paidFor(row: OrderRow): string | undefined {
    return hasTradedAtMarket(row) ? this.tradesOf(row)?.Price : undefined;
  }

  /** One with a limit may have got a better price: it is told once all of the order has traded. */
  tradedAt = (row: OrderRow): string | undefined => {
    const trades = this.tradesOf(row);
    return trades?.PercOfTrade === 100 ? trades.Price : this.paidFor(row);
  };

  /** Of an order that lives for days: the trades of earlier ones stand in no book. */
  paidToday(exchangeNumber: string, traded: string): string | undefined {
    const trades = this.tradesOf({ Exc_Ord_No: exchangeNumber });
    return trades && readNumber(trades.Qty) === readNumber(traded) ? trades.Price : undefined;
  }

  private tradesOf({ Exc_Ord_No: number }: Pick<OrderRow, 'Exc_Ord_No'>): TradeGroup | undefined {
    return this.FrontData.find(({ Exc_Ord_No }) => Exc_Ord_No === number);
  }

  private take(): void {
    if (this.List.rows !== this.TrdList) {
      this.TrdList = this.List.rows;
      this.FrontData = tradesByOrder(this.TrdList);
    }
    this.ScreenScope.refresh();
  }

  DestroyView(): void {
    this.endNews();
    this.List.forget();
  }
}
