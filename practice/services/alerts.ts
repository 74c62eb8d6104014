/*
 * Keeps the price alerts of each world in one list and serves the calls that show and change them.
 * An alert is pending until a trade reaches it or its owner withdraws it, and it stays in the list
 * afterwards. Trades come in through the listener in desk, which stamps the reached alert and
 * pushes a message to its owner. The service methods see one account's alerts through ofClient,
 * and those that change an alert go through find, which yields pending ones only. Codes are
 * positions in FIGURES and OPERATORS, so the order of both tables is part of what clients send and
 * receive.
 */
import { readFields } from '../fields';
import { clockTime, dayMonthYear } from '../time';
import {
  type Account,
  type Call,
  type Fields,
  type Quote,
  type Reply,
  refusal,
  reply,
  type Scrip,
  type ServiceMethods,
  type World,
  worldPart,
} from '../types';

const TRADING = 'TradingJSONWCF.svc';

/** What an alert can watch or compare with, by its code; prices in the units of the scrip. */
const FIGURES: readonly (readonly [name: string, value: (quote: Quote) => number, isPrice?: true])[] = [
  ['Last Traded Price', ({ last }) => last, true],
  ['Bid Price', ({ bids }) => bids[0]?.price ?? 0, true],
  ['Offer Price', ({ asks }) => asks[0]?.price ?? 0, true],
  ['Last Traded Quantity', ({ lastQuantity }) => lastQuantity],
  ['Bid Quantity', ({ bids }) => bids[0]?.quantity ?? 0],
  ['Offer Quantity', ({ asks }) => asks[0]?.quantity ?? 0],
  ['Volume', ({ volume }) => volume],
  ['Value', ({ volume, average }) => volume * average, true],
  ['% Change', ({ last, close }) => (last / close - 1) * 100],
  ['Average Traded Price', ({ average }) => average, true],
  ['Open Interest', ({ openInterest }) => openInterest],
  ['Open Interest % Change', () => 0],
  ['Previous Close', ({ close }) => close, true],
  ['High', ({ high }) => high, true],
  ['Previous High', ({ close }) => close * 1.01, true],
  ['Low', ({ low }) => low, true],
  ['Previous Low', ({ close }) => close * 0.99, true],
  ['Open Price', ({ open }) => open, true],
  ['Previous Open', ({ close }) => close, true],
  ['Previous Volume', ({ volume }) => volume],
  ['Previous Value', ({ volume, close }) => volume * close, true],
  ['52Week Low/Life Time Low', ({ yearLow }) => yearLow, true],
  ['52Week High/Life Time High', ({ yearHigh }) => yearHigh, true],
  ['Previous OI', ({ openInterest }) => openInterest],
];
/**
 * One past the last position in FIGURES, which run from 0 to 23. A figure added at the end would
 * take this code, so the two must change together.
 */
const USE_VALUE = 24;

/** Messages say less than the log: "LTP >= 100", without a name. */
const SHORT_NAMES: Record<string, string | undefined> = { 'Last Traded Price': 'LTP' };

/**
 * The position is the code: start relies on 2 being ">" and 3 being "<". Another order would
 * change the meaning of alerts already set.
 */
const OPERATORS: readonly (readonly [sign: string, holds: (one: number, other: number) => boolean])[] = [
  ['>=', (one, other) => one >= other],
  ['<=', (one, other) => one <= other],
  ['>', (one, other) => one > other],
  ['<', (one, other) => one < other],
  ['=', (one, other) => one === other],
];

interface Alert {
  id: number;
  account: Account;
  scrip: Scrip;
  watched: number;
  operator: number;
  compared: number;
  /**
   * As the client sent it, in whole currency and not in units of the scrip; read only when
   * compared is USE_VALUE.
   */
  value: string;
  remark: string;
  isKept: boolean;
  modes: string;
  setAt: number;
  /**
   * Set once, in milliseconds; undefined while the alert still waits.
   */
  reachedAt: number | undefined;
  /** Withdrawn by its owner. */
  isGone: boolean;
}

/**
 * A fixed price gets two decimals, any other figure stays as typed: codes 0, 2 and 24 with "120.5"
 * give "Last Traded Price > 120.50", while "5000" for the volume stays "5000".
 */
const conditionOf = ({ watched, operator, compared, value }: Alert) =>
  [
    FIGURES[watched]?.[0],
    OPERATORS[operator]?.[0],
    compared === USE_VALUE
      ? FIGURES[watched]?.[2]
        ? Number(value).toFixed(2)
        : value
      : FIGURES[compared]?.[0],
  ].join(' ');

/**
 * Number drops trailing zeros, so "100.00" reads "LTP > 100". Both codes must lie within FIGURES,
 * as short reads the entry without a check.
 */
function messageOf({ watched, operator, compared, value }: Alert): string {
  const short = (code: number) => SHORT_NAMES[FIGURES[code]![0]] ?? FIGURES[code]![0];
  const limit = compared === USE_VALUE ? Number(value) : short(compared);
  return `${short(watched)} ${OPERATORS[operator]?.[0]} ${limit}`;
}

/** Every combination has a number, as the server's engine wants them named. */
const predefinedId = (watched: number, operator: number, compared: number) =>
  watched * 1000 + operator * 100 + compared;

/**
 * Prices are divided by the locator to compare with a typed value: 24550 with a locator of 100
 * becomes 245.5 and meets "245.50". Quantities and percentages are taken as they are. A value that
 * is not a number makes every comparison false, and so does an unknown operator.
 */
function isReached({ scrip, watched, operator, compared, value }: Alert, quote: Quote): boolean {
  const figure = (code: number) => {
    const [, read, isPrice] = FIGURES[code]!;
    return read(quote) / (isPrice ? scrip.locator : 1);
  };
  const other = compared === USE_VALUE ? Number(value) : figure(compared);
  return OPERATORS[operator]?.[1](figure(watched), other) ?? false;
}

/** All alerts of one broker. Each trade of a scrip is held against those on it. */
const desk = worldPart((world) => {
  // Nothing is ever taken out, because the counts and the log still need reached and withdrawn
  // alerts.
  const alerts: Alert[] = [];
  let lastId = 1000;
  const add = (alert: Omit<Alert, 'id' | 'reachedAt' | 'isGone'>) => {
    alerts.push({ ...alert, id: ++lastId, reachedAt: undefined, isGone: false });
    // The stored object itself, so that start can still mark it as reached or gone.
    return alerts.at(-1)!;
  };
  world.onTrade((scrip, quote) => {
    for (const alert of alerts) {
      // Scrips are compared by identity. An alert with reachedAt set is skipped, so it fires once
      // even if later trades meet it too.
      if (alert.scrip !== scrip || alert.isGone || alert.reachedAt || !isReached(alert, quote)) continue;
      alert.reachedAt = world.now();
      const id = predefinedId(alert.watched, alert.operator, alert.compared);
      // Text, modes and number are parted by "@", as in "LTP > 100@8@224".
      world.push(
        `64=907|325=NESPERALERT|19=${messageOf(alert)}@${alert.modes}@${id}`,
        'interactive',
        alert.account.userId,
      );
    }
  });
  const account = world.accounts[0];
  const shares = world.scrips.filter(({ segment }) => segment === 1);
  // The limit comes from the previous close: 245000 units at a locator of 100 and a factor of 1.15
  // give "2817.50". A factor above 1 waits for a rise, any other for a fall.
  const start = (place: number, factor: number, remark: string) => {
    const scrip = shares[place]!;
    const value = ((world.quote(scrip).close * factor) / scrip.locator).toFixed(2);
    return add({
      ...{ account: account!, scrip, watched: 0, operator: factor > 1 ? 2 : 3, compared: USE_VALUE },
      ...{ value, remark, isKept: true, modes: '8', setAt: world.now() - 86_400_000 },
    });
  };
  // The check keeps the unchecked places 0 to 3 within the list. The samples show each state:
  // three pending, one reached an hour ago, one withdrawn.
  if (account && shares.length > 4) {
    start(0, 1.15, 'SELL HALF');
    start(0, 0.85, '');
    start(1, 1.18, '');
    start(2, 1.01, 'LOOK AGAIN').reachedAt = world.now() - 3_600_000;
    start(3, 1.2, '').isGone = true;
  }
  return { alerts, add };
});

/**
 * The array is new, so log may sort it without disturbing the desk, but the alerts in it are the
 * desk's own and changes to them last.
 */
const ofClient = (world: World, account: Account) =>
  desk(world).alerts.filter((alert) => alert.account === account);
const isPending = ({ reachedAt, isGone }: Alert) => !reachedAt && !isGone;

/** All price alerts, then the active, cancelled and triggered ones. */
export function alertCounts(world: World, account: Account): readonly number[] {
  // No alert is both reached and withdrawn, so the last three numbers add up to the first.
  const alerts = ofClient(world, account);
  return [
    alerts.length,
    alerts.filter(isPending).length,
    alerts.filter(({ isGone }) => isGone).length,
    alerts.filter(({ reachedAt }) => reachedAt).length,
  ];
}

/**
 * Calls without a session are refused before the method runs, so each method can count on an
 * account.
 */
const forClient =
  (method: (account: Account, call: Call) => Reply) =>
  (call: Call): Reply =>
    call.session ? method(call.session.account, call) : refusal('', { ResponseCode: '109' });

function list(account: Account, { world }: Call) {
  const AlertData = ofClient(world, account)
    .filter(isPending)
    .map((alert) => ({
      nToken: Number(alert.scrip.token),
      nMarketSegmentId: alert.scrip.mappedSegment,
      bParam1: alert.watched,
      bOperator: alert.operator,
      bParam2: alert.compared,
      fVal1: Number(alert.value) || 0,
      nGTC: alert.isKept ? 1 : 0,
      GTC: alert.isKept ? 'Yes' : 'No',
      pRemarks: alert.remark,
      nMessageBox: Number(alert.modes),
      'Alert Condition': conditionOf(alert),
      fDecimals: alert.scrip.locator,
      nTriggered: 0,
      pInstrumentName: alert.scrip.instrument,
      pSymbol: alert.scrip.symbol,
      QueryStampId: alert.id,
      PredefinedId: predefinedId(alert.watched, alert.operator, alert.compared),
    }));
  return reply(JSON.stringify({ AlertData }));
}

const timeText = (at: number) => `${dayMonthYear(at)} ${clockTime(at)}`;

/**
 * Newest first; the filter has left only alerts with a reachedAt, which the sort and the texts
 * rely on.
 */
function log(account: Account, { world }: Call) {
  const AlertsLog = ofClient(world, account)
    .filter(({ reachedAt }) => reachedAt)
    .sort((one, other) => other.reachedAt! - one.reachedAt!)
    .map((alert) => ({
      'Set Time': timeText(alert.setAt),
      'Alert Condition': conditionOf(alert),
      'Scrip Description': alert.scrip.symbol,
      'Triggered Time': timeText(alert.reachedAt!),
      Remarks: alert.remark,
      Token: alert.scrip.token,
      MarketSegmentID: alert.scrip.mappedSegment,
    }));
  return reply(JSON.stringify({ AlertsLog }));
}

/**
 * Only the first 12 figures can be watched, but each can be compared with all 24 or a value: 12 ×
 * 5 × 25 makes 1500 rows, numbered from 0 to 11424.
 */
function conditions() {
  const dtRows = FIGURES.slice(0, 12).flatMap((_, watched) =>
    OPERATORS.flatMap((__, operator) =>
      [...FIGURES.keys(), USE_VALUE].map((compared) => ({
        dtCells: Object.entries({
          nPredefinedId: predefinedId(watched, operator, compared),
          bParam1: watched,
          bOperator: operator,
          bParam2: compared,
        }).map(([CellId, CellValue]) => ({ CellId, CellValue })),
      })),
    ),
  );
  return reply('', { ResponseObject: JSON.stringify({ dtRows }) });
}

/**
 * The previous high and low are put 1% above and below the close, as in FIGURES: 2450 gives 2474.5
 * and 2425.5. An unknown scrip gets an empty list, not a refusal.
 */
function dayBefore({ fields, world }: Call) {
  const scrip = world.scripOfMapped(fields['1'], fields['7']);
  if (!scrip) return reply(JSON.stringify({ BhavCopyData: [] }));
  const { close, volume, yearHigh, yearLow, openInterest } = world.quote(scrip);
  const rupees = (price: number) => price / scrip.locator;
  const day = {
    PrevOpen: rupees(close),
    PrevHigh: rupees(close * 1.01),
    PrevLow: rupees(close * 0.99),
    PrevClose: rupees(close),
    PrevVolume: volume,
    PrevValue: volume * rupees(close),
    FiftyTwoWeekHigh: rupees(yearHigh),
    FiftyTwoWeekLow: rupees(yearLow),
    PrevOpenInterest: openInterest,
  };
  return reply(JSON.stringify({ BhavCopyData: [day] }));
}

const termsOf = (fields: Fields) => ({
  watched: Number(fields['Param1']),
  operator: Number(fields['Operator']),
  compared: Number(fields['Param2']),
  value: fields['Use Value'] ?? '',
  remark: fields['1003'] ?? '',
  isKept: fields['GTC'] === '1',
  modes: fields['Modes Allowed'] ?? '8',
});

function add(account: Account, { fields, world }: Call) {
  const scrip = world.scripOfMapped(fields['1'], fields['7']);
  const terms = termsOf(fields);
  // The number must agree with the three codes, compared as text: 0, 2 and 24 need exactly "224".
  const isKnown =
    fields['PredefinedId'] === String(predefinedId(terms.watched, terms.operator, terms.compared));
  if (!scrip || !isKnown) return refusal('');
  desk(world).add({ ...terms, account, scrip, setAt: world.now() });
  return reply('');
}

/**
 * Reached and withdrawn alerts are not found, so they can't be changed or withdrawn again.
 */
const find = (account: Account, world: World, id: string | undefined) =>
  ofClient(world, account).find((alert) => isPending(alert) && String(alert.id) === id);

function update(account: Account, { fields, world }: Call) {
  const alert = find(account, world, fields['QueryStampId']);
  if (!alert) return refusal('');
  // Replaces all terms at once: a field left out falls back to its default instead of keeping the
  // old term. Id, scrip and setAt stay.
  Object.assign(alert, termsOf(fields));
  return reply('');
}

function remove(account: Account, { fields, world }: Call) {
  const alert = find(account, world, fields['QueryStampId']);
  if (!alert) return refusal('');
  alert.isGone = true;
  return reply('');
}

function removeSeveral(account: Account, { text, world }: Call) {
  // Records stand after the first "#", parted by "$"; without a "#" there are none.
  const records = (text.split('#')[1] ?? '').split('$').filter((record) => record !== '');
  // The filter also withdraws as it goes. An id repeated in one request is no longer pending the
  // second time, so only its first record is in the answer.
  const gone = records.filter((record) => {
    const alert = find(account, world, readFields(record)['QueryStampId']);
    if (alert) alert.isGone = true;
    return alert;
  });
  return gone.length === 0 ? refusal('') : reply(JSON.stringify(gone.join('$')));
}

export const methods: ServiceMethods = {
  [`${TRADING}/GetAlertDataForApp`]: forClient(list),
  [`${TRADING}/GetAlertsLogForApps`]: forClient(log),
  [`${TRADING}/GetAlertConditions`]: forClient(conditions),
  [`${TRADING}/GetBhavCopyData`]: forClient((_, call) => dayBefore(call)),
  [`${TRADING}/AddAlert`]: forClient(add),
  [`${TRADING}/UpdateAlert`]: forClient(update),
  [`${TRADING}/DeleteAlert`]: forClient(remove),
  [`${TRADING}/DeleteAlerts`]: forClient(removeSeveral),
};
