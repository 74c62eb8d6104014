import { html, nothing, type TemplateResult } from 'lit-html';
import {
  notJudged,
  type SquareOffAllScope,
  whatIsDelivery,
  whatLeaves,
  whatStays,
} from '../../Controllers/positions/squareOffAll';
import { gain } from '../../directives/gain';
import { record } from '../../directives/record';
import { scripDetail } from '../../directives/scripDetail';
import { countsLots, shownQuantity } from '../../Trading/exchange/lotSizes';
import type { Closing } from '../../Trading/positions/closeAll';
import { ORDERS_UNKNOWN, stopsStay } from '../../Trading/positions/closing';
import { marketNotes } from '../../Trading/positions/severalOrders';
import { signedRupees } from '../../Trading/scrips/amounts';
import { product } from './positionRows';

/** What is closed, in one sum or one by one, and what is not. */
export const SquareOffAll = (scope: SquareOffAllScope): TemplateResult => {
  const { closing, viewSqareoffDetails: isSummary } = scope;
  const { closings, sendable, gains } = closing;
  const known = sendable.map(({ position }) => gains.get(position)).filter((each) => each !== undefined);
  const sum = known.reduce((paise, each) => paise + Math.round(each * 100), 0) / 100;
  const orders = sendable.length === 1 ? 'One order' : `${sendable.length} orders`;
  const notes = [
    whatIsDelivery(closing),
    whatLeaves(closing),
    closing.knowsOrders ? '' : ORDERS_UNKNOWN,
    ...marketNotes(sendable),
    ...whatStays(closing),
    ...sendable.flatMap((each) => partly(each)),
    ...closing.stops.map(stopsStay),
    notJudged(closing),
  ];
  return html`<div class="fields">
    <div>${orders} at market, MTM <span class="whole">${known.length > 0 ? gain(sum, signedRupees(sum)) : '–'}</span></div>
    ${notes.filter(Boolean).map((note) => html`<div>${note}</div>`)}
    <button
      class="quiet"
      @click=${() => {
        scope.viewSqareoffDetails = !isSummary;
      }}
    >
      ${isSummary ? 'Details' : 'Hide details'}
    </button>
    ${isSummary ? nothing : html`<div role="list">${closings.map((each) => detail(each, gains.get(each.position)))}</div>`}
  </div>`;
};

/** Afterwards, in the words of the question. */
export const StopsStay = ({ closing }: SquareOffAllScope): TemplateResult =>
  html`<div class="fields">${closing.stops.map((stops) => html`<div>${stopsStay(stops)}</div>`)}</div>`;

const quantityOf = ({ position }: Closing, quantity: number) =>
  shownQuantity(quantity, countsLots(position.SegmentId));

const partly = (closing: Closing, name = ` of ${closing.name}`): string[] =>
  (
    [
      [closing.pending, 'an order that closes it is pending'],
      [closing.elsewhere, 'already closed on another exchange'],
    ] as const
  )
    .filter(([quantity]) => quantity > 0)
    .map(([quantity, why]) => `${quantityOf(closing, quantity)}${name}: ${why}`);

const detail = (closing: Closing, MTM: number | undefined) => {
  const { position, refusal } = closing;
  return record({
    name: scripDetail(position.ScripDetail, { note: product(position) }),
    figure: MTM === undefined ? '–' : gain(MTM),
    note: quantityOf(closing, position.Net_Qty),
    below: reason(refusal ?? partly(closing, '').join('. ')),
  });
};

const reason = (text: string) => (text ? html`<p class="reason">${text}</p>` : nothing);
