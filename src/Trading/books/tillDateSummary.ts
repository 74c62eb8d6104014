import { Global } from '../../Common/Global';
import { numberOr } from '../../Common/numbers';
import { PagedList } from '../../Common/pagedList';
import { recordOf } from '../../Common/text';
import type { ScreenScope } from '../../framework/types';
import { bookPageSize, loadBookPage } from '../known/bookRequest';
import { standsAtMarket } from './tillDateBook';
import { fn_TradeBookViewModel } from './tradeBook';

const FIELDS = [
  'ID',
  'Date',
  'OrderEntryTime',
  'GTDOrderId',
  'ExchOrdNo',
  'ClientOrdNo',
  'Exch',
  'Symbol',
  'Series',
  'Buy_Sell',
  'TotalQty',
  'Price',
  'GTDOrdStatus',
  'Status',
  'QtyOpen',
  'QtyExe',
  'PrevTradedQty',
] as const;

/** One day of an order that lives for several. */
export type TillDateDay = Readonly<Record<(typeof FIELDS)[number], string>>;

function readTillDateDay(record: string): TillDateDay {
  const values = record.split('|&|');
  const day = Object.fromEntries(FIELDS.map((name, position) => [name, values[position] ?? '']));
  return { ...day, Buy_Sell: day['Buy_Sell'] === 'B' ? 'BUY' : 'SELL' } as TillDateDay;
}

/** A till-date order, day by day. */
export class fn_GTDOrderSummaryViewModel {
  readonly List: PagedList<TillDateDay>;
  /** The day whose details are open. */
  openDay: string | undefined;
  readonly isAtMarket: boolean;

  private readonly Trades: fn_TradeBookViewModel;

  constructor(ScreenScope: ScreenScope, gtdOrdId: string) {
    this.isAtMarket = standsAtMarket(gtdOrdId);
    this.Trades = new fn_TradeBookViewModel(ScreenScope);
    this.List = new PagedList(
      {
        name: 'GetGTDOrderSummary',
        load: (number) => {
          const { UserId, SITemplateId, QCToken } = Global.User;
          const asked = recordOf([UserId, gtdOrdId, number, bookPageSize(), SITemplateId], '|');
          return loadBookPage('GetGTDOrderSummary', number, `${asked}|${QCToken}|`);
        },
        read: readTillDateDay,
        key: dayKey,
      },
      () => ScreenScope.refresh(),
    );
  }

  async GetGTDOrdSummay(): Promise<void> {
    await this.List.renew();
    if (this.List.rows.some(({ QtyExe }) => numberOr(QtyExe, 0) > 0)) await this.Trades.GetTradeBook();
  }

  /** Nothing for an earlier day. */
  readonly paidOn = ({ ExchOrdNo, QtyExe }: TillDateDay): string | undefined =>
    this.Trades.paidToday(ExchOrdNo, QtyExe);

  DestroyView(): void {
    this.Trades.DestroyView();
    this.List.forget();
  }
}

export const dayKey = (day: TillDateDay): string => `${day.ID} ${day.Date} ${day.ExchOrdNo}`;
