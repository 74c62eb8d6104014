import { Constants } from '../Common/constants';
import { Global } from '../Common/Global';
import { numberOr, sameId } from '../Common/numbers';
import { callService } from '../Common/service';
import { plainField, recordOf, tagValues } from '../Common/text';
import { GetMappedMarketSegmentId } from '../Trading/helpers/segments';
import { readable } from '../Trading/positions/held';
import { DAILY, readPositions } from '../Trading/positions/readPositions';
import { type Balance, fn_Holding, type HoldingDetails, type Purchase } from './holding';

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
      [67, UserId],
      [397, UserCode],
      [396, GroupId],
      [5004, GroupCode],
      [31, ''],
      [5016, ManagerVersion],
      ['ISIN', ''],
      ['EA', 'COMBINED'],
      [465, deviceKind()],
      [5015, SITemplateId],
    ]),
  ];
  return `${parts.join('$')}/${user.QCToken}`;
}

export interface HoldingsPage {
  readonly records: readonly HoldingRecord[];
  readonly isLast: true;
  /** Only one of the two, the depository and the broker, has told what it knows. */
  readonly isPartial: boolean;
}

interface HoldingsReply {
  HoldingData?: DepositoryRecord[] | null;
  StockViewData?: StockRecord[] | null;
  DPBank?: { DPBank?: string }[] | null;
}

/** Nothing without an answer; the text of a refusal. */
export async function loadHoldings(): Promise<HoldingsPage | string | undefined> {
  const result = await callService(Global.URL_PGDPWCF, 'FetchMyHoldingDetails', CreateHoldingViewRequest());
  if (result.outcome !== 'reply') return undefined;
  const { ResponseStatus, ResponseString } = result.reply;
  if (!ResponseStatus) return ResponseString;
  const { HoldingData, StockViewData, DPBank } = JSON.parse(ResponseString || '{}') as HoldingsReply;
  const stock = StockViewData ?? [];
  const purchases = await purchasesOfToday(stock);
  const isBankless = DPBank?.[0]?.DPBank === 'SIB';
  const records = merged(HoldingData ?? [], stock).map((record) => ({
    ...record,
    isBankless,
    ...bought(purchases, record.stock),
  }));
  return { records, isLast: true, isPartial: Boolean(ResponseString) && !(HoldingData && StockViewData) };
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

export type Purchases = ReadonlyMap<string, Purchase>;

const placeOf = (segment: unknown, token: unknown) => `${Number(segment)} ${token}`;

/** Who has bought nothing today has none; the positions know what it cost. */
export async function purchasesOfToday(stocks: readonly StockRecord[]): Promise<Purchases> {
  const purchases = new Map<string, Purchase>();
  if (!stocks.some((stock) => numberOr(stock['5011'], 0) > 0)) return purchases;
  const positions = ((await readPositions(DAILY)) ?? []).flatMap(readable);
  for (const { Product_Type, PricedScrip, Buy_Qty, Buy_Value } of positions) {
    const place = placeOf(PricedScrip.MapMktSegId, PricedScrip.Token);
    // the position on all exchanges together comes before that on each
    if (Product_Type === Constants.C_S_PRODUCTTYPE_DELIVERY_TEXT && !purchases.has(place))
      purchases.set(place, { quantity: Buy_Qty, value: Buy_Value });
  }
  return purchases;
}

export function bought(purchases: Purchases, stock: StockRecord | undefined): { bought?: Purchase } {
  const purchase = stock && purchases.get(placeOf(stock['1'], stock['7']));
  return purchase ? { bought: purchase } : {};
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
