import { Global } from '../../Common/Global';
import type { MappedSegmentId } from '../../Common/segments';
import { FormatScripDescForMW, GetScripDescForMW } from '../scrips/descriptions';
import { fn_Scrip, type ScripId, scripKey } from '../scrips/scrip';
import { GetExpiryDate, GetInstrName } from '../scrips/scripFields';
import { readScrip, type ScripTags, scripTags } from '../scrips/scripText';
import {
  ConvertFromMappedSegmentIdToNormal,
  GetExchangeName,
  GetMarketSegmentID,
  GetSpotFutureSegmentId,
} from '../scrips/segments';

/** Ten fields of its own precede the scrips of a list. */
export const HEADER_FIELDS = 10;

/** Lists and holdings of a client: ten fields of a header, then one for each scrip. */
const recordsOf = (text: string) =>
  text
    .split('|')
    .slice(HEADER_FIELDS)
    .map(scripTags)
    .filter((tags) => tags.get('1') && tags.get('7'));

export const idOf = (tags: ScripTags): ScripId => ({
  MktSegId: tags.get('1') ?? '',
  Token: tags.get('7') ?? '',
});

/** Every scrip of a list, as the server wrote its id. */
export function readScripIds(text: string): ScripId[] {
  return recordsOf(text).map(idOf);
}

/** The scrips of a list that this client may see on this device. */
export function readScripList(text: string): fn_Scrip[] {
  return recordsOf(text).flatMap((tags) => {
    const { MktSegId, Token } = idOf(tags);
    const key = scripKey(MktSegId, Token);
    const rights = derivativesOf(key.MapMktSegId);
    return isSegmentShown(rights) ? described(readScrip(tags, key, rights), FormatScripDescForMW) : [];
  });
}

/** Reads the scrips of a list on this device. Their segments are mapped ids. */
export function readDeviceScrips(text: string): fn_Scrip[] {
  return text
    .split('|')
    .filter((field) => field !== '')
    .map((field) => {
      const tags = scripTags(field);
      const mapped = Number.parseInt(tags.get('1') ?? '', 10);
      const key = scripKey(ConvertFromMappedSegmentIdToNormal(mapped), tags.get('7') ?? '');
      return described(readScrip(tags, { ...key, MapMktSegId: mapped }), GetScripDescForMW);
    });
}

/** Reads the members of an index: records joined by "$", their fields by "|". */
export function readIndexMembers(text: string, mappedSegment: string): fn_Scrip[] {
  const mapped = derivativesOf(Number(mappedSegment));
  const segment = ConvertFromMappedSegmentIdToNormal(mapped);
  return text
    .split('$')
    .filter((record) => record.includes('|'))
    .map((record) => {
      const fields = record.split('|');
      const field = (position: number) => fields[position] ?? '';
      const scrip = new fn_Scrip();
      scrip.ScripDet = scripKey(segment, field(0));
      scrip.Token = field(0);
      scrip.Symbol = field(1);
      scrip.ExchangeName = GetExchangeName(segment);
      scrip.Series = field(5);
      scrip.InstrumentName = GetInstrName(field(6), mapped);
      scrip.ExpiryDate = GetExpiryDate(field(4), mapped, scrip.InstrumentName);
      scrip.MarketLot = field(8);
      scrip.PriceTick = field(9);
      scrip.DecimalLocator = field(10) === '0' ? '100' : field(10);
      return described(scrip, GetScripDescForMW);
    });
}

function described(scrip: fn_Scrip, describe: (scrip: fn_Scrip) => string): fn_Scrip {
  scrip.isIndex = scrip.InstrumentName.indexOf('IDX') > 0;
  scrip.MWSecurityDesc = describe(scrip);
  scrip.MWSecurityDescShort = scrip.MWSecurityDesc;
  return scrip;
}

/** Rights name the derivatives segments of an exchange; its spot segment goes with them. */
function derivativesOf(mappedSegment: MappedSegmentId): MappedSegmentId {
  return Number(GetSpotFutureSegmentId(String(mappedSegment)));
}

function isSegmentShown(mappedSegment: MappedSegmentId): boolean {
  const { CommonMethods, DeviceType } = Global;
  return (
    CommonMethods.IsAllowedClientFacility(DeviceType, mappedSegment) &&
    CommonMethods.IsMktDataAllowed(GetMarketSegmentID(mappedSegment))
  );
}
