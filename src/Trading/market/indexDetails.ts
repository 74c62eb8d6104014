import { Global } from '../../Common/Global';
import { numberOr, sameId } from '../../Common/numbers';
import type { ScreenScope } from '../../framework/types';
import { openWithScrip, type ScripAction } from '../helpers/openWithScrip';
import { GetSpotFutureSegmentId } from '../helpers/segments';
import { askForIndexMembers, fetchIndexLists, indexLists } from '../watchlist/lists';
import { FollowedScrips, fn_MWData, onChannel, PriceRows } from '../watchlist/priceRows';
import { readIndexMembers } from '../watchlist/scripTexts';
import { type SortColumn, type SortOrder, sorted } from '../watchlist/sorting';
import { followQuotes } from './guestPrices';
import { fn_IndexDetails, type IndexSelection, indexScrip } from './indexRow';
import type { ListState } from './segments';

export type Movement = 'advances' | 'declines' | 'unchanged';

const keyOf = ({ SegmentId, IndexName }: IndexSelection) => `${SegmentId}-${IndexName}`;

/** One index with its members, live. */
export class tr_IndexViewDetailsModel {
  state: ListState = 'loading';
  /** The name of the index that the client has chosen. */
  SelExchange = '';

  private shown: IndexSelection | undefined;
  private readonly header: PriceRows<fn_IndexDetails>;
  private readonly members: PriceRows;
  private readonly inView = new Set<fn_MWData>();
  private readonly followedInView = new FollowedScrips(onChannel('LTLREQ'));

  constructor(readonly Scope: ScreenScope) {
    this.header = new PriceRows(Scope, 1, followQuotes);
    this.members = new PriceRows(Scope, Number.POSITIVE_INFINITY, followQuotes);
  }

  get index(): fn_IndexDetails | undefined {
    return this.header.all[0];
  }

  get IndicesList(): readonly fn_MWData[] {
    return this.members.all;
  }

  /** What the client may change to. */
  get ArrIndex(): { Name: string; Value: string }[] {
    return indexLists().map(({ ProfileName }) => ({ Name: ProfileName, Value: ProfileName }));
  }

  /** Runs whenever the screen is entered. Without a selection the first index is shown. */
  async Activate(selection: IndexSelection | undefined): Promise<void> {
    this.header.start();
    this.members.start();
    if (selection) this.open(selection);
    await fetchIndexLists();
    const [first] = this.ArrIndex;
    if (!this.shown && first) {
      this.SelExchange = first.Name;
      this.OnIndexChange();
    }
    this.Scope.refresh();
  }

  Deactivate(): void {
    this.header.stop();
    this.members.stop();
    this.inView.clear();
    this.followedInView.follow([]);
  }

  /** The client has chosen another index by its name. */
  OnIndexChange(): void {
    const list = indexLists().find(({ ProfileName }) => ProfileName === this.SelExchange);
    const [SegmentId = '', Token = ''] = list?.IndexDetails?.split('$') ?? [];
    if (list) this.open({ IndexName: list.ProfileName, Token, SegmentId });
  }

  /** What opens this index again. */
  get Selection(): IndexSelection | undefined {
    return this.shown;
  }

  private open(selection: IndexSelection): void {
    const { shown } = this;
    const isShown = sameId(shown?.Token, selection.Token) && sameId(shown?.SegmentId, selection.SegmentId);
    if (isShown && this.state === 'shown') return;
    this.shown = selection;
    this.SelExchange = selection.IndexName;
    this.header.show([new fn_IndexDetails(indexScrip(selection))]);
    this.showMembers([], 'loading');
    void this.GetIndexConstituents(selection);
  }

  /** The members belong to the index that they were asked for, whatever is shown when they come. */
  async GetIndexConstituents(selection = this.shown): Promise<void> {
    if (!selection) return;
    const members = Global.IndexConstituents.getItem(keyOf(selection)) ?? (await fetchMembers(selection));
    if (selection === this.shown) this.showMembers(members ?? [], members ? 'shown' : 'failed');
  }

  private showMembers(rows: readonly fn_MWData[], state: ListState): void {
    this.state = state;
    this.members.replace(rows);
    this.members.toggle();
  }

  SortRows(column: SortColumn, order: SortOrder): void {
    this.reorder(sorted(this.IndicesList, column, order));
  }

  /** How many members rose, fell and stayed. */
  get counts(): Record<Movement, number> {
    const counts = { advances: 0, declines: 0, unchanged: 0 };
    for (const row of this.IndicesList) counts[movementOf(row)]++;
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

  /** The same places stay in view, with other rows. */
  private reorder(rows: readonly fn_MWData[]): void {
    const places = this.IndicesList.flatMap((row, place) => (this.inView.has(row) ? place : []));
    this.members.show(rows);
    this.inView.clear();
    for (const place of places) this.inView.add(rows[place]!);
    this.followView();
  }

  /** Rows in view get their last prices besides, which are quicker than full quotes. */
  ViewPortItemChange(row: fn_MWData, isInView: boolean): void {
    if (isInView) this.inView.add(row);
    else this.inView.delete(row);
    this.followView();
  }

  private followView(): void {
    this.followedInView.follow([...this.inView].map((row) => row.ScripDetail.ScripDet));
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
  const reply = await askForIndexMembers(selection.IndexName, segment);
  if (!reply?.ResponseStatus) return undefined;
  const members = readIndexMembers(reply.ResponseString ?? '', segment).map((scrip) => new fn_MWData(scrip));
  if (members.length > 0) Global.IndexConstituents.setItem(keyOf(selection), members);
  return members;
}

const changeOf = (row: fn_MWData) => numberOr(row.NetChangeInRs, 0);

function movementOf(row: fn_MWData): Movement {
  const change = changeOf(row);
  return change > 0 ? 'advances' : change < 0 ? 'declines' : 'unchanged';
}
