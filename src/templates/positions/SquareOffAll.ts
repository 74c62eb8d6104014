import { html, nothing, type TemplateResult } from 'lit-html';
import { notJudged, type SquareOffAllScope } from '../../Controllers/positions/squareOffAll';
import { gain } from '../../directives/gain';
import { record } from '../../directives/record';
import { scripDetail } from '../../directives/scripDetail';
import { countsLots, shownQuantity } from '../../Trading/exchange/lots';
import { signedRupees } from '../../Trading/helpers/amounts';

/** What is closed, in one sum or one by one, and what is not. */
export const SquareOffAll = (scope: SquareOffAllScope): TemplateResult => {
  const { closing, viewSqareoffDetails: isSummary } = scope;
  const { closings, afterMarket } = closing;
  const sum =
    closings.reduce((paise, { position }) => paise + Math.round((position.MTM ?? 0) * 100), 0) / 100;
  const refused = closings.filter(({ refusal }) => refusal !== undefined);
  const unjudged = notJudged(closing);
  return html`<div class="fields">
    <p>MTM ${gain(sum, signedRupees(sum))}, at market</p>
    ${afterMarket > 0 ? html`<p>The market is closed: ${afterMarket} of them wait for its opening.</p>` : nothing}
    ${refused.length > 0 ? html`<p>No order goes out for ${refused.map(({ name }) => name).join(', ')}.</p>` : nothing}
    ${unjudged ? html`<p>${unjudged}</p>` : nothing}
    <button
      class="quiet"
      @click=${() => {
        scope.viewSqareoffDetails = !isSummary;
      }}
    >
      ${isSummary ? 'Details' : 'Hide details'}
    </button>
    ${isSummary ? nothing : html`<div role="list">${closings.map(detail)}</div>`}
  </div>`;
};

const detail = ({ position, refusal, pending }: SquareOffAllScope['closing']['closings'][number]) =>
  record({
    name: scripDetail(position.ScripDetail),
    figure: position.MTM === undefined ? '–' : gain(position.MTM),
    note: shownQuantity(position.Net_Qty, countsLots(position.SegmentId)),
    below: reason(refusal ?? (pending > 0 ? `${pending} of it are being closed by a pending order` : '')),
  });

const reason = (text: string) => (text ? html`<p class="reason">${text}</p>` : nothing);
