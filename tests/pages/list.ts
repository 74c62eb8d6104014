/*
 * Measures how long a small price change takes to reach a laid-out page, once through the
 * framework and once by writing into the text nodes directly. Both ways share one `rows` array and
 * one `change` function, so they do the same work on the data and differ just in how the new texts
 * get to the DOM. `window.measure` opens the screen first, because the controller sets
 * `window.scope` and the rows must exist before either way can run.
 */
import { html } from 'lit-html';
import { titleBar } from '../../src/framework';
import { createFramework } from '../../src/framework/framework';
import type { ScreenScope } from '../../src/framework/types';
import '../../src/theme/theme.css';

/** A watch list of 200 rows in which 20 prices change, drawn by the framework or written by hand. */
interface Row {
  symbol: string;
  price: string;
  change: string;
}

const ROWS = 200;
const CHANGED = 20;
let tick = 0;

const rows: Row[] = Array.from({ length: ROWS }, (_, index) => ({
  symbol: `SCRIP${index}`,
  price: '100.00',
  change: '0.00 (0.00%)',
}));

const List = (scope: ScreenScope) => html`
  ${titleBar('Watch list')}
  <ion-content>
    <div class="page">
      <section class="card">
        ${scope.rows.map(
          (row: Row) => html`<button class="plain">
            <strong>${row.symbol}</strong><strong class="number price">${row.price}</strong>
            <small>NSE</small><small class="number change">${row.change}</small>
          </button>`,
        )}
      </section>
    </div>
  </ion-content>
`;

/**
 * Twenty different rows per call: the steps of 9 span 171 places, less than the 200 rows, so no
 * index repeats. On tick 1 they are 7, 16, 25 up to 178, and row 7 gets the price 100.14 and the
 * change "+1.00 (0.1%)".
 */
function change(write: (row: Row, index: number) => void): void {
  tick++;
  for (let i = 0; i < CHANGED; i++) {
    const index = (tick * 7 + i * 9) % ROWS;
    const row = rows[index]!;
    row.price = (100 + ((tick + i) % 90) / 7).toFixed(2);
    row.change = `+${((tick + i) % 9).toFixed(2)} (0.${(tick + i) % 90}%)`;
    write(row, index);
  }
}

const failed = (operation: string, error: unknown) => console.error(operation, error);
const { State } = createFramework(document.body, {
  find: () => ({
    controller: async () => (scope: ScreenScope) => {
      scope.rows = rows;
      window.scope = scope;
    },
    template: async () => List,
  }),
  failed,
  popupTitle: () => '',
  loginState: '',
  autoLogin: { isSet: () => false, clear: () => {} },
  handOver: () => {},
});
State.register({ name: 'List', url: '/list', template: 'List', controller: 'ListCtrl', cached: false });

const frame = () => new Promise((done) => requestAnimationFrame(done));
const layOut = () => document.querySelector('.card')!.getBoundingClientRect().height;

/** Milliseconds from the first change until the page is laid out, in one frame. */
async function drawn(): Promise<number> {
  change(() => {});
  let start = 0;
  // Requested before `refresh`, because callbacks of one frame run in the order of their requests.
  // The clock so starts with the frame, and the wait for it isn't counted.
  requestAnimationFrame(() => {
    start = performance.now();
  });
  window.scope.refresh();
  await new Promise<void>((done) => window.scope.afterDraw(done));
  layOut();
  return performance.now() - start;
}

async function written(): Promise<number> {
  const prices = [...document.querySelectorAll('.price')].map(textOf);
  const changes = [...document.querySelectorAll('.change')].map(textOf);
  await frame();
  const start = performance.now();
  change((row, index) => {
    prices[index]!.data = row.price;
    changes[index]!.data = row.change;
  });
  // Reading a height forces the browser to lay out at once, so that cost falls inside the measured
  // time.
  layOut();
  return performance.now() - start;
}

/**
 * Lit keeps comment nodes beside the text it draws, so the first child need not be the text.
 */
const textOf = (element: Element) => [...element.childNodes].find((node) => node instanceof Text)!;

/**
 * Sorts the given array in place. With 60 times it takes index 30, the upper of the two middle
 * ones.
 */
const median = (times: number[]) => times.sort((a, b) => a - b)[times.length >> 1]!;

window.measure = async () => {
  await State.go('List');
  await frame();
  const times = { drawn: [] as number[], written: [] as number[] };
  for (let i = 0; i < 60; i++) {
    times.drawn.push(await drawn());
    times.written.push(await written());
  }
  return { drawn: median(times.drawn), written: median(times.written) };
};

declare global {
  interface Window {
    scope: ScreenScope;
    measure(): Promise<{ drawn: number; written: number }>;
  }
}
