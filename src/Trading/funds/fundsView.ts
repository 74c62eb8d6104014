import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { PagedList } from '../../Common/pagedList';
import type { ScreenScope } from '../../framework/types';
import { ALLOCATION, askBalanceTable } from '../../PaymentGateway/balances';
import type { ReportRow } from '../../PaymentGateway/reportRows';
import { afterNews } from '../known/tradeNews';
import { askFundsSummary, type Limit } from './fundsSummary';

/** Products that not every client has, by the words of the broker's table. */
const OPTIONAL: [name: RegExp, code: string][] = [
  [/\bIPOs?\b/i, Constants.C_S_PRODUCTCODE_IPO],
  [/\b(MF|mutual\s*funds?)\b/i, Constants.C_S_PRODUCTCODE_MF],
];

/** One that this client doesn't have, and is empty. A row without figures may name the columns, or the rows below it. */
const isNotHis = ([product = '', ...cells]: ReportRow): boolean =>
  OPTIONAL.some(([name, code]) => name.test(product) && !(code in Global.User.AllowedProductsList)) &&
  /^[^1-9]*0[^1-9]*$/.test(cells.join());

/** What a client can trade with, and what it is made of. Made at each visit. */
export class fn_FundsViewModel {
  readonly Limits: PagedList<Limit>;
  readonly Balances: PagedList<ReportRow>;
  private readonly endNews: () => void;

  constructor(scope: ScreenScope) {
    const changed = () => scope.refresh();
    const whole = <Row>(records: Row[] | undefined) => records && { records, isLast: true };
    this.Limits = new PagedList<Limit>(
      {
        name: 'GetUserFundsSummary',
        load: async () => whole(await askFundsSummary()),
        read: (record) => record as Limit,
      },
      changed,
    );
    this.Balances = new PagedList<ReportRow>(
      {
        name: 'GetProductBalanceTable',
        load: async () => whole((await askBalanceTable(ALLOCATION))?.rows.filter((row) => !isNotHis(row))),
        read: (record) => record as ReportRow,
      },
      changed,
    );
    // an order that only waits keeps money back as well
    this.endNews = afterNews(() => void this.refresh());
  }

  async refresh(): Promise<void> {
    await Promise.all([this.Limits.renew(), this.Balances.renew()]);
  }

  DestroyView(): void {
    this.endNews();
    this.Limits.forget();
    this.Balances.forget();
  }
}
