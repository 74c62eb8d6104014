import { seededRandom, seedOf } from '../random';
import { compressedBytes } from '../records';
import { DAY_MS, fromWallClock, serverSeconds, wallClock } from '../time';
import { type Call, refusal, reply, type Scrip, type ServiceMethods, type Texts, type World } from '../types';

const MINUTE = 60_000;
/** Trading opens at a quarter past nine, and is open so long. */
const OPENING = 555 * MINUTE;
const DAY_MINUTES = 375;
/** Five years; a contract is listed for three months before it expires. */
const MOST_DAYS = 1300;
const CONTRACT_DAYS = 62;

/** Prices in units of the scrip. */
interface Bar {
  at: number;
  open: number;
  high: number;
  low: number;
  close: number;
  volume: number;
}

const two = (value: number) => String(value).padStart(2, '0');

/** As the exchanges' clocks show it, without a zone. */
function barTime(ms: number): string {
  const { year, month, day, hour, minute } = wallClock(ms);
  return `${year}-${two(month)}-${two(day)}T${two(hour)}:${two(minute)}:00`;
}

const midnight = (ms: number) => {
  const { year, month, day } = wallClock(ms);
  return fromWallClock(year, month, day);
};

/** The same midnight, or that of the Friday before. */
function tradingDay(ms: number): number {
  const { weekday } = wallClock(ms);
  return ms - (weekday === 0 ? 2 : weekday === 6 ? 1 : 0) * DAY_MS;
}

/** The opening of the last day on which there was trading, and how many of its minutes have passed. */
function session(now: number): { opening: number; passed: number } {
  const today = midnight(now);
  const isBefore = now < today + OPENING + 5 * MINUTE;
  const opening = tradingDay(isBefore ? today - DAY_MS : today) + OPENING;
  return { opening, passed: Math.min(DAY_MINUTES, Math.floor((now - opening) / MINUTE)) };
}

const toTick = (price: number, { tick }: Scrip) => Math.max(tick, Math.round(price / tick) * tick);

const randomOf = (scrip: Scrip, day: number) =>
  seededRandom(seedOf(`${scrip.segment}/${scrip.token}`, Math.round(day / MINUTE)));

/** A walk from the day's first price to the last one, between its lowest and its highest. Volumes add up. */
function minutesOf(world: World, scrip: Scrip, interval: number): Bar[] {
  const { open, high, low, last, volume } = world.quote(scrip);
  const { opening, passed } = session(world.now());
  const count = Math.max(2, Math.floor(passed / interval));
  const random = randomOf(scrip, opening);
  const steps = Array.from({ length: count }, () => random() - 0.5);
  const end = steps.reduce((sum, step) => sum + step, 0);
  const reach = ((high - low) * 2) / Math.sqrt(count);
  // most is traded in the first and the last hour
  const traded = steps.map(
    (_, position) => random() ** 2 * (1.3 + Math.cos((2 * Math.PI * position) / count)),
  );
  const quantity = volume / traded.reduce((sum, each) => sum + each, 0);
  const within = (price: number) => toTick(Math.min(high, Math.max(low, price)), scrip);
  let wander = 0;
  let soFar = 0;
  let before = open;
  return steps.map((step, position) => {
    wander += step;
    soFar += traded[position]! * quantity;
    const share = (position + 1) / count;
    const close =
      position === count - 1 ? last : within(open + (last - open) * share + (wander - end * share) * reach);
    const tail = Math.abs(step) * reach * 0.4;
    const bar = {
      at: opening + position * interval * MINUTE,
      open: before,
      high: within(Math.max(before, close) + tail),
      low: within(Math.min(before, close) - tail),
      close,
      volume: Math.round(soFar),
    };
    before = close;
    return bar;
  });
}

/** The days before today's, back from yesterday's close, the newest first. */
function daysOf(world: World, scrip: Scrip): Bar[] {
  const quote = world.quote(scrip);
  const isIndex = scrip.instrument === 'INDEX';
  const days: Bar[] = [];
  let close = quote.close;
  let day = tradingDay(midnight(session(world.now()).opening) - DAY_MS);
  for (let left = scrip.expiry ? CONTRACT_DAYS : MOST_DAYS; left > 0; left--) {
    const random = randomOf(scrip, day);
    // what has gone far from today's price comes back to it
    const pull = Math.log(quote.close / close) * 0.01;
    const before = toTick(close * Math.exp((random() - 0.51) * 0.045 + pull), scrip);
    const open = toTick(before + (close - before) * random() * 0.4, scrip);
    days.push({
      at: day,
      open,
      high: toTick(Math.max(open, close) * (1 + random() * 0.01), scrip),
      low: toTick(Math.min(open, close) * (1 - random() * 0.01), scrip),
      close,
      volume: isIndex ? 0 : scrip.lot * Math.floor(500 + random() * 90_000),
    });
    close = before;
    day = tradingDay(day - DAY_MS);
  }
  return days;
}

/** Digits travel as letters, and "00" as one sign. */
const packed = (text: string) =>
  text.replaceAll('00', ';').replace(/\d/g, (digit) => 'abcdefghij'[Number(digit)]!);

function history({ fields, world }: Call, scrip: Scrip): string {
  const { open, high, low, last, volume } = world.quote(scrip);
  const wanted = Number(fields['24']) || MOST_DAYS;
  const lines = daysOf(world, scrip)
    .slice(0, wanted - 1)
    .reverse()
    .map((day) => {
      const figures = [day.open, day.high - day.open, day.open - day.low, day.close - day.low, day.volume];
      // stamped when trading closed
      return `${serverSeconds(day.at + OPENING + DAY_MINUTES * MINUTE)}=${figures.join(',')}\r\n`;
    });
  const { opening, passed } = session(world.now());
  const today = [serverSeconds(opening + passed * MINUTE), open, high, low, last, volume];
  return `${packed(lines.join(''))}IntradayTick${today.join('|')}\r\n`;
}

const INTRADAY = '1';

export const configuration: Texts = { HistoricChartWithIntradayTick: 'ON' };

export const methods: ServiceMethods = {
  'TradingJSONWCF.svc/GetChartDataApps': (call) => {
    const { fields, world } = call;
    const scrip = world.scripOfMapped(fields['1'], fields['7']);
    if (!scrip) return refusal();
    if (fields['22'] !== INTRADAY) return reply('', { ByteData: compressedBytes(history(call, scrip)) });
    const bars = minutesOf(world, scrip, Number(fields['26']) || 1).map((bar) => ({
      Date: barTime(bar.at),
      Open: bar.open / scrip.locator,
      High: bar.high / scrip.locator,
      Low: bar.low / scrip.locator,
      Close: bar.close / scrip.locator,
      Volume: bar.volume,
    }));
    return reply('', { ByteData: compressedBytes(JSON.stringify(bars)) });
  },
  'TradingJSONWCF.svc/GetChartMultiTokenDataApps': ({ fields, world }) => {
    const asked = (fields['7'] ?? '').split('$').flatMap((entry) => {
      const [segment, token] = entry.split(',');
      return world.scripOfMapped(segment, token) ?? [];
    });
    const interval = Number(fields['26']) || 1;
    const records = asked.map((scrip) => {
      const bars = minutesOf(world, scrip, interval).map(({ at, close }) => ({
        Date: barTime(at),
        Close: close / scrip.locator,
      }));
      return `${scrip.mappedSegment}|${scrip.token}|${JSON.stringify(bars)}`;
    });
    return reply(records.join('$'));
  },
};
