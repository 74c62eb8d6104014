import { setClock } from './clock.mjs';

/**
 * At midnight in India a broker ends his day, and with it the orders of every test that has just placed one. So who tests
 * in the evening has the clock of the afternoon. So early, because some tests let an hour pass in a second.
 */
const RESERVE_HOURS = 3;
const HOUR_MS = 3_600_000;

const hourInIndia = (Date.now() / HOUR_MS + 5.5) % 24;
const aheadMs = hourInIndia >= 24 - RESERVE_HOURS ? -RESERVE_HOURS * HOUR_MS : 0;
if (aheadMs !== 0) setClock(aheadMs);
// for the pages that are opened from here
process.env['CLOCK_AHEAD_MS'] = String(aheadMs);
