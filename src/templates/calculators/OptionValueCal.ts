/*
 * Switches between a form and a table of results, as `model.show` says. Both work on the same
 * model, which holds what was entered, so the change of view does not by itself lose a value.
 * "Calculate" runs `CalcOptionVal` through `checked`, and the results lead back through
 * `GoToCalcPanel`.
 */
import { html, type TemplateResult } from 'lit-html';
import type { OptionValueScope } from '../../Controllers/calculators/ctrl_OptionValueCal';
import { checked, choice, chosenIn, entry, titleBar } from '../../framework';
import type { fn_OptionValueModel } from '../../Trading/calculators/optionValue';
import { type NumberEntry, numberEntry } from './numberEntry';
import './OptionValueCal.css';

/**
 * `longest` includes the decimal point: a volatility of 100.25 takes up all 6 characters.
 */
const ENTRIES: readonly NumberEntry<fn_OptionValueModel>[] = [
  { member: 'SpotPrice', label: 'Spot price', decimals: 4, longest: 10 },
  { member: 'StrikePrice', label: 'Strike price', decimals: 4, longest: 10 },
  { member: 'Volatility', label: 'Volatility (%)', decimals: 2, longest: 6 },
  { member: 'IntRate', label: 'Interest rate (%)', decimals: 2, longest: 5 },
  { member: 'Dividend', label: 'Dividend yield (%)', decimals: 2, longest: 5 },
  { member: 'Expiry', label: 'Days until expiration', decimals: 0, longest: 4 },
  { member: 'MarketVal', label: 'Market value', decimals: 4, longest: 10 },
];

/**
 * Kept apart from `ENTRIES` because it is drawn below the choice of method, and for the binomial
 * method only.
 */
const STEPS: NumberEntry<fn_OptionValueModel> = {
  member: 'Steps',
  label: 'Binomial steps',
  decimals: 0,
  longest: 5,
};

/**
 * `as const` keeps each `Value` a literal type instead of any string. The form compares with
 * 'CRRBM' again to show the steps, so the two places have to change together.
 */
const METHODS = [
  { Name: 'Binomial', Value: 'CRRBM' },
  { Name: 'Black-Scholes', Value: 'BASPM' },
] as const;

/** What a European option should cost, and how that changes. */
export const OptionValueCal = ({ OptionValueData: model }: OptionValueScope): TemplateResult =>
  model.show ? results(model) : form(model);

/**
 * The choice of call or put tells to which of the two the entered market value belongs. Changing
 * the method to Black-Scholes takes away the field for the steps at the next rendering, but
 * nothing here resets the number in the model.
 */
const form = (model: fn_OptionValueModel) => html`
  ${titleBar('Option value')}
  <ion-content>
    <div class="page">
      <div class="card">${ENTRIES.map((each) => numberEntry(model, each))}</div>
      <div class="card">
        ${entry(
          'Market value of',
          choice({
            label: 'Market value of',
            values: ['Call', 'Put'] as const,
            ...chosenIn(model, 'rdCallPut'),
          }),
        )}
        ${entry(
          'Method',
          choice({
            label: 'Method',
            values: METHODS,
            ...chosenIn(model, 'rdCalcMethod'),
          }),
        )}
        ${model.rdCalcMethod === 'CRRBM' ? numberEntry(model, STEPS) : ''}
      </div>
    </div>
  </ion-content>
  <ion-footer>
    <div class="order-submit">
      <button class="quiet" @click=${() => model.Reset()}>Reset</button>
      <button class="main" @click=${checked(() => model.CalcOptionVal())}>Calculate</button>
    </div>
  </ion-footer>
`;

/**
 * The figures are printed just as the model gives them, so any rounding has to be done there. The
 * back button and the button at the foot do the same: both return to the form through
 * `GoToCalcPanel`.
 */
const results = (model: fn_OptionValueModel) => html`
  ${titleBar('Option value', { start: 'back', back: () => model.GoToCalcPanel() })}
  <ion-content>
    <div class="page">
      <table class="card option-values">
        <thead>
          <tr><td></td><th scope="col">Call</th><th scope="col">Put</th></tr>
        </thead>
        <tbody>
          ${model.results.map(
            ({ name, call, put }) =>
              html`<tr><th scope="row">${name}</th><td>${call}</td><td>${put}</td></tr>`,
          )}
        </tbody>
      </table>
    </div>
  </ion-content>
  <ion-footer>
    <div class="order-submit">
      <button class="main" @click=${() => model.GoToCalcPanel()}>Change the values</button>
    </div>
  </ion-footer>
`;
