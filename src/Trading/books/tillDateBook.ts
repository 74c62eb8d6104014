import { Global } from '../../Common/Global';
import { PagedList } from '../../Common/pagedList';
import { callService } from '../../Common/service';
import { tagValues } from '../../Common/text';
import type { fn_OnlineResponse } from '../../communicator/records';
import type { ScreenScope } from '../../framework/types';
import { afterGap } from '../helpers/tradeNews';
import { ALL, OrderChoices } from './orderFilter';
import { readTillDateRow, type TillDateRow } from './tillDateRow';

const MOBILE = 6;

/** Answers to requests, orders, trades and triggered stop losses, and what is told of till-date orders alone. */
const NEWS = ['121', '122', '124', '150', '522', '523'];

/** So long the book may lag behind the news of an order. */
const BOOK_LAG_MS = 900;

/** How many rows a page of a book has on this kind of device. */
export const bookPageSize = (): string =>
  Global.dConfigMaster[
    Global.DeviceType === 'TABLET'
      ? 'ORDTRDBOOK_TABLET_DOWNLOAD_PAGESIZE'
      : 'ORDTRDBOOK_MOBILE_DOWNLOAD_PAGESIZE'
  ] ?? '';

/** One numbered page of a book; its reply tells the number of the last one. */
export async function loadBookPage(method: string, number: number, request: string) {
  const user = Global.User;
  const result = await callService(Global.URL_TRADINGWCF, method, request);
  // what comes late is none of the next client's
  if (result.outcome !== 'reply' || user !== Global.User) return undefined;
  const { ResponseString: text, TotalRecords } = result.reply;
  return { records: text === '' ? [] : text.split('$'), isLast: !(number < Number(TotalRecords)) };
}

function loadTillDateOrders(number: number) {
  const user = Global.User;
  const request = tagValues([
    [1, 0],
    [397, user.UserCode],
    [7, 0],
    [28, ''],
    [31, ''],
    [18, ''],
    [465, MOBILE],
    [5016, user.ManagerVersion],
    [72, 0],
    [16, Global.Constants.C_V_ORDER_EQUITY_GTD],
    [681, number],
    [682, bookPageSize()],
    [5015, user.SITemplateId],
  ]);
  return loadBookPage('GetGTDBookCalyrApp', number, `${request}/${user.QCToken}`);
}

interface Choice {
  Key: string;
  Value: number;
}

/** The client's orders that live for days, as he narrows them. */
export class fn_GTDOrderBookViewModel {
  readonly List: PagedList<TillDateRow>;
  readonly Filter = new OrderChoices();
  FrontData: readonly TillDateRow[] = [];
  /** The order whose details are open, by its number. */
  openOrder: string | undefined;

  private readonly token: string | undefined;
  private readonly endGaps: () => void;

  constructor(readonly ScreenScope: ScreenScope) {
    this.List = new PagedList(
      {
        name: 'GetGTDBookCalyrApp',
        load: loadTillDateOrders,
        read: readTillDateRow,
        key: (row) => row.GTD_Ord_Id,
      },
      () => this.take(),
    );
    this.token = Global.pubsub.subscribe('OLRES', (_topic, { MsgCode }: fn_OnlineResponse) => {
      if (NEWS.includes(MsgCode)) this.renewSoon();
    });
    this.endGaps = afterGap(() => this.renewSoon());
  }

  get OrdList(): readonly TillDateRow[] {
    return this.List.rows;
  }

  GetGTDOrderBook(): Promise<void> {
    this.List.expire();
    return this.List.more();
  }

  /** When the book knows what has become of an order. */
  renewSoon(): void {
    this.ScreenScope.after(BOOK_LAG_MS, () => void this.GetGTDOrderBook());
  }

  private take(): void {
    this.Filter.offer(this.OrdList);
    const shown = new Set(this.FrontData.map(({ GTD_Ord_Id }) => GTD_Ord_Id));
    this.FrontData = this.OrdList.filter((row) => this.Filter.takes(row) || shown.has(row.GTD_Ord_Id));
    this.ScreenScope.refresh();
  }

  readonly OnSearchtypeChange = (): void => {
    this.FrontData = this.OrdList.filter(this.Filter.takes);
  };

  readonly showAll = (): void => {
    this.Filter.showAll();
    this.OnSearchtypeChange();
  };

  /** Where orders can live for days. */
  BindSegList(): readonly Choice[] {
    const { C_V_NSE_CASH, C_V_BSE_CASH } = Global.Constants;
    return [
      { Key: ALL, Value: 0 },
      { Key: 'NSE CASH', Value: C_V_NSE_CASH },
      { Key: 'BSE CASH', Value: C_V_BSE_CASH },
    ];
  }

  BindValidityList(): readonly Choice[] {
    const { C_S_VALUE_EQUITY_GTD, C_V_ORDER_EQUITY_GTD } = Global.Constants;
    return [{ Key: C_S_VALUE_EQUITY_GTD, Value: C_V_ORDER_EQUITY_GTD }];
  }

  DestroyView(): void {
    Global.pubsub.unsubscribe(this.token);
    this.endGaps();
    this.List.forget();
  }
}
