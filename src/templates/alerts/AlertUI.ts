import { html, type TemplateResult } from 'lit-html';
import type { AlertScope } from '../../Controllers/alerts/alertDialog';
import { uppercased, validNumber } from '../../directives/inputFilters';
import { titled } from '../../directives/record';
import { scripDetail } from '../../directives/scripDetail';
import { checked, choice, chosenIn, dropdown, field, named, onOff } from '../../framework';
import { WATCHED } from '../../Trading/alerts/alert';
import type { fn_AlertUIModel } from '../../Trading/alerts/dialog';
import { groupDigits } from '../../Trading/scrips/prices';

const SIGNS = [
  { Name: 'Above', Value: '>' },
  { Name: 'Below', Value: '<' },
  { Name: 'Equal to', Value: '=' },
];

const entries = (names: readonly string[]) => names.map((Name) => ({ Name, Value: Name }));

/** What is to be reached, on which the server then tells the client. */
export const AlertUI = ({ AlertModel: model, quoted, save, closeModal }: AlertScope): TemplateResult => {
  const { AlertViewModel: alert } = model;
  return html`<div class="fields">
    <div class="entry">
      ${model.scrip ? scripDetail(model.scrip) : titled(alert.Symbol)}
      <strong class="whole">${Number(quoted.LTP) === 0 ? '–' : groupDigits(String(quoted.LTP))}</strong>
    </div>
    ${condition(model)}
    <div class="actions">
      <button type="button" @click=${closeModal}>Close</button>
      <button type="button" class="chosen" ?disabled=${model.isBusy} @click=${checked(save)}>${model.isNewAlert ? 'Save' : 'Update'}</button>
    </div>
  </div>`;
};

/** What is being saved stays as it was when the client tapped. */
function condition(model: fn_AlertUIModel): TemplateResult {
  const { AlertViewModel: alert, faults } = model;
  return html`<div class="fields" ?inert=${model.isBusy}>
    ${named(
      'Tell me when',
      dropdown(alert, 'SelParam1', {
        data: entries(WATCHED),
        changed: model.OnSelAlertChange,
        label: 'What is watched',
      }),
      { wrong: faults.Symbol },
    )}
    ${choice({
      label: 'Condition',
      values: SIGNS,
      ...chosenIn(alert, 'SelSign'),
    })}
    ${named(
      'Compared with',
      dropdown(alert, 'SelParam2', {
        data: entries(model.SelAlertDetails),
        changed: model.OnParam2Change,
        label: 'Compared with',
      }),
      { wrong: faults.Condition },
    )}
    ${named(
      'Value',
      html`<input
        id="txtUseVal"
        class="input"
        inputmode=${alert.takesSign ? 'text' : 'decimal'}
        autocomplete="off"
        placeholder="0"
        maxlength="13"
        ?disabled=${!alert.comparesWithValue}
        ${field(alert, 'UseValue', validNumber(4, alert.takesSign, alert.takesThousands))}
      />`,
      { wrong: faults.UseValue },
    )}
    ${named(
      'Remark',
      html`<input
        id="txtRemark"
        class="input"
        autocomplete="off"
        autocapitalize="characters"
        maxlength="15"
        ${field(alert, 'Remark', { filter: uppercased })}
      />`,
      { wrong: faults.Remark },
    )}
    ${onOff(alert, 'GTC', { label: 'Till cancelled' })}
  </div>`;
}
