import { alert } from '../../Common/alerts';
import { atSessionEnd } from '../../Common/atSessionEnd';
import { inIndia, readExpiry } from '../../Common/dates';
import { guarded, guardedAsync } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { leadingInteger } from '../../Common/numbers';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { soon } from '../../Common/soon';
import { ScripMap } from '../../communicator/scripMap';
import type { ScreenScope } from '../../framework/types';
import { afterPause } from '../charts/afterPause';
import type { ScripAction } from '../order/openWithScrip';
import { GetScripDescForMW } from '../scrips/descriptions';
import { type fn_Scrip, type fn_ScripKey, isOtherCompany, sameScrip } from '../scrips/scrip';
import { fetchDeviceScrips } from '../watchlist/deviceList';
import { type fn_MWData, PriceRows } from '../watchlist/priceRows';
import { readDeviceScrips } from '../watchlist/scripTexts';
import { hasPricesHere } from './allowedSegments';
import { followQuotes } from './guestPrices';

/** Scrips whose quotes the client has opened from the look-up, oldest first; they stay on the device. */
const STORED = 'LastVisited';

const FRESH_MS = 60 * 60_000;

/** When the broker has last told in this session what they are now. */
let answeredAt = Number.NEGATIVE_INFINITY;
let answer: Promise<boolean> | undefined;
/** Those that he no longer knows, or that are another company's by now. */
const gone = new ScripMap<fn_Scrip>();
/** Of records that were opened from here without his answer; a copy keeps its key, another list has one of its own. */
const unconfirmed = new WeakSet<fn_ScripKey>();
atSessionEnd(() => {
  answeredAt = Number.NEGATIVE_INFINITY;
  answer = undefined;
  gone.clear();
});

/** The phone's clock may have been set back. */
const isFresh = () => Math.abs(Date.now() - answeredAt) < FRESH_MS;

/** So long a quote or a chart waits for that answer: nothing is ordered by looking. */
const LOOK_AFTER_MS = 10_000;

export const isUnconfirmed = ({ ScripDet }: fn_Scrip): boolean => unconfirmed.has(ScripDet);

/**
 * For whoever orders what was opened so: its token may be another company's by now. Nothing when it is, or when he has
 * gone on.
 */
export async function confirmedRecord(scrip: fn_Scrip): Promise<fn_Scrip | undefined> {
  const isHere = await ScenaGlobal.State.loadHere(async () => {
    await renewed(readVisited());
    return true;
  });
  if (!isHere) return undefined;
  if (gone.get(scrip.ScripDet)) return void tellGone(scrip);
  return readVisited().find(({ ScripDet }) => sameScrip(ScripDet, scrip.ScripDet)) ?? scrip;
}

const tellGone = ({ Symbol: name }: fn_Scrip) =>
  alert(`${name} can't be opened from here any more. Search for it again.`);

/** False without an answer: then everything stays as it is. */
async function renewed(scrips: readonly fn_Scrip[]): Promise<boolean> {
  if (isFresh() || scrips.length === 0) return true;
  answer ??= guardedAsync('askAnew', 'tr_LastVisited', false, () => askAnew(scrips)).finally(() => {
    answer = undefined;
  });
  return answer;
}

/** The scrips that the client has looked up lately, newest first. */
export class fn_LastVisted {
  private readonly rows: PriceRows;
  private endPauses = () => {};

  constructor(readonly Scope: ScreenScope) {
    this.rows = new PriceRows(Scope, Number.POSITIVE_INFINITY, followQuotes);
  }

  get MWScripList(): readonly fn_MWData[] {
    return this.rows.all;
  }

  Activate(): void {
    this.rows.start();
    this.reload();
    // the first prices come before it
    this.Scope.afterDraw(() => void this.renew());
    this.endPauses = afterPause(() => this.renew(), FRESH_MS);
  }

  Deactivate(): void {
    this.endPauses();
    this.rows.stop();
  }

  hideShowButton(row?: fn_MWData): void {
    this.rows.toggle(row);
  }

  /**
   * For whoever orders from a row, or opens it: lots and names change overnight, and a token may have gone to another
   * company. False when the client has gone on, or the row is no longer offered.
   */
  async isStillOffered(row: fn_MWData, action: ScripAction): Promise<boolean> {
    if (isFresh()) return this.rows.all.includes(row);
    const isLook = action === 'quote' || action === 'chart';
    const isHere = await ScenaGlobal.State.loadHere(async () => {
      await (isLook ? soon(this.renew(), LOOK_AFTER_MS) : this.renew());
      return true;
    });
    if (!isHere) return false;
    const { ScripDetail: scrip } = row;
    if (!this.rows.all.includes(row)) {
      tellGone(scrip);
      return false;
    }
    if (isLook && !isFresh()) unconfirmed.add(scrip.ScripDet);
    // he has waited for the answer here: only what he has opened before still waits for one
    else scrip.ScripDet = { ...scrip.ScripDet };
    return true;
  }

  private async renew(): Promise<boolean> {
    if (isFresh()) return true;
    const isAnswered = await renewed(this.rows.all.map(({ ScripDetail }) => ScripDetail));
    if (isAnswered) this.reload();
    return isAnswered;
  }

  private reload(): void {
    guarded('ReloadLastVisited', 'tr_LastVisited', undefined, () => this.ReloadLastVisited());
  }

  private ReloadLastVisited(): void {
    // until a server has told its time, the phone's may be wrong: what has expired by that alone is only left out
    const visited = readVisited().filter(({ ExpiryDate }) => !isExpired(ExpiryDate));
    const known = newestOfEach(visited);
    const most = leadingInteger(Global.dConfigMaster['CLRA_LASTVISIT_CNT']) ?? known.length;
    const kept = known.slice(Math.max(0, known.length - Math.max(0, most)));
    if (kept.length < visited.length) ScenaGlobal.LocalStorage.setObject(STORED, kept);
    const shown = kept.filter(({ ScripDet }) => hasPricesHere(ScripDet.MapMktSegId) && !gone.get(ScripDet));
    for (const scrip of shown) {
      scrip.isIndex = scrip.InstrumentName.includes('IDX');
      GetScripDescForMW(scrip);
    }
    this.rows.fill(shown.reverse());
  }
}

/** What the broker says now takes the place of what was kept. */
async function askAnew(shown: readonly fn_Scrip[]): Promise<boolean> {
  const text = await fetchDeviceScrips(shown.map(({ ScripDet }) => ScripDet));
  const records = readDeviceScrips(text ?? '').filter(({ Symbol: name }) => name);
  if (records.length === 0) return false;
  const now = new ScripMap<fn_Scrip>();
  for (const scrip of records) now.add(scrip.ScripDet, scrip);
  gone.clear();
  for (const kept of shown) {
    const scrip = now.get(kept.ScripDet);
    if (!scrip || isOtherCompany(kept, scrip)) gone.add(kept.ScripDet, kept);
  }
  const asTold = (kept: fn_Scrip) => {
    const scrip = gone.get(kept.ScripDet) ? undefined : now.get(kept.ScripDet);
    return scrip ? withCodes(scrip, kept) : kept;
  };
  ScenaGlobal.LocalStorage.setObject(STORED, readVisited().map(asTold));
  answeredAt = Date.now();
  return true;
}

/** Content vendors know a company by codes of their own, which the broker does not send. */
function withCodes(scrip: fn_Scrip, { CMOTCode, ISIN, ScripDet }: fn_Scrip): fn_Scrip {
  scrip.ScripDet = { ...ScripDet, ...scrip.ScripDet };
  scrip.ISIN ||= ISIN;
  if (CMOTCode !== undefined) scrip.CMOTCode = CMOTCode;
  return scrip;
}

function readVisited(): fn_Scrip[] {
  const stored = ScenaGlobal.LocalStorage.getObject<unknown>(STORED, []);
  return Array.isArray(stored) ? stored.filter(isReadable) : [];
}

/** A scrip whose quote was opened from the look-up, as it is today. One that is there keeps its place. */
export function rememberVisit(scrip: fn_Scrip): void {
  const known = readVisited();
  const place = known.findIndex(({ ScripDet }) => sameScrip(ScripDet, scrip.ScripDet));
  const isKept = place >= 0 && !gone.get(scrip.ScripDet) && !isOtherCompany(known[place]!, scrip);
  gone.delete(scrip.ScripDet);
  ScenaGlobal.LocalStorage.setObject(
    STORED,
    isKept
      ? known.with(place, withCodes({ ...scrip, ScripDet: { ...scrip.ScripDet } }, known[place]!))
      : [...known.filter((_, each) => each !== place), scrip],
  );
}

const isReadable = (entry: Partial<fn_Scrip> | null): entry is fn_Scrip =>
  Boolean(entry?.ScripDet?.Token && entry.InstrumentName !== undefined);

/** A contract can still be traded on the day on which it expires. */
function isExpired(expiry: string | undefined): boolean {
  if (!expiry || expiry === 'NA') return false;
  const lastDay = readExpiry(expiry);
  return !lastDay || lastDay.getTime() < inIndia().setHours(0, 0, 0, 0);
}

function newestOfEach(scrips: readonly fn_Scrip[]): fn_Scrip[] {
  const newest = new ScripMap<fn_Scrip>();
  for (const scrip of [...scrips].reverse())
    if (!newest.get(scrip.ScripDet)) newest.add(scrip.ScripDet, scrip);
  return newest.values().reverse();
}
