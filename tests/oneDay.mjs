import { setClock } from './clock.mjs';

/**
 * All tests live on one day, from the early afternoon on: neither the end of a month nor a broker's midnight comes in their
 * midst, whenever they run.
 */
const BEGIN = Date.parse('2026-03-10T13:00:00+05:30');

const aheadMs = BEGIN - Date.now();
setClock(aheadMs);
// for the pages that are opened from here
process.env['CLOCK_AHEAD_MS'] = String(aheadMs);
