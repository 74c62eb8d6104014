import { Global } from '../../Common/Global';
import { numberOr, sameId } from '../../Common/numbers';
import type { ListState } from '../../Common/pagedList';
import type { ScreenScope } from '../../framework/types';
import { hasContent } from '../../Services/content/vendors';
import { partCode } from '../../Services/partCode';
import { forClients } from '../charts/sparkChart';
import { openWithScrip, type ScripAction } from '../order/openWithScrip';
import { GetSpotFutureSegmentId } from '../scrips/segments';
import { askForIndexMembers } from '../watchlist/listScrips';
import { fetchIndexLists, indexLists } from '../watchlist/lists';
import { fn_MWData, PriceRows } from '../watchlist/priceRows';
import { readIndexMembers } from '../watchlist/scripTexts';
import { isUnpriced, type SortColumn, type SortOrder, sorted } from '../watchlist/sorting';
import { followQuotes } from './guestPrices';
import { fn_IndexDetails, type IndexSelection, indexScrip } from './indexRow';
import { RowsInView } from './rowsInView';

export type Movement = 'advances' | 'declines' | 'unchanged';

const keyOf = ({ SegmentId, IndexName }: IndexSelection) => `${SegmentId}-${IndexName}`;

/** One index with its members, live. */
export class tr_IndexViewDetailsModel {
  state: ListState = 'loading';
  /** The name of the index that the client has chosen. */
  SelExchange = '';
  /** What he may change to, and what is shown. */
  ArrIndex: { Name: string; Value: string }[] = [];

  private shown: IndexSelection | undefined;
  private readonly header: PriceRows<fn_IndexDetails>;
  private readonly members: PriceRows;
  private readonly inView = new RowsInView();

  constructor(readonly Scope: ScreenScope) {
    this.header = new PriceRows<fn_IndexDetails>(Scope, 1, followQuotes, () => []);
    this.members = new PriceRows(Scope, Number.POSITIVE_INFINITY, followQuotes, forClients);
  }

  get index(): fn_IndexDetails | undefined {
    return this.header.all[0];
  }

  get IndicesList(): readonly fn_MWData[] {
    return this.members.all;
  }

  /** Runs whenever the screen is entered. Without a selection the first index is shown. */
  async Activate(selection: IndexSelection | undefined): Promise<void> {
    this.header.start();
    this.members.start();
    this.inView.start();
    if (selection) this.open(selection);
    await this.GetIndexDetails();
  }

  private async GetIndexDetails(): Promise<void> {
    await fetchIndexLists();
    const [first] = indexLists();
    if (!this.shown && first) {
      this.SelExchange = first.ProfileName;
      this.OnIndexChange();
    }
    if (!this.shown) this.state = Global.AllIndexData.length > 0 ? 'shown' : 'failed';
    this.nameIndices();
    this.Scope.refresh();
  }

  /** The client may have come from an index that is not among those that he can choose. */
  private nameIndices(): void {
    const names = indexLists().map(({ ProfileName }) => ProfileName);
    if (this.shown && !names.includes(this.SelExchange)) names.unshift(this.SelExchange);
    this.ArrIndex = names.map((name) => ({ Name: name, Value: name }));
  }

  Deactivate(): void {
    this.header.stop();
    this.members.stop();
    this.inView.stop();
  }

  /** The client has chosen another index by its name. */
  OnIndexChange(): void {
    const list = indexLists().find(({ ProfileName }) => ProfileName === this.SelExchange);
    const [SegmentId = '', Token = '', CMOTGroup, CMOTIndexCode] = list?.IndexDetails?.split('$') ?? [];
    if (list) this.open({ IndexName: list.ProfileName, Token, SegmentId, CMOTGroup, CMOTIndexCode });
  }

  /** What opens this index again. */
  get Selection(): IndexSelection | undefined {
    return this.shown;
  }

  private open(selection: IndexSelection): void {
    const { shown } = this;
    const isShown = sameId(shown?.Token, selection.Token) && sameId(shown?.SegmentId, selection.SegmentId);
    const known = Global.IndexConstituents.getItem(keyOf(selection));
    // a login or logout forgets all members: other rows may be shown then
    if (isShown && known && this.state === 'shown') return;
    this.shown = selection;
    this.SelExchange = selection.IndexName;
    this.nameIndices();
    this.header.show([new fn_IndexDetails(indexScrip(selection))]);
    this.showMembers(known ?? [], known ? 'shown' : 'loading');
    if (!known) void this.GetIndexConstituents();
  }

  /** Asks again for what could not be had. */
  async Retry(): Promise<void> {
    this.state = 'loading';
    await (this.shown ? this.GetIndexConstituents() : this.GetIndexDetails());
  }

  /** The members belong to the index that they were asked for, whatever is shown when they come. */
  private async GetIndexConstituents(): Promise<void> {
    const { shown } = this;
    if (!shown) return;
    const members = await fetchMembers(shown);
    if (shown === this.shown) this.showMembers(members ?? [], members ? 'shown' : 'failed');
  }

  private showMembers(rows: readonly fn_MWData[], state: ListState): void {
    this.state = state;
    this.inView.move(this.IndicesList, rows);
    this.members.replace(rows);
    this.members.toggle();
  }

  SortRows(column: SortColumn, order: SortOrder): void {
    this.reorder(sorted(this.IndicesList, column, order));
  }

  /** How many members rose, fell and stayed; nothing before prices tell. */
  get counts(): Record<Movement, number> | undefined {
    const priced = this.IndicesList.filter((row) => !isUnpriced(row));
    if (priced.length === 0) return undefined;
    const counts = { advances: 0, declines: 0, unchanged: 0 };
    for (const row of priced) counts[movementOf(row)]++;
    return counts;
  }

  /** Brings the members that rose, fell or stayed to the top; those that moved most come first. */
  showFirst(movement: Movement): void {
    const direction = movement === 'declines' ? 1 : -1;
    const isLast = (row: fn_MWData) => Number(movement === 'unchanged' && movementOf(row) !== 'unchanged');
    this.reorder(
      [...this.IndicesList].sort((a, b) => isLast(a) - isLast(b) || direction * (changeOf(a) - changeOf(b))),
    );
  }

  /** As the client has left them; other members stand in their usual order. */
  restoreOrder(rows: readonly fn_MWData[]): void {
    const shown = new Set(this.IndicesList);
    if (rows.length === shown.size && rows.every((row) => shown.has(row))) this.reorder(rows);
  }

  private reorder(rows: readonly fn_MWData[]): void {
    this.inView.move(this.IndicesList, rows);
    this.members.show(rows);
  }

  ViewPortItemChange(row: fn_MWData, isInView: boolean): void {
    this.inView.change(row, isInView);
  }

  hideShowButton(row: fn_MWData): void {
    this.members.toggle(row);
  }

  async act(action: ScripAction, row: fn_MWData): Promise<void> {
    if (action === 'chart' && Global.User.QCToken === '') Global.Popup.showConfirmAction();
    else if ((await openWithScrip(action, row)) && action !== 'quote') row.Visible = false;
  }
}

/** Nothing when they could not be had. An index of a spot segment has members in its derivatives segment. */
async function fetchMembers(selection: IndexSelection): Promise<readonly fn_MWData[] | undefined> {
  const segment = GetSpotFutureSegmentId(String(selection.SegmentId));
  const user = Global.User;
  const reply = await askForIndexMembers(selection.IndexName, segment);
  const told = reply?.ResponseStatus
    ? readIndexMembers(reply.ResponseString ?? '', segment).map((scrip) => new fn_MWData(scrip))
    : undefined;
  const members = told?.length ? told : ((await fetchVendorMembers(selection)) ?? told);
  if (!members) return undefined;
  // nobody's members are kept for who has logged in meanwhile
  if (members.length > 0 && Global.User === user) Global.IndexConstituents.setItem(keyOf(selection), members);
  return members;
}

/** For guests a content vendor knows members that the broker does not tell. */
async function fetchVendorMembers(selection: IndexSelection) {
  if (Global.User.QCToken !== '' || !hasContent('indices')) return undefined;
  const { askForMembers } = await partCode(() => import('../../Services/content/indices'));
  return askForMembers(selection);
}

const changeOf = (row: fn_MWData) => numberOr(row.NetChangeInRs, 0);

const MOVEMENTS: Record<string, Movement | undefined> = {
  netpricegreen: 'advances',
  netpricered: 'declines',
};
const movementOf = (row: fn_MWData): Movement => MOVEMENTS[row.PercChngDataTrend] ?? 'unchanged';
