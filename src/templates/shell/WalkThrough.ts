import { chevronForward, notifications } from 'ionicons/icons';
import { html, svg, type TemplateResult } from 'lit-html';
import { TOUR, type WalkThroughScope } from '../../Controllers/shell/ctrl_WalkThrough';
import { addIcons, sentenceCase, slideBox, swipe } from '../../framework';
import './WalkThrough.css';

addIcons({ chevronForward, notifications });

export const WalkThrough = (scope: WalkThroughScope) => html`
  <main class="tour" ${swipe('right', scope.SwipeRight)}>
    ${slideBox({ handle: TOUR, pages: SLIDES, moved: scope.slideChanged })}
    <div class="dots" aria-hidden="true">
      ${SLIDES.map((_, place) => html`<i class=${place === scope.slideIndex ? 'now' : ''}></i>`)}
    </div>
    <footer>
      <button class="turn" aria-label="Back" style="visibility:${scope._showHide}" @click=${scope.previous}>
        <ion-icon name="chevron-back"></ion-icon>
      </button>
      <button class=${scope.slideIndex === scope.slideEnd ? 'main' : 'quiet'} @click=${scope.startApp}>
        ${sentenceCase(scope.btnTitle)}
      </button>
      <button
        class="turn"
        aria-label="Next"
        style="visibility:${scope.slideIndex === scope.slideEnd ? 'hidden' : 'visible'}"
        @click=${scope.next}
      >
        <ion-icon name="chevron-forward"></ion-icon>
      </button>
    </footer>
  </main>
`;

const slide = (title: string, text: string, picture: TemplateResult) => () =>
  html`<div class="tour-slide">
  <div class="picture" aria-hidden="true">${picture}</div>
  <h1>${title}</h1>
  <p>${text}</p>
</div>`;

const line = (points: string, trend = 'up') =>
  html`<svg class="line ${trend}" viewBox="0 0 100 30" preserveAspectRatio="none">${svg`<polyline points=${points} />`}</svg>`;

const price = (name: string, exchange: string, value: string, change: string, points: string) => {
  const trend = change.startsWith('-') ? 'down' : 'up';
  return html`<div class="quote">
    <span><strong>${name}</strong><small>${exchange}</small></span>
    ${line(points, trend)}
    <span class="number"><strong>${value}</strong><small class=${trend}>${change}</small></span>
  </div>`;
};

const order = (side: 'buy' | 'sell', name: string, details: string, status: TemplateResult) =>
  html`<div class="plain">
    <strong><span class="bs ${side}">${side === 'buy' ? 'B' : 'S'}</span>${name}</strong>${status}
    <small>${details}</small>
  </div>`;

const RISING = '0,24 14,20 28,22 42,14 56,17 70,8 84,11 100,3';
const FALLING = '0,5 14,9 28,7 42,15 56,13 70,21 84,18 100,26';

const SLIDES = [
  slide(
    'The market at a glance',
    'Indices, gainers and losers of every exchange on one screen.',
    html`<div class="card index">
        <small>Nifty 50</small><strong>24,812.35</strong><small class="up">+110.35 (0.45%)</small>
        ${line(RISING)}
      </div>
      <div class="card index">
        <small>SENSEX</small><strong>81,330.45</strong><small class="up">+325.90 (0.40%)</small>
        ${line(RISING)}
      </div>`,
  ),
  slide(
    'Your own watch lists',
    'Shares, derivatives, commodities and currencies side by side, with live prices.',
    html`<div class="card">
      ${price('ABCIND', 'NSE', '2,450.50', '+35.45', RISING)}
      ${price('GOLD', 'MCX', '98,450.00', '-232.00', FALLING)}
      ${price('USDINR', 'NSECDS', '86.4150', '+0.0425', RISING)}
    </div>`,
  ),
  slide(
    'From a price to an order',
    'Open any scrip and buy or sell with two taps. You confirm every order before it goes out.',
    html`<div class="card ticket">
      <div class="quote">
        <span><strong>ABCIND</strong><small>NSE</small></span>
        <span class="number"><strong>2,450.50</strong><small class="up">+35.45</small></span>
      </div>
      <div class="actions"><button class="buy" tabindex="-1">Buy</button><button class="sell" tabindex="-1">Sell</button></div>
    </div>`,
  ),
  slide(
    'Limits for every trade',
    'Bracket orders place a stop loss and a target together with your order.',
    html`<div class="card levels">
      <p class="up"><span>Target</span><strong>2,520.00</strong></p>
      <p><span>Your price</span><strong>2,450.50</strong></p>
      <p class="down"><span>Stop loss</span><strong>2,415.00</strong></p>
    </div>`,
  ),
  slide(
    'Orders and positions',
    'See at once what has been traded, and change or cancel what has not.',
    html`<div class="card">
      ${order('buy', 'ABCIND', 'Delivery · 10 at 2,450.50', html`<span class="chip done">Executed</span>`)}
      ${order('sell', 'NIFTY 26 MAR FUT', 'Intraday · 75 at 24,900.00', html`<span class="chip">Pending</span>`)}
    </div>`,
  ),
  slide(
    'Everything you own',
    'Holdings, funds and reports in one place, valued at the current price.',
    html`<div class="card index wide">
      <small>Current value</small><strong>₹4,82,310.50</strong><small class="up">+₹3,214.75 today</small>
      ${line(RISING)}
    </div>`,
  ),
  slide(
    'Told in time',
    'Set a price, and your phone tells you when the market gets there.',
    html`<div class="card notice">
      <ion-icon name="notifications"></ion-icon>
      <span><strong>ABCIND is above 2,500.00</strong><small>Price alert · now</small></span>
    </div>`,
  ),
];
