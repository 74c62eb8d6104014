import { seededRandom, seedOf } from '../random';
import { fromWallClock, wallClock } from '../time';
import { reply, type Scrip, type ServiceMethods, type World } from '../types';

const MINUTE = 60_000;
const OPENING = { hour: 9, minute: 15 };
const DAY = 24 * 60 * MINUTE;
/** Trading is open so long. */
const DAY_MINUTES = 375;

interface Bar {
  /** As the exchanges' clocks show it, without a zone. */
  Date: string;
  Close: number;
}

const two = (value: number) => String(value).padStart(2, '0');

function barTime(ms: number): string {
  const { year, month, day, hour, minute } = wallClock(ms);
  return `${year}-${two(month)}-${two(day)}T${two(hour)}:${two(minute)}:00`;
}

/** The last day of trading so far: a walk from the day's first price to the last one, between its lowest and its highest. */
function dayOf(world: World, scrip: Scrip, interval: number): Bar[] {
  const { open, high, low, last } = world.quote(scrip);
  const { year, month, day } = wallClock(world.now());
  const opening = fromWallClock(year, month, day, OPENING.hour, OPENING.minute);
  const isBefore = world.now() < opening + interval * MINUTE;
  const start = isBefore ? opening - DAY : opening;
  const passed = Math.min(DAY_MINUTES, (world.now() - start) / MINUTE);
  const count = Math.max(2, Math.floor(passed / interval));
  const random = seededRandom(seedOf(`${scrip.segment}/${scrip.token}`, count));
  let wander = 0;
  return Array.from({ length: count }, (_, position) => {
    const share = position / (count - 1);
    wander += (random() - 0.5) * (high - low) * 0.4;
    const price = open + (last - open) * share + wander * Math.sin(share * Math.PI);
    const close = Math.round(Math.min(high, Math.max(low, price)) / scrip.tick) * scrip.tick;
    return { Date: barTime(start + position * interval * MINUTE), Close: close / scrip.locator };
  });
}

export const methods: ServiceMethods = {
  'TradingJSONWCF.svc/GetChartMultiTokenDataApps': ({ fields, world }) => {
    const asked = (fields['7'] ?? '').split('$').flatMap((entry) => {
      const [segment, token] = entry.split(',');
      return world.scripOfMapped(segment, token) ?? [];
    });
    const interval = Number(fields['26']) || 1;
    const records = asked.map(
      (scrip) => `${scrip.mappedSegment}|${scrip.token}|${JSON.stringify(dayOf(world, scrip, interval))}`,
    );
    return reply(records.join('$'));
  },
};
