/*
 * Feeds live quotes into a list on the screen and records how evenly the browser keeps drawing
 * meanwhile. `openStream` fills the rows, opens the screen and then asks for quotes; from there
 * the subscriber updates the rows and asks for a redraw, while `watchFrames` notes the time
 * between frames on its own. `lookAtStream` can then be called again and again to read the
 * figures.
 */
import { html } from 'lit-html';
import { Global } from '../../src/Common/Global';
import { fn_Communicator } from '../../src/communicator/communicator';
import type { fn_MultiTouchLineResponse } from '../../src/communicator/records';
import { fn_MultiTouchLineRequest } from '../../src/communicator/requests';
import { titleBar } from '../../src/framework';
import { createFramework } from '../../src/framework/framework';
import type { ScreenScope } from '../../src/framework/types';
import { TradingGlobal } from '../../src/Trading/tradingMethods';
import '../../src/theme/theme.css';

/** The live data channel with a list of 50 scrips on the screen, while it follows many more. */
interface Row {
  symbol: string;
  price: unknown;
  change: string;
}

export interface Stream {
  quotes: number;
  /** What 999 of 1000 frames since the last look have kept to, in ms: a single late one may be the machine's. */
  frameTime: number;
  lastPrices: Record<string, unknown>;
}

const SHOWN = 50;
const rows = new Map<string, Row>();
const stream: Omit<Stream, 'frameTime'> = { quotes: 0, lastPrices: {} };
let frames: number[] = [];
let screen: ScreenScope;

const List = (scope: ScreenScope) => html`
  ${titleBar('Watch list')}
  <ion-content>
    <div class="page">
      <section class="card">
        ${scope.rows.map(
          (row: Row) => html`<button class="plain">
            <strong>${row.symbol}</strong><strong class="number">${row.price}</strong>
            <small>NSE</small><small class="number">${row.change}</small>
          </button>`,
        )}
      </section>
    </div>
  </ion-content>
`;

const { State, ...services } = createFramework(document.body, {
  find: () => ({
    controller: async () => (scope: ScreenScope) => {
      // The array is made once, when the screen opens, so the rows must be in the map by then. Its
      // elements are the same objects as in the map, which is how later quotes reach the list.
      scope.rows = [...rows.values()];
      screen = scope;
    },
    template: async () => List,
  }),
  failed: (operation, error) => console.error(operation, error),
  popupTitle: () => '',
  loginState: '',
  autoLogin: { isSet: () => false, clear: () => {} },
  handOver: () => {},
});
State.register({ name: 'List', url: '/list', template: 'List', controller: 'ListCtrl', cached: false });
Object.assign(Global, services, {
  VirtualDirectory: '/',
  URL_TRADINGWCF: '/TradingJSONWCF.svc/',
  SecurePort: { Protocol: 'ws' },
  IsGuestUser: false,
});
Object.assign(Global.dConfigMaster, { AUTOREFRESH_ONOFF_STATUS: 'ON', AUTOREFRESH_TIMER_VALUE: '200' });

// Counts a quote and keeps its price before looking for a row, so tokens beyond the 50 shown are
// recorded too, without a redraw.
Global.pubsub.subscribe('MTLRES', (_, quote: fn_MultiTouchLineResponse) => {
  const { Token } = quote.Scrip!;
  stream.quotes++;
  stream.lastPrices[Token] = quote.LTP;
  const row = rows.get(Token);
  if (!row) return;
  row.price = quote.LTP;
  row.change = `${quote.NetChangeInRs} (${quote.PercNetChange}%)`;
  screen.refresh();
});

/**
 * Asks for the next frame from within each one and never stops, so a second call would add a
 * second series of gaps to `frames`.
 */
function watchFrames(previous: number): void {
  requestAnimationFrame((now) => {
    frames.push(now - previous);
    watchFrames(now);
  });
}

window.openStream = async (user, tokens) => {
  for (const token of tokens.slice(0, SHOWN)) rows.set(token, { symbol: token, price: '', change: '' });
  await State.go('List');
  Object.assign(Global.User, user, { LoginMode: 2, StreamingAllowed: true });
  new fn_Communicator(TradingGlobal.TradingMethods).LoadCommunicator();
  const request = new fn_MultiTouchLineRequest();
  request.OperationType = 1;
  request.ScripList = tokens.map((Token) => ({ MktSegId: 1, Token }));
  // Published last, as a quote for a shown row needs the `screen` that the controller sets.
  Global.pubsub.publish('MTLREQ', request);
  watchFrames(performance.now());
};

// Starts a new list of gaps with each look, while `quotes` goes on counting from the start. Of
// 1000 gaps, index 998 is taken, the second longest; without any gap the result is 0. The prices
// are copied because the subscriber keeps writing to the original.
window.lookAtStream = () => {
  const times = frames.sort((a, b) => a - b);
  frames = [];
  const frameTime = times[Math.floor((times.length - 1) * 0.999)] ?? 0;
  return { ...stream, frameTime, lastPrices: { ...stream.lastPrices } };
};

declare global {
  interface Window {
    openStream(user: object, tokens: string[]): Promise<void>;
    lookAtStream(): Stream;
  }
}
