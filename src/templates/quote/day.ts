import { html, type TemplateResult } from 'lit-html';
import { facts } from '../../framework';
import type { fn_BestFiveModel } from '../../Trading/quote/model';
import { inLakhs } from '../../Trading/scrips/amounts';
import { groupDigits } from '../../Trading/scrips/prices';

const price = (figure: string) => (Number(figure) ? groupDigits(figure) : '–');
const amount = (figure: number) => (figure ? inLakhs(figure) : '–');

/** How the scrip has traded today and in the year. */
export function day({ figures, SpotPrice, UIScripObject }: fn_BestFiveModel): TemplateResult {
  const isContract = UIScripObject.ExpiryDate.length > 2;
  return html`<section class="card">
    ${range('Low', figures.LowPrice, 'High', figures.HighPrice, figures.AvgPrice)}
    ${range(
      figures.LifeTimeLowCaption,
      figures.LifeTimeLowPrice,
      figures.LifeTimeHighCaption,
      figures.LifeTimeHighPrice,
      figures.AvgLifeTimePrice,
    )}
    ${facts(
      ['Open', price(figures.OpenPrice)],
      ['Previous close', price(figures.ClosePrice)],
      ['Average', price(figures.ATP)],
      ['Volume', amount(figures.Volume)],
      ['Traded value', amount(figures.traded_value)],
      ['Last quantity', price(figures.LTQ)],
      ['Last trade', figures.LTT === '-' ? '–' : figures.LTT],
      ['Lower limit', price(figures.DPRLow)],
      ['Upper limit', price(figures.DPR)],
      ...(isContract
        ? ([
            ['Open interest', price(figures.OI)],
            ['Change in OI', Number(figures.PercOpenInt) ? `${figures.PercOpenInt}%` : '–'],
            ['Spot price', price(SpotPrice)],
          ] as const)
        : []),
      ...(figures.TER === '-' ? [] : ([['Execution range', figures.TER]] as const)),
    )}
  </section>`;
}

const range = (
  lowName: string,
  low: string,
  highName: string,
  high: string,
  place: number,
): TemplateResult => html`<div class="range">
  <span><small>${lowName}</small> ${price(low)}</span>
  <span>${price(high)} <small>${highName}</small></span>
  <i style="--place:${place}%"></i>
</div>`;
