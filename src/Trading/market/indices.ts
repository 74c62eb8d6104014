import { guardedAsync } from '../../Common/failures';
import { loadAllIndices } from '../../Common/indexLists';
import { type ListState, PagedList } from '../../Common/pagedList';
import type { ScreenScope } from '../../framework/types';
import { hasContent } from '../../Services/content/vendors';
import type { WorldIndex } from '../../Services/content/worldIndices';
import { partCode } from '../../Services/partCode';
import { forClients } from '../charts/sparkChart';
import { PriceRows } from '../watchlist/priceRows';
import { isAllowedHere } from './allowedSegments';
import { followLastPrices } from './guestPrices';
import { fn_IndexDetails, indexScrip } from './indexRow';

const INDIAN = 'Indian';

const CONTINENTS = [INDIAN, 'European', 'American', 'Asian'].map((name) => ({ Name: name, Value: name }));

/** More than a phone shows; the rest comes as the client scrolls. */
const FIRST_ROWS = 8;

/** Every index that the broker lists, with live values, and those of the world by continent. */
export class fn_IndicesModel {
  readonly List: PagedList<fn_IndexDetails>;
  SelectedExc = INDIAN;
  worldState: ListState = 'loading';

  private readonly rows: PriceRows<fn_IndexDetails>;
  private world: readonly WorldIndex[] = [];
  private worldRequest = 0;
  private shownRows = FIRST_ROWS;

  constructor(readonly Scope: ScreenScope) {
    this.rows = new PriceRows(Scope, Number.POSITIVE_INFINITY, followLastPrices, forClients);
    let taken: readonly fn_IndexDetails[] = [];
    this.List = new PagedList({ name: 'LoadAllIndices', load: loadIndices, read: readIndex }, () => {
      if (this.List.rows !== taken) this.rows.replace(this.List.rows);
      taken = this.List.rows;
      Scope.refresh();
    });
  }

  get IndicesList(): readonly fn_IndexDetails[] {
    return this.rows.all;
  }

  get ItemsToDisplay(): readonly fn_IndexDetails[] {
    return this.rows.all.slice(0, this.shownRows);
  }

  get noMoreItemsAvailable(): boolean {
    return !this.IsIndianIndices || this.shownRows >= this.rows.all.length;
  }

  LoadMore(): void {
    this.shownRows++;
    this.Scope.endLoadMore();
  }

  /** Takes a row to another place, until the list is loaded anew. */
  ReorderItem(row: fn_IndexDetails, from: number, to: number): void {
    this.rows.show(this.rows.all.toSpliced(from, 1).toSpliced(to, 0, row));
  }

  Activate(): void {
    this.rows.start();
    void this.GetIndexDetails();
  }

  Deactivate(): void {
    this.rows.stop();
    this.shownRows = FIRST_ROWS;
  }

  GetIndexDetails(): Promise<void> {
    return this.List.more();
  }

  /** The continents of which something is known. */
  get ddData(): typeof CONTINENTS {
    if (!hasContent('worldIndices')) return CONTINENTS.slice(0, 1);
    const known = new Set(this.world.map(({ Continent }) => Continent));
    const isOffered = (name: string) => known.has(name) || name === INDIAN || name === this.SelectedExc;
    return known.size === 0 ? CONTINENTS : CONTINENTS.filter(({ Value }) => isOffered(Value));
  }

  get IsIndianIndices(): boolean {
    return this.SelectedExc === INDIAN;
  }

  get GlobalIndicesListFiltered(): readonly WorldIndex[] {
    return this.world.filter(({ Continent }) => Continent === this.SelectedExc);
  }

  /** The world's values are as old as the client's last choice. */
  async OnIndicesChange(): Promise<void> {
    if (this.IsIndianIndices) return;
    const request = ++this.worldRequest;
    this.worldState = 'loading';
    const indices = await guardedAsync('OnIndicesChange', 'tr_Indices', undefined, async () => {
      const { worldIndices } = await partCode(() => import('../../Services/content/worldIndices'));
      return worldIndices();
    });
    if (request !== this.worldRequest) return;
    this.world = indices ?? [];
    this.worldState = indices ? 'shown' : 'failed';
    this.Scope.refresh();
  }
}

/** Records joined by "|", their fields by "$". What has no "$" is a message of the server. */
async function loadIndices() {
  const result = await loadAllIndices();
  if (result.outcome !== 'reply' || !result.reply.ResponseStatus) return undefined;
  const records = result.reply.ResponseString.split('|')
    .map((record) => record.split('$'))
    .filter(([, name, , segment]) => name && segment && isAllowedHere(segment));
  return { records, isLast: true };
}

const readIndex = ([, IndexName = '', Token = '', SegmentId = '', CMOTGroup, CMOTIndexCode]: string[]) =>
  new fn_IndexDetails(indexScrip({ IndexName, Token, SegmentId, CMOTGroup, CMOTIndexCode }));
