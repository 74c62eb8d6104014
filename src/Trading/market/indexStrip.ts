import { Global } from '../../Common/Global';
import { loadTopIndices } from '../../Common/indexLists';
import { sameId } from '../../Common/numbers';
import { PagedList } from '../../Common/pagedList';
import { callService } from '../../Common/service';
import { scripField, tagValues } from '../../Common/text';
import type { ScreenScope } from '../../framework/types';
import { hasContent } from '../../Services/content/vendors';
import { GetScripDescForMW } from '../scrips/descriptions';
import { type fn_Scrip, keepVendorCode, scripKey } from '../scrips/scrip';
import { readScrip, scripTags } from '../scrips/scripText';
import { PriceRows } from '../watchlist/priceRows';
import { hasPricesHere } from './allowedSegments';
import { followLastPrices } from './guestPrices';
import { fn_IndexDetails, indexScrip } from './indexRow';

const PRIMARY = 2;
const MOST_ROWS = 5;

/** The few indices and scrips that the broker puts at the top: two large ones, then up to three more. */
export class fn_DefaultIndicesModel {
  /** Above a watch list nobody sees how many members of an index rose. */
  FromMktWatch = false;
  readonly List: PagedList<fn_IndexDetails>;

  private readonly rows: PriceRows<fn_IndexDetails>;
  private isCounting = false;

  constructor(readonly Scope: ScreenScope) {
    this.List = new PagedList({ name: 'LoadBlockIndices', load: loadIndices, read: (row) => row }, () =>
      this.show(),
    );
    const charted = (rows: readonly fn_IndexDetails[]) => (this.FromMktWatch ? [] : rows.slice(0, PRIMARY));
    this.rows = new PriceRows(Scope, MOST_ROWS, followLastPrices, charted);
  }

  get IDXScripList(): readonly fn_IndexDetails[] {
    return this.rows.all;
  }

  get BlockPrimaryScripList(): readonly fn_IndexDetails[] {
    return this.rows.all.slice(0, PRIMARY);
  }

  get BlockSecondaryScripList(): readonly fn_IndexDetails[] {
    return this.rows.all.slice(PRIMARY);
  }

  Activate(): void {
    this.rows.start();
    if (this.IDXScripList.length === 0) this.List.expire();
    void this.GetIndicesAdvDecline();
    void this.FetchIndexInfoData();
  }

  Deactivate(): void {
    this.rows.stop();
  }

  FetchIndexInfoData(): Promise<void> {
    return this.List.more();
  }

  private show(): void {
    const { rows } = this.List;
    if (rows !== this.rows.all) {
      this.rows.replace(rows);
      // The choices of the ticker: every screen reads the same list.
      this.Scope['DefaultIndices']?.splice(0, Number.POSITIVE_INFINITY, ...structuredClone(rows));
      void this.GetIndicesAdvDecline();
    }
    this.Scope.refresh();
  }

  /** Counts anew how many members of the large indices rose and fell. */
  async GetIndicesAdvDecline(): Promise<void> {
    const { QCToken, SITemplateId } = Global.User;
    if (this.FromMktWatch || this.isCounting || this.IDXScripList.length === 0) return;
    if (QCToken === '') return this.countForGuests();
    this.isCounting = true;
    const indices = this.BlockPrimaryScripList.filter((row) => row.ScripDetail.isIndex).map(
      ({ ScripDetail: { ScripDet, Symbol: name } }) => scripField(ScripDet.MapMktSegId, name),
    );
    const request = `${tagValues([['template', SITemplateId], ...indices])}|/${QCToken}`;
    const result = await callService(Global.URL_TRADINGWCF, 'GetIndicesAdvDecline', request);
    this.isCounting = false;
    if (result.outcome === 'reply' && result.reply.ResponseStatus) this.count(result.reply.ResponseString);
  }

  /** What a content vendor does not answer stays as it is. */
  private async countForGuests(): Promise<void> {
    if (!hasContent('indices')) return;
    this.isCounting = true;
    const rows = this.BlockPrimaryScripList;
    try {
      const { countMembers } = await import('../../Services/content/indices');
      const counts = await countMembers(rows.map(({ ScripDetail }) => ScripDetail));
      rows.forEach((row, place) => void Object.assign(row, counts[place]));
      this.Scope.refresh();
    } catch {
      // a guest without a network has other signs of it
    } finally {
      this.isCounting = false;
    }
  }

  private count(text: string): void {
    for (const record of text.split('|')) {
      const [name, segment, ...counts] = record.split('$');
      const row = this.BlockPrimaryScripList.find(
        ({ ScripDetail }) => ScripDetail.Symbol === name && sameId(ScripDetail.ScripDet.MapMktSegId, segment),
      );
      if (row) [row.Advances = '', row.Declines = '', row.NoChange = ''] = counts;
    }
    this.Scope.refresh();
  }
}

async function loadIndices() {
  const result = await loadTopIndices();
  if (result.outcome !== 'reply') return undefined;
  const records = readRows(result.reply.ResponseString);
  return records.length > 0 || result.reply.ResponseStatus ? { records, isLast: true } : undefined;
}

/** Records joined by "|", their fields by "$". What has no "$" is a message of the server. */
function readRows(text: string): fn_IndexDetails[] {
  const rows = text
    .split('|')
    .filter((record) => record.includes('$'))
    .map((record) =>
      record.split('$')[1] === 'Y' ? readIndex(record) : new fn_IndexDetails(listed(record)),
    );
  return rows.filter((row) => hasPricesHere(row.ScripDetail.ScripDet.MapMktSegId)).slice(0, MOST_ROWS);
}

function readIndex(record: string): fn_IndexDetails {
  const fields = record.split('$');
  const [, , IndexName = '', Token = '', SegmentId = '', , Advances = '', Declines = '', NoChange = ''] =
    fields;
  const [, , , , , , , , , CMOTGroup, CMOTIndexCode] = fields;
  const scrip = indexScrip({ IndexName, Token, SegmentId, CMOTGroup, CMOTIndexCode });
  return Object.assign(new fn_IndexDetails(scrip), { Advances, Declines, NoChange });
}

function listed(record: string): fn_Scrip {
  const tags = scripTags(record);
  const scrip = readScrip(tags, scripKey(tags.get('1') ?? '', tags.get('7') ?? ''));
  scrip.MWSecurityDesc = GetScripDescForMW(scrip);
  keepVendorCode(scrip, tags.get('504'));
  return scrip;
}
