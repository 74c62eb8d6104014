import { alert } from '../../Common/alerts';
import { Attempt } from '../../Common/attempt';
import { whileBusy } from '../../Common/busy';
import { Global } from '../../Common/Global';
import { PagedList } from '../../Common/pagedList';
import { CONVERSION_ENDED } from '../../communicator/messageCodes';
import type { Figure, fn_OnlineResponse } from '../../communicator/records';
import { ScripMap } from '../../communicator/scripMap';
import type { ScreenScope } from '../../framework/types';
import { GetInteropSettings } from '../exchange/interoperability';
import { afterHolds } from '../known/holds';
import { fn_NetPosition } from '../known/position';
import {
  CheckMarketAllowed,
  DAILY,
  EXPIRY,
  NOT_READ,
  type PositionType,
  readParts,
  readPositions,
} from '../known/readPositions';
import { afterTrades } from '../known/tradeNews';
import { onChannel, PriceRows } from '../watchlist/priceRows';
import { conversionRefusal, fn_PosConvModel, NOT_CONVERTED, NOTHING_TO_CONVERT } from './conversion';
import { Held, readable } from './held';
import { closingRefusal, openClosing } from './squareOff';

export const ALL = 'ALL';
const ALL_COMBINED = 'ALL Combined';

/** What a client holds, what it earns at this moment, and the ways out of it. */
export class fn_NetPosModel {
  selectedPostype: PositionType = DAILY;
  readonly List: PagedList<fn_NetPosition>;
  /** Names of the groups to choose from. */
  arrSegment: readonly string[] = [];
  SelSegment = '';
  /** Any part of a symbol, in capitals. */
  SelSymbol = '';
  /** What the client wants to close or convert is read anew first. */
  private isOpening = false;
  private isGone = false;
  private isShown = false;
  /** How positions are named on several exchanges is known, and the client has looked at them. */
  private isLoaded = false;
  /** All rows of the last reply. */
  private NetPositionData: readonly fn_NetPosition[] = [];
  private readonly prices: PriceRows<fn_NetPosition>;
  private readonly news: string;
  private readonly endNews: () => void;

  constructor(private readonly scope: Pick<ScreenScope, 'refresh' | 'refreshSoon'>) {
    this.prices = new PriceRows<fn_NetPosition>(scope, undefined, onChannel('LTLREQ'), () => []);
    this.List = new PagedList(this.source, () => this.take());
    this.news = Global.pubsub.subscribe('OLRES', (_topic, record: fn_OnlineResponse) => this.hear(record));
    const ends = [afterTrades(() => this.renew()), afterHolds(() => scope.refresh())];
    this.endNews = () => {
      for (const end of ends) end();
    };
  }

  /** The rows shown. */
  get NpsList(): readonly fn_NetPosition[] {
    return this.prices.all;
  }

  /** In rupees, to the paisa; what has no price yet stays out of it. */
  get dblSumMTM(): number {
    const paise = this.NpsList.reduce((sum, { MTM = 0 }) => sum + Math.round(MTM * 100), 0);
    return paise / 100;
  }

  private get source() {
    return {
      name: 'GetNetPositionData',
      load: async () => {
        const records = await readPositions(this.selectedPostype);
        return records && { records, isLast: true };
      },
      read: (record: string) => new fn_NetPosition(record),
    };
  }

  /** With live prices from now on. Whoever comes back to it sees it as it was, and then as it is. */
  async Load(): Promise<void> {
    this.isShown = true;
    this.prices.start();
    await GetInteropSettings();
    this.isLoaded = true;
    await this.ResfreshNetPosition();
  }

  private renew(): void {
    if (this.isLoaded) void this.ResfreshNetPosition();
  }

  /** Nobody looks at it for a while. */
  Pause(): void {
    this.isShown = false;
    this.prices.stop();
  }

  ResfreshNetPosition(): Promise<void> {
    if (this.isGone) return Promise.resolve();
    return this.List.renew();
  }

  OnPositionChange(type: PositionType): void {
    if (type === this.selectedPostype) return;
    this.selectedPostype = type;
    void this.List.ask(this.source);
  }

  OnDailySelect = () => this.OnPositionChange(DAILY);
  OnExpirySelect = () => this.OnPositionChange(EXPIRY);

  OnNetPositionFilterChange(segment = this.SelSegment): void {
    this.SelSegment = segment;
    takePrices(this.NetPositionData, this.NpsList);
    const hasSymbol = ({ ScripDetail }: fn_NetPosition) => ScripDetail.Symbol.includes(this.SelSymbol);
    this.prices.show(this.NetPositionData.filter(hasSymbol).filter(isIn(segment)));
  }

  private take(): void {
    const { rows } = this.List;
    if (rows !== this.NetPositionData) {
      takePrices(rows, this.NetPositionData);
      this.NetPositionData = rows;
      const all = Global.boolInteropOnOffFlag ? [ALL, ALL_COMBINED] : [ALL];
      this.arrSegment = [...new Set([...all, ...rows.map((row) => row.GroupedSegment).filter(Boolean)])];
      const isOffered = this.arrSegment.includes(this.SelSegment);
      this.OnNetPositionFilterChange(isOffered ? this.SelSegment : all.at(-1));
    }
    this.scope.refresh();
  }

  private hear(record: fn_OnlineResponse): void {
    const { MsgCode, MsgData } = record;
    if (MsgCode !== CONVERSION_ENDED || !MsgData || record.isShown) return;
    record.isShown = true;
    alert(MsgData);
  }

  /** An order that closes it, its conversion, or what comes before them: one at a time, on whatever exchange. */
  isUnderWay(position: fn_NetPosition): boolean {
    return this.isOpening || Attempt.isUnderWay(position.Whole);
  }

  async SquareOff(shown: fn_NetPosition): Promise<void> {
    await this.open(shown, async (position) => {
      const refusal = closingRefusal(position);
      if (refusal) alert(refusal);
      else
        await openClosing(position, this.selectedPostype, new Held(this.NetPositionData), () => this.isShown);
    });
  }

  /** All that he holds, exchange by exchange; nothing when nobody can say. */
  async PositionsNow(): Promise<readonly fn_NetPosition[] | undefined> {
    await this.ResfreshNetPosition();
    if (this.isGone || this.List.state === 'failed') return undefined;
    return this.NetPositionData.filter(isIn(ALL));
  }

  /** What the client chooses in, when it can become another product. */
  Convert(shown: fn_NetPosition): Promise<fn_PosConvModel | undefined> {
    return this.open(shown, async (position) => {
      const refusal = conversionRefusal(position);
      if (!refusal && !position.IsCombined) return new fn_PosConvModel(position, this.selectedPostype);
      const records = refusal ? [] : await readParts(position, this.selectedPostype);
      if (!this.isShown) return undefined;
      const parts = Array.isArray(records) ? CheckMarketAllowed(records) : [];
      if (parts.length > 0)
        return new fn_PosConvModel(position, this.selectedPostype, parts.flatMap(readable));
      if (!Array.isArray(records)) alert(NOT_READ);
      else alert(refusal ?? (records.length > 0 ? NOTHING_TO_CONVERT : NOT_CONVERTED));
      return undefined;
    });
  }

  private async open<Result>(
    shown: fn_NetPosition,
    run: (position: fn_NetPosition) => Promise<Result>,
  ): Promise<Result | undefined> {
    if (this.isOpening) return undefined;
    this.isOpening = true;
    const opening = async () => {
      const position = await this.asItIsNow(shown);
      return position && (await run(position));
    };
    try {
      return await whileBusy(opening());
    } finally {
      this.isOpening = false;
      this.scope.refresh();
    }
  }

  /** A list may have stood there for an hour. */
  private async asItIsNow(shown: fn_NetPosition): Promise<fn_NetPosition | undefined> {
    await this.ResfreshNetPosition();
    if (!this.isShown) return undefined;
    const position = this.NetPositionData.find(({ Key }) => Key === shown.Key);
    if (this.List.state !== 'failed' && position) return position;
    alert(position ? NOT_READ : 'You no longer hold this position.');
    return undefined;
  }

  DestroyView(): void {
    this.isGone = true;
    this.isShown = false;
    this.prices.stop();
    Global.pubsub.unsubscribe(this.news);
    this.endNews();
  }
}

function isIn(segment: string): (position: fn_NetPosition) => boolean {
  if (segment === ALL) return ({ IsCombined }) => !IsCombined;
  if (segment === ALL_COMBINED) return ({ IsCombined, Preferred }) => IsCombined || !Preferred;
  return ({ GroupedSegment }) => GroupedSegment === segment;
}

/** Nobody sends a price a second time because other rows show it now. */
function takePrices(rows: readonly fn_NetPosition[], before: readonly fn_NetPosition[]): void {
  const known = new ScripMap<Figure>();
  for (const { PricedScrip, LTP } of before)
    if (LTP !== '' && !known.get(PricedScrip)) known.add(PricedScrip, LTP);
  for (const row of rows) {
    const LTP = known.get(row.PricedScrip);
    if (LTP !== undefined) row.take({ LTP });
  }
}
