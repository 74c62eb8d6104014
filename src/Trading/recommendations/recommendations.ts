import { alert } from '../../Common/alerts';
import { Global } from '../../Common/Global';
import { numberOr } from '../../Common/numbers';
import type { ListPage } from '../../Common/pagedList';
import type { MappedSegmentId } from '../../Common/segments';
import { callService, replyOf } from '../../Common/service';
import { device } from '../../device';
import { GetMarketSegmentID } from '../scrips/segments';
import type { Recommendation } from './terms';

/** One step of a recommendation, with terms of its own. What the server leaves out is missing. */
export interface fn_RecoChildVM {
  sRCId?: string | undefined;
  sFormattedReco?: string | undefined;
  dtEnteredTime?: string | undefined;
  sURL?: string | undefined;
  sPrice?: string | undefined;
  sSLPrice?: string | undefined;
  sSQPrice?: string | undefined;
  /** "1" buys, any other value sells; without one there is nothing to order. */
  sBuySell?: string | undefined;
  sSubTypeId?: string | undefined;
}

export interface fn_RecoVM {
  sRecoID: string;
  isLong: boolean;
  sScripDesc: string;
  nToken: string;
  /** Mapped. */
  nMktSegId: MappedSegmentId;
  recoChild: readonly fn_RecoChildVM[];
}

interface Row {
  sRecoId?: unknown;
  sScripDesc?: unknown;
  nToken?: unknown;
  nMarketSegmentId?: unknown;
  sRecoDetails?: unknown;
}

/** The attributes of each leg, under small letters. */
function readLegs(details: string): Record<string, string>[] {
  // addresses are written with a plain "&"
  const text = details.replace(/&(?!#?\w+;)/g, '&amp;');
  const document = new DOMParser().parseFromString(text, 'text/xml');
  return Array.from(document.getElementsByTagName('*'))
    .filter(({ localName }) => localName.toLowerCase() === 'recochild')
    .map(({ attributes }) =>
      Object.fromEntries(Array.from(attributes, ({ name, value }) => [name.toLowerCase(), value])),
    );
}

export function readRecommendation(row: Row): fn_RecoVM {
  const legs = readLegs(String(row.sRecoDetails ?? ''));
  const [first] = legs;
  if (!first) throw new Error(`Recommendation ${row.sRecoId} has no legs`);
  return {
    sRecoID: String(row.sRecoId ?? ''),
    isLong: first['slongshort'] === 'L',
    sScripDesc: String(row.sScripDesc ?? ''),
    nToken: String(row.nToken ?? ''),
    nMktSegId: numberOr(row.nMarketSegmentId, -1),
    recoChild: legs.map((leg) => ({
      sRCId: leg['srecoid'],
      sFormattedReco: leg['sformattedreco'],
      dtEnteredTime: leg['denteredtime'],
      sURL: leg['surl'],
      sPrice: leg['enteredprice'],
      sSLPrice: leg['slprice'],
      sSQPrice: leg['sqprice'],
      sBuySell: leg['nbuysell'],
      sSubTypeId: leg['subtypeid'],
    })),
  };
}

/** The broker's list of the day; nothing without an answer. */
export async function loadRecommendations(request: string): Promise<ListPage<Row> | undefined> {
  const reply = await replyOf(
    callService(Global.URL_TRADINGWCF, 'GetRecommendations', `${request}/${Global.User.QCToken}`),
  );
  if (!reply?.ResponseStatus) return undefined;
  const { ResponseString: text } = reply;
  const { Table = [] } = (text ? JSON.parse(text) : {}) as { Table?: readonly Row[] };
  return { records: Table, isLast: true };
}

/** What a leg advises; nothing where it names no side. */
export function adviceOf({ nMktSegId, nToken }: fn_RecoVM, leg: fn_RecoChildVM): Recommendation | undefined {
  const { C_S_ORDER_BUY_TEXT, C_S_ORDER_SELL_TEXT } = Global.Constants;
  if (!leg.sBuySell) return undefined;
  return {
    side: leg.sBuySell === '1' ? C_S_ORDER_BUY_TEXT : C_S_ORDER_SELL_TEXT,
    segment: String(GetMarketSegmentID(nMktSegId)),
    token: nToken,
    id: leg.sRCId ?? '',
    price: numberOr(leg.sPrice, 0) === 0 ? undefined : leg.sPrice,
  };
}

/** What the analysts have written about it. */
export function OpenLink(address: string): void {
  if (/^https?:\/\//i.test(address)) void device.pages.openOutside(address);
  else alert(address ? `URL not starts with (http/ https) : ${address}` : 'URL is blank!');
}
