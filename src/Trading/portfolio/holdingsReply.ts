import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { numberOr, sameId } from '../../Common/numbers';
import { callService } from '../../Common/service';
import { soon } from '../../Common/soon';
import { plainField, recordOf, tagValues } from '../../Common/text';
import { GetInteropSettings } from '../exchange/interoperability';
import type { fn_NetPosition } from '../known/position';
import { DAILY, readPositions } from '../known/readPositions';
import { readable } from '../positions/held';
import { type fn_Scrip, sameScrip } from '../scrips/scrip';
import { isListedAs, learnIsins } from '../scrips/security';
import { GetMappedMarketSegmentId, isOfShares } from '../scrips/segments';
import { type Balance, fn_Holding, type HoldingDetails, type Purchase, scripOf } from './holdingValue';

/** A record of the stock view: its members are called by tags. */
export type StockRecord = Readonly<Record<string, unknown>>;

type DepositoryRecord = Readonly<Record<string, unknown>>;

/** What one row is made of: the depository's record, the broker's, or both. */
export interface HoldingRecord {
  readonly own?: DepositoryRecord;
  readonly stock?: StockRecord;
  /** Of that bank's clients the broker knows no depository account. */
  readonly isBankless?: boolean;
  readonly bought?: Purchase;
}

const CASH = [Constants.C_V_NSE_CASH, Constants.C_V_BSE_CASH, Constants.C_V_MSX_CASH];

export const deviceKind = (): string => (Global.applicationType === Global.TABLET ? '5' : '6');

function CreateHoldingViewRequest(): string {
  const user = Global.User;
  const { UserId, GroupId, UserCode, GroupCode, QuarnUser, LoginThruQuarn, SITemplateId, ManagerVersion } =
    user;
  const session = [QuarnUser, LoginThruQuarn, SITemplateId, ManagerVersion].map((value) => value ?? '');
  const segments = CASH.filter((segment) => Global.CommonMethods.IsLoginAllowed(segment));
  const parts = [
    recordOf([UserId, GroupId, ...session], '|'),
    recordOf(
      [
        ...[UserId, GroupId, UserCode, GroupCode, ...session],
        plainField(user.UserName ?? ''),
        'CALYRA',
        segments.map((segment) => GetMappedMarketSegmentId(segment)).join(','),
        '',
      ],
      '|',
    ),
    tagValues([
      ['userId', UserId],
      ['userCode', UserCode],
      ['groupId', GroupId],
      ['groupCode', GroupCode],
      ['text', ''],
      ['manager', ManagerVersion],
      ['ISIN', ''],
      ['EA', 'COMBINED'],
      ['isTablet', deviceKind()],
      ['template', SITemplateId],
    ]),
  ];
  return `${parts.join('$')}/${user.QCToken}`;
}

export interface HoldingsPage {
  readonly records: readonly HoldingRecord[];
  readonly isLast: true;
  /** What has not been told: of the shares either the depository's or the broker's, or what today's have cost. */
  readonly missing?: 'shares' | 'costs' | undefined;
}

interface HoldingsReply {
  HoldingData?: DepositoryRecord[] | null;
  StockViewData?: StockRecord[] | null;
  DPBank?: { DPBank?: string }[] | null;
}

/** Nothing without an answer; the text of a refusal. */
export async function loadHoldings(): Promise<HoldingsPage | string | undefined> {
  const [result, purchases] = await Promise.all([
    callService(Global.URL_PGDPWCF, 'FetchMyHoldingDetails', CreateHoldingViewRequest()),
    purchasesOfToday(),
  ]);
  if (result.outcome !== 'reply') return undefined;
  const { ResponseStatus, ResponseString } = result.reply;
  if (!ResponseStatus) return ResponseString;
  const { HoldingData, StockViewData, DPBank } = JSON.parse(ResponseString || '{}') as HoldingsReply;
  const isBankless = DPBank?.[0]?.DPBank === 'SIB';
  const stocks = StockViewData ?? [];
  const records = merged(HoldingData ?? [], stocks).map((record) => ({
    ...record,
    isBankless,
    ...bought(purchases, record.stock, stocks),
  }));
  const isPartial = Boolean(ResponseString) && !(HoldingData && StockViewData);
  return { records, isLast: true, missing: isPartial ? 'shares' : missingCosts(purchases) };
}

/** By ISIN, each record once: what lies with both, with the depository alone, and with the broker alone. */
function merged(
  holdings: readonly DepositoryRecord[],
  stocks: readonly StockRecord[],
): { own?: DepositoryRecord; stock?: StockRecord }[] {
  const isShown = ({ IsMatch }: Readonly<Record<string, unknown>>) => sameId(IsMatch ?? 0, 0);
  const left = new Set(stocks.filter(isShown));
  const byIsin = new Map<string, StockRecord[]>();
  for (const stock of left) {
    const isin = String(stock['5002'] ?? '');
    if (isin) byIsin.set(isin, [...(byIsin.get(isin) ?? []), stock]);
  }
  const rows = holdings.filter(isShown).map((own) => {
    const stock = byIsin.get(String(own['sISINNo'] ?? ''))?.shift();
    if (stock) left.delete(stock);
    return stock ? { own, stock } : { own };
  });
  const withBoth = rows.filter(({ stock }) => stock);
  const withOne = rows.filter(({ stock }) => !stock);
  return [...withBoth, ...withOne, ...Array.from(left, (stock) => ({ stock }))];
}

/** Of one share, on every exchange where it has been traded today. */
interface Traded extends Purchase {
  readonly listings: readonly fn_Scrip[];
}

interface Whole {
  quantity: number;
  value: number;
  readonly listings: fn_Scrip[];
  /** Products of which the position on all exchanges together has been counted. */
  readonly combined: Set<string>;
}

export type Purchases = readonly Traded[];

/**
 * What today's positions know of shares that are delivered. Who has sold as many has none in his holdings, and yet they
 * count: what is sold is the oldest. Nothing without an answer.
 */
export async function purchasesOfToday(): Promise<Purchases | undefined> {
  const wereCombined = Boolean(Global.boolInteropOnOffFlag);
  let positions = await readDelivered();
  // most days are without: only a purchase needs to know on which exchanges a share is the same
  if (positions?.length) await GetInteropSettings();
  if (Boolean(Global.boolInteropOnOffFlag) !== wereCombined) positions = await readDelivered();
  if (!positions) return undefined;
  await soon(learnIsins(positions.map(({ ScripDetail }) => ScripDetail)));
  const purchases: Whole[] = [];
  for (const position of positions) {
    const { Product_Type, Buy_Qty, Buy_Value } = position;
    const listings = listingsOf(position);
    const known = purchases.find((each) => listings.some((scrip) => isListedAs(each.listings, scrip)));
    const whole: Whole = known ?? { quantity: 0, value: 0, listings: [], combined: new Set() };
    if (!known) purchases.push(whole);
    whole.listings.push(...listings);
    // the position on all exchanges together comes before that on each
    if (whole.combined.has(Product_Type)) continue;
    if (position.IsCombined) whole.combined.add(Product_Type);
    whole.quantity += Buy_Qty;
    whole.value += Buy_Value;
  }
  return purchases;
}

/** Where it lies, and where it is priced. */
const listingsOf = ({ ScripDetail, PricedScrip }: fn_NetPosition): fn_Scrip[] =>
  sameScrip(ScripDetail.ScripDet, PricedScrip)
    ? [ScripDetail]
    : [ScripDetail, { ...ScripDetail, ScripDet: PricedScrip }];

/** A broker may call a future that is kept overnight by the name of a delivery. */
async function readDelivered(): Promise<fn_NetPosition[] | undefined> {
  const records = await readPositions(DAILY);
  const positions = records?.flatMap(readable);
  if (positions?.length === 0 && records!.length > 0) return undefined;
  const products = [Constants.C_S_PRODUCTTYPE_DELIVERY_TEXT, Constants.C_S_PRODUCTTYPE_MTF_TEXT];
  return positions?.filter(
    ({ Product_Type, SegmentId }) => isOfShares(SegmentId) && products.includes(Product_Type),
  );
}

export const missingCosts = (purchases: Purchases | undefined) => (purchases ? undefined : 'costs');

export function bought(
  purchases: Purchases | undefined,
  stock: StockRecord | undefined,
  stocks: readonly StockRecord[],
): { bought?: Purchase } {
  if (!stock) return {};
  const today = numberOr(stock['5011'], 0);
  if (!purchases) return today > 0 ? { bought: { quantity: today, value: undefined } } : {};
  if (purchases.length === 0) return {};
  const share = scripOf(stockDetails(stock));
  const purchase = purchases.find(({ listings }) => isListedAs(listings, share));
  if (!purchase) return {};
  // a broker may list a share exchange by exchange, each with what was bought there
  const isin = stock['5002'];
  if (!isin || stocks.every((other) => other === stock || other['5002'] !== isin))
    return { bought: purchase };
  const value = purchase.value && (purchase.value / purchase.quantity) * today;
  return { bought: { quantity: today, value } };
}

const quantity = (value: unknown): number => Math.trunc(numberOr(value, 0));

const NONE: Balance = { Avail: 0, Block: 0, Free: 0 };

/** Three neighbouring tags. */
const balance = (stock: StockRecord, tag: number): Balance => ({
  Avail: quantity(stock[tag]),
  Block: quantity(stock[tag + 1]),
  Free: quantity(stock[tag + 2]),
});

const stockDetails = (stock: StockRecord): HoldingDetails => ({
  ISIN: stock['5002'],
  ScripName: stock['5001'],
  segment: stock['1'],
  Token: stock['7'],
  LTP: stock['8'],
  ClosePrice: stock['76'],
  BuyAvgPrice: stock['5043'],
  DP: balance(stock, 5003),
  SAR: balance(stock, 5007),
  Today: balance(stock, 5011),
  Pool: balance(stock, 5030),
});

export function readHolding({ own, stock, isBankless, bought }: HoldingRecord): fn_Holding {
  const atBroker = stock && stockDetails(stock);
  if (!own) {
    if (!atBroker) throw new Error('A holding without a record');
    return new fn_Holding(isBankless ? { ...atBroker, DP: NONE } : atBroker, bought);
  }
  const price = numberOr(atBroker?.BuyAvgPrice, 0) || own['nHoldPrice'];
  const details = {
    ...(atBroker ?? { Pool: NONE, SAR: NONE, Today: NONE }),
    ISIN: own['sISINNo'],
    ScripName: own['sScripName'],
    segment: own['MktSegId'],
    Token: own['Token'],
    LTP: own['nLTP'],
    ClosePrice: own['ClosePrice'],
    BuyAvgPrice: price,
    // the depository calls free what it holds, and available what may leave it
    DP: {
      Avail: quantity(own['nFreeDPBalanceQty']),
      Block: quantity(own['nBlockedQty']),
      Free: quantity(own['nAvailDPBalanceQty']),
    },
  };
  return new fn_Holding(details, bought);
}
