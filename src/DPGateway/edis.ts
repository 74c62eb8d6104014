import type { ReplyHandler } from '../Common/CommonMethods';
import { ofClient } from '../Common/clientFields';
import { Constants } from '../Common/constants';
import { guarded } from '../Common/failures';
import { Global } from '../Common/Global';
import { numberOr } from '../Common/numbers';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { isOfShares, type MappedSegmentId, type SegmentId } from '../Common/segments';
import { callApart } from '../Common/service';
import { recordOf, tagValues } from '../Common/text';
import { ask, type FailureHandler, SOURCE } from '../Trading/asking';
import type { Id } from '../Trading/scrips/scrip';

/**
 * A client without power of attorney authorises every delivery out of the depository account at the
 * depository itself, before the sell order goes out.
 */
export interface DepositoryAccount {
  /** DP id, "#", client id. */
  ClientBenfId: string;
  /** "CDSL" or "NSDL". */
  Depository: string;
  DPBankId?: string;
  /** The depository's authorisation page. */
  URL: string;
  /** The scrip that is being sold. */
  ISIN: string;
  QuantityToHold: Id;
  SecurityDescription: string;
}

export interface HoldingToAuthorise {
  sISINCode: string;
  nEDISQty: Id;
  sSecurityDesc: string;
}

export interface AuthorisedHolding {
  sISINCode: string;
  Quantity: Id;
}

/** Whether an order must be authorised first, and for how many shares. */
export function CheckForEDISFlag(
  segmentId: Id<SegmentId>,
  product: string,
  operation: string,
  modify: boolean,
  oldQuantity: Id,
  quantity: Id,
): [needed: boolean, quantity: number] {
  const bank = Global.User.DPDetails?.[0]?.['DPBankId'];
  if (bank === undefined || bank === null || bank === 'SIB') return [false, 0];
  // a broker may call what is kept overnight by one name on shares and on futures
  const isDelivery =
    isOfShares(segmentId) &&
    [Constants.C_S_PRODUCTTYPE_DELIVERY_TEXT, Constants.C_S_PRODUCTTYPE_AMO_DELIVERY_TEXT].includes(product);
  if (!product || operation !== 'SELL' || !isDelivery || Global.User.UserPOA) return [false, 0];
  const wanted = numberOr(quantity, 0);
  if (!modify) return [true, wanted];
  const more = wanted - numberOr(oldQuantity, 0);
  return more < 0 ? [false, 0] : [true, more];
}

export function CreateReqDPBankClntBenefList(
  quantity: Id,
  mappedSegmentId: Id<MappedSegmentId>,
  token: Id,
  depository: string,
  summarySegmentId: Id<MappedSegmentId>,
): string {
  const user = Global.User;
  return tagValues([
    ...ofClient('userId', 'groupId'),
    ['quarnUser', user.QuarnUser],
    ['throughQuarn', user.LoginThruQuarn],
    ...ofClient('template', 'manager'),
    ['soldQuantity', quantity],
    ['userCode', user.UserCode],
    ['segment', mappedSegmentId],
    ['token', token],
    ['depository', depository],
    ['summarySegment', summarySegmentId],
  ]);
}

/** Asks what the depository must be told about a scrip. The loader is up until the outcome. */
export function FetchEDISDetails(
  quantity: Id,
  mappedSegmentId: Id<MappedSegmentId>,
  token: Id,
  depository: string,
  summarySegmentId: Id<MappedSegmentId>,
  replied: ReplyHandler,
  failed?: FailureHandler,
): void {
  const request = CreateReqDPBankClntBenefList(
    quantity,
    mappedSegmentId,
    token,
    depository,
    summarySegmentId,
  );
  ScenaGlobal.Progress.showLoader();
  void ask(
    Global.URL_TRADINGWCF,
    'FetchEDISDetails',
    `${request}/${Global.User.QCToken}`,
    (reply) => {
      ScenaGlobal.Progress.hideLoader();
      replied(reply);
    },
    (outcome) => {
      ScenaGlobal.Progress.hideLoader();
      failed?.(outcome);
    },
  );
}

/** Asks for the client's depository accounts: `Table1` of the reply, lowest `nPriority` first choice. */
export function GetDPDetailsForEDIS(replied: ReplyHandler, failed?: FailureHandler): void {
  const user = Global.User;
  const brokerHoldsDeliveries = user.DPAutoHold === 'ON' && user.isDPMapped === true;
  const request = recordOf(
    [
      user.UserId,
      user.GroupId,
      user.QuarnUser,
      user.LoginThruQuarn,
      user.SITemplateId,
      user.ManagerVersion,
      brokerHoldsDeliveries,
    ],
    '|',
  );
  void ask(Global.URL_PGDPWCF, 'getDPDetailsForEDIS', request, replied, failed);
}

/** Records what the depository has authorised. A copy would count as well. */
export function UpdateEDISDPHolding(
  holdings: readonly AuthorisedHolding[],
  replied: ReplyHandler,
  failed?: FailureHandler,
): void {
  const user = Global.User;
  const client = tagValues(ofClient('userId', 'groupId', 'userCode', 'template'));
  const rows = holdings.map((holding) => recordOf([holding.sISINCode, holding.Quantity], '|')).join('$');
  void ask(
    Global.URL_TRADINGWCF,
    'UpdateEDISDPHolding',
    `${client}#${rows}/${user.QCToken}`,
    replied,
    failed,
    callApart,
  );
}

/** The two ids of an account as its depository wants them. */
export function FindDPAndClientID(
  beneficiaryId: string | undefined,
  depository: string,
): [dpId: Id, clientId: Id] {
  if (!beneficiaryId) return [0, 0];
  const split = beneficiaryId.indexOf('#');
  const dpId = beneficiaryId.slice(0, Math.max(0, split));
  if (depository !== 'CDSL') return [dpId, beneficiaryId.slice(split + 1)];
  return [dpId.padStart(6, '0').slice(-6), beneficiaryId.replace(/[^\w\s]/g, '')];
}

/**
 * Address of the depository's authorisation page. The page reads one Base64 text of name=value pairs in
 * this order, without escapes; "$" stands in for "&", which would end a pair.
 */
export function GenerateEDISUrl(
  details: { DPDetails: readonly DepositoryAccount[] },
  exchange: string,
  instrument: string,
  segmentId: Id<SegmentId | MappedSegmentId>,
  holdings: readonly HoldingToAuthorise[] = [],
): string {
  return guarded('_self.GenerateEDISUrl', SOURCE, '', () => {
    const account = details.DPDetails[0];
    if (!account) throw new Error('No depository account');
    const scrips = scripDetails(account, holdings);
    const [dpId, clientId] = FindDPAndClientID(account.ClientBenfId, account.Depository);
    const user = Global.User;
    const pairs: [name: string, value: Id][] = [
      ['userCode', user.UserCode],
      ['managerIP', user.ManagerIP],
      ['sessionID', user.QCToken],
      ['channel', 'MOB'],
      ['isin', account.ISIN],
      ['isinName', account.SecurityDescription],
      ['exchangeCd', exchange],
      ['product', '1'],
      ['instrument', instrument === 'EQUITIES' ? 'Equity' : instrument],
      ['quantity', account.QuantityToHold],
      ['dpId', dpId],
      ['clientId', clientId],
      ['depository', account.Depository],
      ['productcode', 'CALYRA Mobile'],
      ['MarketSegId', segmentId],
      ['ScripDetails', scrips],
      ['userId', user.UserId],
      ['groupId', user.GroupId],
    ];
    logRequest(account.URL, pairs);
    const query = pairs.map(([name, value]) => `${name}=${value}`).join('&');
    return `${account.URL}?enct=${Global.CommonMethods.EncodeToBase64(query)}`;
  });
}

/** A name with a quotation mark would end there for the page, and the list with it. The ISIN tells what is meant. */
function scripDetails(account: DepositoryAccount, holdings: readonly HoldingToAuthorise[]): string {
  const item = (isin: string, quantity: Id, name: string) =>
    `{ISIN:'${isin.trim()}',Quantity:${quantity},ISINName:'${name.replace(/['\\]/g, '').trim()}'}`;
  const items =
    holdings.length > 0
      ? holdings.map((row) => item(row.sISINCode, row.nEDISQty, row.sSecurityDesc))
      : [item(account.ISIN, account.QuantityToHold, account.SecurityDescription)];
  return `[${items.join(',')}]`.replaceAll('&', '$');
}

/** The broker follows authorisations in its log; the session token stays out of it. */
function logRequest(url: string, pairs: readonly (readonly [name: string, value: Id])[]): void {
  const line = pairs
    .filter(([name]) => name !== 'sessionID')
    .map(([name, value]) => `${name}-${name === 'ScripDetails' ? String(value).replace(':', '-') : value}`)
    .join('&');
  Global.LogManager?.WriteLog(`EDIS Req: ${url}?${line}`, '_self.GenerateEDISUrl', SOURCE, '');
}
