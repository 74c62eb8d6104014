/*
 * Shows four number fields with the fair value above them. The fields write to the model and
 * "Submit" has it calculate, through `checked`; the figure is then read back from the model at the
 * next rendering. While `FairValue` is empty a dash stands in its place.
 */
import { html, type TemplateResult } from 'lit-html';
import type { FairValueScope } from '../../Controllers/calculators/ctrl_FairValueCal';
import { checked, sentenceCase, summary, titleBar } from '../../framework';
import type { fn_FairValueModel } from '../../Trading/calculators/fairValue';
import { type NumberEntry, numberEntry } from './numberEntry';

/**
 * Shown in this order. `longest` counts characters, the decimal point among them: with 8 an index
 * price of 24500.25 just fits, though four decimals are allowed.
 */
const ENTRIES: readonly NumberEntry<fn_FairValueModel>[] = [
  { member: 'indexprice', label: 'Index Price', decimals: 4, longest: 8 },
  { member: 'indexrate', label: 'Interest Rate (%)', decimals: 2, longest: 5 },
  { member: 'divident', label: 'Dividend (points)', decimals: 2, longest: 5 },
  { member: 'contractdays', label: 'Contract Days', decimals: 0, longest: 4 },
];

/** What an index future should cost. */
export const FairValueCal = ({ FairValueData: model }: FairValueScope): TemplateResult => html`
  ${titleBar('Fair value of futures')}
  <ion-content>
    <div class="page">
      ${summary({ label: sentenceCase('Fair Value'), figure: model.FairValue || '–' })}
      <div class="card">${ENTRIES.map((entry) => numberEntry(model, entry))}</div>
    </div>
  </ion-content>
  <ion-footer>
    <div class="order-submit">
      <button class="quiet" @click=${() => model.Reset()}>Clear</button>
      <button class="main" @click=${checked(() => model.CalcFairVal())}>Submit</button>
    </div>
  </ion-footer>
`;
