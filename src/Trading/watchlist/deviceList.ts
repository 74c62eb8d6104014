import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { SegmentId } from '../../Common/segments';
import { callService } from '../../Common/service';
import { scripField, tagValues } from '../../Common/text';
import {
  type fn_Scrip,
  type fn_ScripKey,
  type Id,
  isOtherCompany,
  type ScripId,
  sameScrip,
} from '../scrips/scrip';
import { GetMappedMarketSegmentId } from '../scrips/segments';

/** A scrip of the list that a guest keeps on the device. */
export interface DeviceScrip {
  MktSegId: Id<SegmentId>;
  /** Empty or "0" while a scrip that came without one waits for its token. */
  Token: Id;
  /** What the quote and the look-up add: the content vendor's code, and the key as it was. */
  CMOTCode?: Id;
  ScripDet?: Partial<fn_ScripKey>;
  /** What it was when the broker last told: its token may go to another company. */
  Symbol?: string;
  ISIN?: string;
}

/** It outlives runs and logins. Whoever changes it reads it afresh and writes it whole. */
const keyOfUser = () => `${Global.User.UserId}_DeviceWatchList`;

export function readDeviceList(): DeviceScrip[] {
  const list = ScenaGlobal.LocalStorage.getObject<unknown>(keyOfUser(), []);
  return Array.isArray(list) ? list.filter((entry) => entry !== null && typeof entry === 'object') : [];
}

export function writeDeviceList(list: readonly DeviceScrip[]): void {
  ScenaGlobal.LocalStorage.setObject(keyOfUser(), list);
}

/** False when the scrip is in the list already. */
export function addToDeviceList(scrip: DeviceScrip): boolean {
  const list = readDeviceList();
  if (list.some((entry) => sameScrip(entry, scrip) && !isOtherCompany(entry, scrip))) return false;
  writeDeviceList([...list.filter((entry) => !sameScrip(entry, scrip)), scrip]);
  return true;
}

/** Of what the broker has told, all that the client has put there. A renamed share goes on under its new name. */
export function asKept(scrips: readonly fn_Scrip[]): fn_Scrip[] {
  const list = readDeviceList();
  const shown: fn_Scrip[] = [];
  for (const scrip of scrips) {
    const entry = list.find((each) => sameScrip(each, scrip.ScripDet));
    if (entry && isOtherCompany(entry, scrip)) continue;
    shown.push(scrip);
    if (entry) Object.assign(entry, { Symbol: scrip.Symbol, ISIN: scrip.ISIN || entry.ISIN });
  }
  writeDeviceList(list);
  return shown;
}

export function removeFromDeviceList(scrip: ScripId): void {
  const list = readDeviceList();
  const position = list.findIndex((entry) => sameScrip(entry, scrip));
  if (position >= 0) writeDeviceList(list.filter((_, index) => index !== position));
}

/** What the server knows of the scrips, which may be none; nothing when it does not answer. */
export async function fetchDeviceScrips(list: readonly DeviceScrip[]): Promise<string | undefined> {
  const scrips = list.map(({ MktSegId, Token }) =>
    scripField(GetMappedMarketSegmentId(Number(MktSegId)), Token),
  );
  const request = `${tagValues([['template', Global.User.SITemplateId], ...scrips])}|`;
  const result = await callService(Global.URL_TRADINGWCF, 'GetDeviceWatchListDetails', request);
  if (result.outcome !== 'reply') return undefined;
  const { ResponseStatus, ResponseString } = result.reply;
  return ResponseStatus || ResponseString === '' ? ResponseString : undefined;
}
