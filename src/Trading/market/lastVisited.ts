import { inIndia, readExpiry } from '../../Common/dates';
import { guarded } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { leadingInteger } from '../../Common/numbers';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { ScripMap } from '../../communicator/scripMap';
import type { ScreenScope } from '../../framework/types';
import { GetScripDescForMW } from '../scrips/descriptions';
import { type fn_Scrip, sameScrip } from '../scrips/scrip';
import { type fn_MWData, PriceRows } from '../watchlist/priceRows';
import { hasPricesHere } from './allowedSegments';
import { followQuotes } from './guestPrices';

/** Scrips whose quotes the client has opened from the look-up, oldest first; they stay on the device. */
const STORED = 'LastVisited';

/** The scrips that the client has looked up lately, newest first. */
export class fn_LastVisted {
  private readonly rows: PriceRows;

  constructor(readonly Scope: ScreenScope) {
    this.rows = new PriceRows(Scope, Number.POSITIVE_INFINITY, followQuotes);
  }

  get MWScripList(): readonly fn_MWData[] {
    return this.rows.all;
  }

  Activate(): void {
    this.rows.start();
    guarded('ReloadLastVisited', 'tr_LastVisited', undefined, () => this.ReloadLastVisited());
  }

  Deactivate(): void {
    this.rows.stop();
  }

  hideShowButton(row?: fn_MWData): void {
    this.rows.toggle(row);
  }

  private ReloadLastVisited(): void {
    const stored = ScenaGlobal.LocalStorage.getObject<unknown>(STORED, []);
    const known = newestOfEach(Array.isArray(stored) ? stored.filter(isReadable) : []);
    const most = leadingInteger(Global.dConfigMaster['CLRA_LASTVISIT_CNT']) ?? known.length;
    const kept = known.slice(Math.max(0, known.length - Math.max(0, most)));
    if (Array.isArray(stored) && kept.length < stored.length)
      ScenaGlobal.LocalStorage.setObject(STORED, kept);
    const shown = kept.filter(({ ScripDet }) => hasPricesHere(ScripDet.MapMktSegId));
    for (const scrip of shown) {
      scrip.isIndex = scrip.InstrumentName.includes('IDX');
      GetScripDescForMW(scrip);
    }
    this.rows.fill(shown.reverse());
  }
}

/** A scrip whose quote was opened from the look-up. One that is there keeps its place. */
export function rememberVisit(scrip: fn_Scrip): void {
  const stored = ScenaGlobal.LocalStorage.getObject<unknown>(STORED, []);
  const known: fn_Scrip[] = Array.isArray(stored) ? stored.filter(isReadable) : [];
  if (known.some(({ ScripDet }) => sameScrip(ScripDet, scrip.ScripDet))) return;
  ScenaGlobal.LocalStorage.setObject(STORED, [...known, scrip]);
}

const isReadable = (entry: Partial<fn_Scrip> | null): entry is fn_Scrip =>
  Boolean(entry?.ScripDet?.Token && entry.InstrumentName !== undefined) && !isExpired(entry!.ExpiryDate);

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
