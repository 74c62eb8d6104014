import { Global } from '../../Common/Global';
import { numberOr } from '../../Common/numbers';
import { type ListState, PagedList } from '../../Common/pagedList';
import { callService } from '../../Common/service';
import { tagValues } from '../../Common/text';
import type { ScreenScope } from '../../framework/types';
import { forClients } from '../charts/sparkChart';
import { GetChangeInRs } from '../helpers/changes';
import { PriceRows } from '../watchlist/priceRows';
import { followLastPrices } from './guestPrices';
import { fn_IndexDetails, indexScrip } from './indexRow';
import { isAllowedHere } from './segments';

/** A row of the content vendor's table of world indices. Its other fields are the index's own. */
export interface VendorIndex {
  PRICE: string;
  PREVIOUS: string;
  CONTINENT: string;
  [field: string]: unknown;
}

export interface WorldIndex {
  Name: string;
  Continent: string;
  LTP: string;
  NetChangeInRs: string;
  PercNetChange: string;
  LTPTrend: string;
}

declare module '../../Common/Global' {
  interface GlobalState {
    /** The content vendor of world indices, once there is one. */
    AccordService?: { getGlobalIndices(): Promise<VendorIndex[] | undefined> };
  }
}

const INDIAN = 'Indian';

const CONTINENTS = [
  { Name: INDIAN, Value: INDIAN },
  { Name: 'European', Value: 'Europe' },
  { Name: 'American', Value: 'American' },
  { Name: 'Asian', Value: 'Asia Pacific/Australia' },
];

/** More than a phone shows; the rest comes as the client scrolls. */
const FIRST_ROWS = 8;

/** Every index that the broker lists, with live values, and those of the world by continent. */
export class fn_IndicesModel {
  readonly List: PagedList<fn_IndexDetails>;
  readonly ddData = CONTINENTS;
  SelectedExc = INDIAN;
  worldState: ListState = 'loading';

  private readonly rows: PriceRows<fn_IndexDetails>;
  private world: readonly WorldIndex[] = [];
  private shownRows = FIRST_ROWS;

  constructor(readonly Scope: ScreenScope) {
    this.rows = new PriceRows(Scope, Number.POSITIVE_INFINITY, followLastPrices, forClients);
    this.List = new PagedList({ name: 'LoadAllIndices', load: loadIndices, read: readIndex }, () => {
      if (this.List.rows !== this.rows.all) this.rows.replace(this.List.rows);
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

  get IsIndianIndices(): boolean {
    return this.SelectedExc === INDIAN;
  }

  get GlobalIndicesListFiltered(): readonly WorldIndex[] {
    return this.world.filter(({ Continent }) => Continent === this.SelectedExc);
  }

  /** The world's values are as old as the client's last choice. */
  async OnIndicesChange(): Promise<void> {
    if (this.IsIndianIndices) return;
    this.worldState = 'loading';
    const table = await Global.AccordService?.getGlobalIndices();
    if (table) this.world = table.map(worldIndex);
    this.worldState = 'shown';
    this.Scope.refresh();
  }
}

/** Records joined by "|", their fields by "$". What has no "$" is a message of the server. */
async function loadIndices() {
  const method = Global.User.QCToken === '' ? 'ZorvaLoadAllIndices' : 'LoadAllIndices';
  const request = tagValues([
    [5015, Global.DefaultSITemplate],
    [5006, 'HTML5'],
  ]);
  const result = await callService(Global.URL_TESSVALWCF, method, request);
  if (result.outcome !== 'reply' || !result.reply.ResponseStatus) return undefined;
  const records = result.reply.ResponseString.split('|')
    .map((record) => record.split('$'))
    .filter(([, name, , segment]) => name && segment && isAllowedHere(segment));
  return { records, isLast: true };
}

const readIndex = ([, IndexName = '', Token = '', SegmentId = '']: string[]) =>
  new fn_IndexDetails(indexScrip({ IndexName, Token, SegmentId }));

/** The vendor's table has no fixed column for the name: it is the first text that is not the continent. */
function worldIndex(row: VendorIndex): WorldIndex {
  const { PRICE, PREVIOUS, CONTINENT, ...rest } = row;
  const price = numberOr(PRICE, 0);
  const [NetChangeInRs, PercNetChange, LTPTrend] = GetChangeInRs(price, numberOr(PREVIOUS, 0), 2);
  const Name = String(Object.values(rest).find((value) => typeof value === 'string') ?? '');
  return { Name, Continent: CONTINENT, LTP: price.toFixed(2), NetChangeInRs, PercNetChange, LTPTrend };
}
