import { Global } from '../../Common/Global';
import { PagedList } from '../../Common/pagedList';
import type { ScreenScope } from '../../framework/types';
import { loadTillDateOrders } from '../known/bookRequest';
import { readTillDateRow, type TillDateRow, tillDateKey } from '../known/tillDateRecord';
import { afterNews } from '../known/tradeNews';
import { ALL, OrderChoices } from './orderFilter';

interface Choice {
  Key: string;
  Value: number;
}

/** The client's orders that live for days, as he narrows them. */
export class fn_GTDOrderBookViewModel {
  readonly List: PagedList<TillDateRow>;
  FrontData: readonly TillDateRow[] = [];
  /** The order whose details are open, by its number. */
  openOrder: string | undefined;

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
    this.endNews = afterNews(() => this.GetGTDOrderBook());
  }

  get OrdList(): readonly TillDateRow[] {
    return this.List.rows;
  }

  GetGTDOrderBook(): Promise<void> {
    return this.List.renew();
  }

  private take(): void {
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
    this.List.forget();
  }
}
