import { guardedAsync } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { sameId } from '../../Common/numbers';
import type { SegmentId } from '../../Common/segments';
import { segmentSet } from '../../Common/segments';
import { tagValues } from '../../Common/text';
import { ask } from '../asking';
import type { fn_Scrip } from '../scrips/scrip';
import { learnIsins, sameSecurity } from '../scrips/security';
import { GetMappedMarketSegmentId } from '../scrips/segments';
import { type QuotedScrip, readQuotedScrip } from './scripRecord';

const BSE_CASH = segmentSet('BSE_CASH');
const OTHER_CASH = segmentSet('NSE_CASH', 'MSX_CASH');
const NSE_DERIVATIVES = segmentSet('NSE_DERIVATIVES');

type Exchange = 'NSE' | 'BSE';

const CASH = {
  NSE: { segment: Global.Constants.C_V_NSE_CASH, series: 'EQ' },
  BSE: { segment: Global.Constants.C_V_BSE_CASH, series: 'A' },
};

export const isStockContract = ({ InstrumentName }: fn_Scrip) => /^(FUT|OPT)STK$/.test(InstrumentName);

/** A guest may look at every segment. */
export function isAllowedHere(segment: SegmentId): boolean {
  const { CommonMethods, DeviceType, User } = Global;
  return (
    User.QCToken === '' ||
    CommonMethods.IsAllowedClientFacility(DeviceType, GetMappedMarketSegmentId(segment))
  );
}

/** A contract on a share names the one on NSE. The symbol alone may be that of its bond. */
const isShareOf = ({ AssetToken }: fn_Scrip, { ScripDet }: fn_Scrip): boolean =>
  !Number(AssetToken) || ScripDet.MktSegId !== CASH.NSE.segment || sameId(AssetToken, ScripDet.Token);

/** The shares of one company on both exchanges, each looked up once. */
export class Counterparts {
  private readonly known: Partial<Record<Exchange, fn_Scrip>> = {};
  private readonly underWay = new Map<Exchange, Promise<void>>();
  private isins: Promise<void> | undefined;

  constructor(private readonly changed = () => {}) {}

  /** The exchange to which the client can change; none where the scrip has no other side. */
  ToggleExchangeName(scrip: fn_Scrip): string | undefined {
    const side = this.otherSide(scrip);
    return side && (this.known[side]?.ExchangeName ?? side);
  }

  /** Who has come from a third exchange goes back there, in the place of NSE. */
  private otherSide(scrip: fn_Scrip): Exchange | undefined {
    const { MktSegId } = scrip.ScripDet;
    const side = OTHER_CASH.has(MktSegId)
      ? 'BSE'
      : BSE_CASH.has(MktSegId) || (NSE_DERIVATIVES.has(MktSegId) && isStockContract(scrip))
        ? 'NSE'
        : undefined;
    const segment = side && (this.known[side]?.ScripDet.MktSegId ?? CASH[side].segment);
    if (!segment || !isAllowedHere(Number(segment))) return undefined;
    const found = this.known[side];
    return found && !isStockContract(scrip) && !sameSecurity(scrip, found) ? undefined : side;
  }

  /**
   * On NSE, where the contracts trade, the symbol of a share of BSE may be another company's: nothing leads there before
   * that is known.
   */
  mayBeNamesake(scrip: fn_Scrip): boolean {
    const { known, underWay } = this;
    const isOther = known.NSE !== undefined && !sameSecurity(scrip, known.NSE);
    return BSE_CASH.has(scrip.ScripDet.MktSegId) && (isOther || underWay.has('NSE'));
  }

  /** Keeps a share that is shown, and looks up its other side. */
  GetToggleExchangeData(scrip: fn_Scrip): void {
    const { MktSegId } = scrip.ScripDet;
    if (OTHER_CASH.has(MktSegId)) this.known.NSE = scrip;
    if (BSE_CASH.has(MktSegId)) this.known.BSE = scrip;
    this.isins = learnIsins([scrip]);
    const side = this.otherSide(scrip);
    if (side && !this.found(side, scrip)) void this.GetScripInfoForEquities(side, scrip);
  }

  private found(side: Exchange, scrip: fn_Scrip): fn_Scrip | undefined {
    const known = this.known[side];
    return known && isStockContract(scrip) && !isShareOf(scrip, known) ? undefined : known;
  }

  /** The other side, also when it is still being looked up; where it is not found, it is asked for once more. */
  async other(scrip: fn_Scrip, company: string | Promise<string> = ''): Promise<fn_Scrip | undefined> {
    const asked = this.otherSide(scrip);
    if (!asked) return undefined;
    await Promise.all([this.isins, this.underWay.get(asked)]);
    const side = this.otherSide(scrip);
    if (!side) return undefined;
    const found = this.found(side, scrip) ?? (await this.findByName(side, scrip, await company));
    if (found) return found;
    await this.GetScripInfoForEquities(side, scrip);
    return this.otherSide(scrip) && this.found(side, scrip);
  }

  /** A share may have another symbol there, which the server finds by the name of its company. */
  private async findByName(side: Exchange, scrip: fn_Scrip, company: string): Promise<fn_Scrip | undefined> {
    const [name = ''] = company.trim().split(' ');
    if (!name || isStockContract(scrip)) return undefined;
    const { segment } = CASH[side];
    const shares = await guardedAsync('findByName', 'tr_BestFive', [], async () => {
      // few quotes need the code of the look-up
      const { findShares } = await import('../lookup/search');
      return findShares(name);
    });
    const isThere = ({ ScripDet }: fn_Scrip) => Number(ScripDet.MktSegId) === segment;
    const found = shares.find((share) => isThere(share) && sameSecurity(scrip, share));
    if (found) this.known[side] = found;
    return found;
  }

  /** What the options on its symbol are on: from a bond that is the share beside it. */
  async underlying(scrip: fn_Scrip): Promise<fn_Scrip> {
    const { segment, series } = CASH.NSE;
    const isThere = Number(scrip.ScripDet.MktSegId) === segment;
    if (isThere && scrip.Series.trim() === series) return scrip;
    await Promise.all([this.isins, this.underWay.get('NSE')]);
    const share = isThere ? await this.lookUp('NSE', scrip) : this.known.NSE;
    return share && !sameSecurity(scrip, share) ? share : scrip;
  }

  private GetScripInfoForEquities(name: Exchange, scrip: QuotedScrip): Promise<void> {
    const asked = this.underWay.get(name) ?? this.learn(name, scrip);
    this.underWay.set(name, asked);
    return asked;
  }

  private async learn(name: Exchange, scrip: QuotedScrip): Promise<void> {
    const [found] = await Promise.all([this.lookUp(name, scrip), this.isins]);
    if (found) this.known[name] = found;
    this.underWay.delete(name);
    this.changed();
  }

  private async lookUp(name: Exchange, scrip: QuotedScrip): Promise<fn_Scrip | undefined> {
    const { segment, series } = CASH[name];
    const request = tagValues([
      ['template', Global.User.SITemplateId],
      ['segment', segment],
      ['instrument', /^(FUT|OPT)/.test(scrip.InstrumentName) ? 'EQUITIES' : scrip.InstrumentName],
      ['symbol', scrip.Symbol],
      ['series', series],
    ]);
    let found: fn_Scrip | undefined;
    await ask(
      Global.URL_TRADINGWCF,
      'LoadAppScripDetailsForEQ',
      request,
      ({ ResponseStatus, ResponseString }) => {
        if (ResponseStatus && ResponseString) found = readQuotedScrip(ResponseString, segment);
      },
    );
    return found;
  }
}
