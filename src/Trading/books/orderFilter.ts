import type { OrderRow } from '../known/orderRecord';

export const ALL = 'ALL';

type Filtered = Pick<OrderRow, 'ScriptName' | 'Status' | 'Buy_Sell'>;

/** What a client narrows a list of orders to. It stays as he chose it while the list is loaded anew. */
export class OrderChoices {
  /** Any part of the symbol, in capitals. */
  SelSymbol = '';
  SelStatus = ALL;
  Search_BUY_SELL = ALL;

  /** What is there to choose. What is chosen stays among it. */
  DropDownStatus: readonly string[] = [ALL];
  Dropdown_BUY_SELL: readonly string[] = [ALL];

  offer(rows: readonly Filtered[]): void {
    const distinct = (values: string[]) => [...new Set([ALL, ...values])];
    this.DropDownStatus = distinct([...rows.map(({ Status }) => Status), this.SelStatus]);
    this.Dropdown_BUY_SELL = distinct([...rows.map(({ Buy_Sell }) => Buy_Sell), this.Search_BUY_SELL]);
  }

  get hides(): boolean {
    return this.SelSymbol !== '' || this.SelStatus !== ALL || this.Search_BUY_SELL !== ALL;
  }

  readonly takes = ({ ScriptName, Status, Buy_Sell }: Filtered): boolean =>
    ScriptName.Symbol.includes(this.SelSymbol) &&
    (this.SelStatus === ALL || this.SelStatus === Status) &&
    (this.Search_BUY_SELL === ALL || this.Search_BUY_SELL === Buy_Sell);

  showAll(): void {
    this.SelSymbol = '';
    this.SelStatus = this.Search_BUY_SELL = ALL;
  }
}
