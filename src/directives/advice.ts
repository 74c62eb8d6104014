import { openOutline } from 'ionicons/icons';
import { html, nothing, type TemplateResult } from 'lit-html';
import { numberOr } from '../Common/numbers';
import { addIcons, facts, markup } from '../framework';
import { newsTime } from '../Trading/news/newsTime';
import { type fn_RecoChildVM, type fn_RecoVM, OpenLink } from '../Trading/recommendations/recommendations';
import { groupDigits } from '../Trading/scrips/prices';
import './advice.css';
import { sideLetter } from './record';

addIcons({ openOutline });

export const callName = ({ isLong }: fn_RecoVM): string => (isLong ? 'Long call' : 'Short call');

const price = (value: string | undefined) => (numberOr(value, 0) > 0 ? groupDigits(value!) : '–');

/** One step of a recommendation. `order` opens the order form with its own side and price. */
export function advice(leg: fn_RecoChildVM, order: () => void): TemplateResult {
  const side = leg.sBuySell ? (leg.sBuySell === '1' ? 'Buy' : 'Sell') : undefined;
  const { sURL: link } = leg;
  const button = side && html`<button class=${side.toLowerCase()} @click=${order}>${side}</button>`;
  return html`<section class="advice">
    <p class="told">
      ${side ? sideLetter(side) : nothing}${markup(leg.sFormattedReco)}
      <small class="muted">${newsTime(leg.dtEnteredTime) || leg.dtEnteredTime}</small>
    </p>
    ${facts(['Price', price(leg.sPrice)], ['Stop loss', price(leg.sSLPrice)], ['Target', price(leg.sSQPrice)])}
    ${
      button || link
        ? html`<div class="actions ${button && link ? 'with-icon' : ''}">
            ${button || nothing}
            ${
              link
                ? html`<button aria-label="Open the link" @click=${() => OpenLink(link)}>
                    <ion-icon name="open-outline" aria-hidden="true"></ion-icon>
                  </button>`
                : nothing
            }
          </div>`
        : nothing
    }
  </section>`;
}
