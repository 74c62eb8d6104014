import { alert } from '../../Common/alerts';
import { hideBusy, whileBusy } from '../../Common/busy';
import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { numberOr } from '../../Common/numbers';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { callService } from '../../Common/service';
import { plainField, recordOf } from '../../Common/text';
import { scripOrderText } from '../order/orderEntryText';
import { readQuotedScrip } from '../quote/scripRecord';
import type { fn_Scrip } from '../scrips/scrip';
import { hasOtherIsin, learnListings, listingOf } from '../scrips/security';
import { GetMarketSegmentID } from '../scrips/segments';
import type { fn_Holding } from './holdingValue';

export type Side = 'BUY' | 'SELL';

const NO_DETAILS = 'Script details not available';

const COMPANY_FIELD = 7;
const SEGMENT_FIELD = 25;

/** What an order needs to know of a share; a list of holdings has no more than its name. */
async function recordOfName({ ScripName, ScripDetail }: fn_Holding): Promise<fn_Scrip | undefined> {
  const { UserId, GroupId, GroupCode, ManagerVersion, QuarnUser, LoginThruQuarn, SITemplateId } = Global.User;
  const client = [UserId, GroupId, GroupCode, ManagerVersion, QuarnUser, LoginThruQuarn, SITemplateId];
  // a server that looks for names finds "AB/CD LTD" by its beginning
  const name = plainField(ScripName.split('/', 1)[0]!.trim());
  const asked = [name, 'EQUITY', 'CASH', ScripDetail.ScripDet.Token];
  const request = recordOf([...client.map((value) => value ?? ''), ...asked], '|');
  const result = await callService(Global.URL_TRADINGWCF, 'GetScripDetailsCalyra', request);
  if (result.outcome !== 'reply') return undefined;
  const text = result.reply.ResponseString;
  const fields = text.split('|');
  const segment = GetMarketSegmentID(numberOr(fields[SEGMENT_FIELD], -1));
  const scrip = segment > 0 ? readQuotedScrip(text, segment) : undefined;
  return scrip && Object.assign(scrip, { SecurityDesc: fields[COMPANY_FIELD] });
}

const beginningOf = (name: string): string => name.trim().split(/\s/, 1)[0]!.toUpperCase();

/** A depository may write the name of the company in full, in its own way. */
const isNamedAs = ({ Symbol: name, SecurityDesc: company }: fn_Scrip, held: fn_Scrip): boolean =>
  ['', beginningOf(name), beginningOf(company)].includes(beginningOf(held.Symbol));

/** For some days a depository still names the ISIN of before; a bond has a token of its own. */
const isSplit = (found: fn_Scrip, held: fn_Scrip): boolean =>
  String(found.ScripDet.Token) === String(held.ScripDet.Token) && isNamedAs(found, held);

/** A name may be that of a share and of its bond: what he holds is told by its ISIN. */
async function GetScripDetails(holding: fn_Holding): Promise<fn_Scrip | undefined> {
  const { ScripDetail } = holding;
  const found = await recordOfName(holding);
  if (!found || !hasOtherIsin(found, ScripDetail) || isSplit(found, ScripDetail)) return found;
  await learnListings([ScripDetail]);
  return listingOf(ScripDetail);
}

/** Opens order entry for a holding. An answer that comes when the client has gone on opens nothing. */
export class HoldingOrders {
  private asked = 0;
  private isAsking = false;

  async open(holding: fn_Holding, side: Side, quantity: number): Promise<void> {
    if (!holding.isListed) return alert(NO_DETAILS);
    const question = ++this.asked;
    this.isAsking = true;
    const scrip = await whileBusy(GetScripDetails(holding));
    if (question !== this.asked) return;
    this.isAsking = false;
    if (ScenaGlobal.State.isCovered) return;
    if (!scrip) return alert(NO_DETAILS);
    const isSale = side === 'SELL';
    const order = scripOrderText(scrip, {
      BuySell: side,
      Qty: isSale ? quantity : 1,
      ProductType: isSale ? Constants.C_S_PRODUCTTYPE_DELIVERY_TEXT : '',
      PageSource: isSale ? Constants.C_V_STOCKVIEW_PAGENO : '',
      LTP: Number(holding.LTP) > 0 ? holding.LTP : '',
    });
    await ScenaGlobal.State.openWith('Main.OrderEntry', order);
  }

  /** He looks at something else now. */
  drop(): void {
    this.asked++;
    if (this.isAsking) hideBusy();
    this.isAsking = false;
  }
}
