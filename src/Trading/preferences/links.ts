import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { BrokerList } from '../../Services/brokerList';

export interface LinkRecord {
  LinkTitle: string;
  LinkAddress: string;
}

/** Brokers write "www.exchange.com", too, which by itself would be a page of this application. */
export const pageOf = (address: string): string =>
  address.trim() === '' || /^\w+:/.test(address) ? address : `https://${address}`;

/** Fetched once a run. */
const known: LinkRecord[] = [];

/** Pages of the exchanges that the broker recommends. */
export const exchangeLinks = (): BrokerList<LinkRecord> =>
  new BrokerList(
    known,
    ([LinkTitle = '', LinkAddress = '']) => ({ LinkTitle, LinkAddress: pageOf(LinkAddress) }),
    (replied, failed) => ScenaGlobal.MarketDataService.loadExchangeLinksDetails(replied, failed),
  );

export interface OfferRecord {
  sOfferName: string;
  sImgSource: string;
  LinkAddress: string;
  nDisplayPref: string;
}

/** What the broker offers now; who sees it depends on the login. */
export const offers = (): BrokerList<OfferRecord> =>
  new BrokerList(
    [],
    ([sOfferName = '', sImgSource = '', LinkAddress = '', nDisplayPref = '']) => ({
      sOfferName,
      sImgSource,
      LinkAddress: pageOf(LinkAddress),
      nDisplayPref,
    }),
    (replied, failed) => ScenaGlobal.MarketDataService.loadOfferDetails(replied, failed),
  );

/** "0" is for guests, "1" for clients, "2" for both. */
export const isMeant = ({ nDisplayPref }: OfferRecord): boolean =>
  nDisplayPref === '2' || nDisplayPref === (Global.User.QCToken === '' ? '0' : '1');

/** A page of the back office, where the client arrives logged in. Made at the tap: the session may be another by then. */
export function backOfficeAddress(link: string | number): string {
  const { UserId, GroupId, QCToken } = Global.User;
  const values = { UserID: UserId, GroupId, Key: QCToken, Link: link, Product: 'Lumo' };
  const query = Object.entries(values).map(([name, value]) => `${name}=${encodeURIComponent(value)}`);
  return `${Global.dConfigMaster['PEXA_TESSVAL_URL'] ?? ''}/BackOfficeforTessval.aspx?${query.join('&')}`;
}
