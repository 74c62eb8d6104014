/*
 * Times how long a list takes to redraw when every row gets a new chart line, then counts how many
 * rows the DOM touches when one price changes. Both parts of `measure` work on the same `rows` and
 * draw straight into the body, without a framework screen.
 */
import { render } from 'lit-html';
import { type ScripRowActions, scripRows } from '../../src/directives/scripRow';
import { Sparkline } from '../../src/Trading/charts/sparkChart';
import { fn_Scrip, scripKey } from '../../src/Trading/scrips/scrip';
import { fn_MWData } from '../../src/Trading/watchlist/priceRows';
import '../../src/theme/theme.css';

/** A price list into which the day's lines of all rows come at once, and then a live price for one row. */
const ROWS = 50;
const BARS = 75;

const rows = Array.from({ length: ROWS }, (_, place) => {
  const scrip = Object.assign(new fn_Scrip(), {
    ScripDet: scripKey(1, place),
    DisplaySymbol: `SCRIP${place}`,
  });
  const row = new fn_MWData(scrip);
  row.price('100.00', '99.00', 2);
  row.Chart = new Sparkline(scrip.ScripDet);
  return row;
});
const actions: ScripRowActions<fn_MWData> = { toggle: () => {}, act: () => {} };
const draw = () => {
  render(scripRows(rows, actions), document.body);
  // Reading the height forces the layout, so the measured time includes it.
  return document.body.offsetHeight;
};

/**
 * Bars are five minutes apart from 09:00, twelve to the hour: bar 13 is at 10:05 and the last, bar
 * 74, at 15:10. The seed shifts the curve.
 */
function day(seed: number): string {
  const bars = Array.from({ length: BARS }, (_, bar) => ({
    Date: `2026-03-10T${String(9 + Math.floor(bar / 12)).padStart(2, '0')}:${String((bar % 12) * 5).padStart(2, '0')}:00`,
    Close: 100 + Math.sin((bar + seed) / 7) * 5,
  }));
  return JSON.stringify(bars);
}

const frame = () => new Promise((done) => requestAnimationFrame(done));

async function measure(): Promise<{ lines: number; touched: number }> {
  draw();
  const times: number[] = [];
  for (let run = 0; run < 15; run++) {
    await frame();
    // The seed differs in each run, so no row keeps its line. Taking the data happens before the
    // clock starts and isn't counted.
    for (const [place, row] of rows.entries()) row.Chart!.take(day(run + place));
    const start = performance.now();
    draw();
    times.push(performance.now() - start);
  }
  const touched = new Set<Element | null>();
  const watcher = new MutationObserver((changes) => {
    for (const { target } of changes)
      touched.add((target instanceof Element ? target : target.parentElement)!.closest('.scrip'));
  });
  watcher.observe(document.body, { subtree: true, childList: true, attributes: true, characterData: true });
  rows[7]!.price('101.00', '99.00', 2);
  draw();
  // A mutation observer reports after the running code has finished, so the set is filled during
  // this wait.
  await frame();
  // the run that the rest of the machine has disturbed least
  return { lines: Math.min(...times), touched: touched.size };
}

declare global {
  interface Window {
    measureLines?: typeof measure;
  }
}

window.measureLines = measure;
