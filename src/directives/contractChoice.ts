import { html, type TemplateResult } from 'lit-html';
import { chosen, named } from '../framework';
import { groupDigits } from '../Trading/scrips/prices';

/** "85.7500" as "85.75", "2,450.00" as "2,450": four stand side by side on a narrow phone. */
const shortest = (price: string) => price.replace(/(\.\d*?)0+$/, '$1').replace(/\.$/, '');

/** The strike prices of one expiry; the chosen one is in sight. */
export const strikes = (
  prices: readonly string[],
  picked: string | undefined,
  choose: (price: string) => void,
): TemplateResult =>
  named(
    'Strike price',
    html`<div class="strikes" role="group" aria-label="Strike price">
      ${prices.map(
        (price) =>
          html`<button
            type="button"
            aria-pressed=${price === picked}
            ${chosen(price === picked)}
            @click=${() => choose(price)}
          >${groupDigits(shortest(price))}</button>`,
      )}
    </div>`,
  );
