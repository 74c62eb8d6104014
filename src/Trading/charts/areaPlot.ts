import { FormatNumber } from '../scrips/prices';
import { type Bar, timeText } from './chartData';

/** Right of the plot stand the prices, below it the times. */
const PRICES = 58;
const TIMES = 24;
/** The traded quantities fill a band at the bottom of the plot. */
const BAND = 40;
const TOP = 10;

const MINUTE = 60_000;

/** One bar as it is drawn. */
interface Mark {
  readonly time: number;
  readonly close: number;
  readonly volume: number;
  readonly x: number;
  readonly y: number;
}

interface Tick {
  readonly at: number;
  readonly label: string;
}

/** All that is drawn of a list of bars in a box of a certain size; paths and places in its pixels. */
export interface Plot {
  /** The newest first. */
  readonly marks: readonly Mark[];
  readonly isDay: boolean;
  readonly width: number;
  readonly height: number;
  readonly line: string;
  readonly area: string;
  readonly volumes: string;
  /** Few bars stand paler than many. */
  readonly opacity: number;
  readonly prices: readonly Tick[];
  readonly times: readonly Tick[];
  /** Width of one bar of the band, and the height of a quantity in it. */
  readonly barWidth: number;
  volumeHeight(mark: Mark): number;
}

export function plotOf(bars: readonly Bar[], boxWidth: number, boxHeight: number): Plot | undefined {
  const width = boxWidth - PRICES;
  const height = boxHeight - TIMES;
  // of several bars of one time only the last counts
  const drawn = bars.filter(({ Date: day }, place) => day !== bars[place + 1]?.Date);
  const oldest = drawn.at(-1);
  if (!oldest || width <= 0 || height <= BAND + TOP) return undefined;
  const isDay = oldest.time % (24 * 60 * MINUTE) !== 0;
  const quantities = drawn.map(({ TradeQuantity }, place) =>
    isDay ? Math.max(0, TradeQuantity - (drawn[place + 1]?.TradeQuantity ?? 0)) : TradeQuantity,
  );
  const { xOf, barWidth } = isDay ? byTime(drawn, width) : byPlace(drawn.length, width);

  const closes = drawn.map(({ Close }) => Close);
  const high = Math.max(...closes);
  const lowest = Math.min(...closes);
  const low = lowest === high ? 0 : lowest;
  const yOf = (price: number) => TOP + ((high - price) / (high - low || 1)) * (height - BAND - TOP);
  const most = Math.max(...quantities);
  const volumeHeight = ({ volume }: Pick<Mark, 'volume'>) => (most > 0 ? (BAND * volume) / most : 0);

  const marks = drawn.map(({ time, Close }, place) => ({
    time,
    close: Close,
    volume: quantities[place]!,
    x: xOf(place),
    y: yOf(Close),
  }));
  const line = marks.map(({ x, y }) => `${px(x)} ${px(y)}`).join('L');
  return {
    marks,
    isDay,
    width,
    height,
    line: `M${line}`,
    area: `M${px(marks[0]!.x)} ${height}L${line}V${height}Z`,
    volumes: marks.map((mark) => column(mark.x, barWidth, height, volumeHeight(mark))).join(''),
    opacity: Math.min(1, 0.25 + (isDay ? (drawn[0]!.time - oldest.time) / MINUTE : drawn.length) / 1000),
    prices: roundPrices(low, high, height - BAND).map((price) => ({
      at: yOf(price.value),
      label: price.label,
    })),
    times: isDay ? hours(marks) : days(marks),
    barWidth,
    volumeHeight,
  };
}

const px = (place: number) => place.toFixed(1);

/** A standing bar as part of a path. */
export const column = (middle: number, width: number, bottom: number, height: number): string =>
  `M${px(middle - width / 2)} ${px(bottom)}v${px(-height)}h${width.toFixed(2)}v${px(height)}z`;

/** A day's bars stand at their time, from the first to the last. */
function byTime(bars: readonly Bar[], width: number) {
  const start = bars.at(-1)!.time;
  const length = bars[0]!.time - start;
  const barWidth = length > 0 ? (width * MINUTE) / length : 10;
  return {
    xOf: (place: number) => (length > 0 ? ((bars[place]!.time - start) / length) * width : 0),
    barWidth,
  };
}

/** Days stand side by side: nothing is left free for the ones without trading. */
function byPlace(count: number, width: number) {
  const step = width / (count + 0.1);
  return { xOf: (place: number) => (count - 0.45 - place) * step, barWidth: step * 0.9 };
}

const MOST_PRICES = 5;
/** Two prices keep their distance. */
const APART = 34;

/** Multiples of 1, 2 or 5 with a power of ten, with the decimals that they need. */
function roundPrices(low: number, high: number, height: number): { value: number; label: string }[] {
  const rough = (high - low) / Math.min(MOST_PRICES, height / APART);
  if (!(rough > 0)) return [];
  const power = 10 ** Math.floor(Math.log10(rough));
  const share = rough / power;
  const step = power * (share >= 7 ? 10 : share >= 3.2 ? 5 : share >= 1.4 ? 2 : 1);
  const decimals = Math.max(0, -Math.floor(Math.log10(step) + 1e-9));
  const found = [];
  for (let each = Math.ceil(low / step); each * step <= high; each++)
    found.push({ value: each * step, label: FormatNumber(each * step, decimals) });
  return found;
}

const INTERVALS = [1, 2, 5, 10, 15, 30, 60, 90, 120, 180, 360].map((minutes) => minutes * MINUTE);
const ABOUT_TIMES = 4;
const CLOCK = 'HH:MM';

function hours(marks: readonly Mark[]): Tick[] {
  const [newest, oldest] = [marks[0]!, marks.at(-1)!];
  const length = newest.time - oldest.time;
  if (length === 0) return [{ at: 0, label: timeText(newest.time, CLOCK) }];
  const interval = INTERVALS.find((each) => length / each <= ABOUT_TIMES + 1) ?? INTERVALS.at(-1)!;
  const found = [];
  for (let time = Math.ceil(oldest.time / interval) * interval; time <= newest.time; time += interval)
    found.push({ at: ((time - oldest.time) / length) * newest.x, label: timeText(time, CLOCK) });
  return found;
}

function days(marks: readonly Mark[]): Tick[] {
  const last = marks.length - 1;
  const places = new Set([0, Math.floor(last / 3), Math.floor((2 * last) / 3), last]);
  const mask = marks.length < 66 ? 'mmm dd' : marks.length < 500 ? 'mmm yyyy' : 'yyyy';
  return Array.from(places, (place) => ({ at: marks[place]!.x, label: timeText(marks[place]!.time, mask) }));
}

/** The bar nearest to a tap; of two as near the newer one. */
export function markAt({ marks, width }: Plot, x: number): Mark | undefined {
  if (x < 0 || x > width) return undefined;
  return marks.reduce((nearest, mark) => (Math.abs(mark.x - x) < Math.abs(nearest.x - x) ? mark : nearest));
}
