import { html, type TemplateResult } from 'lit-html';
import type { SysOrderEntryScope } from '../../Controllers/plans/ctrl_SysOrderEntry';
import { titleBar } from '../../framework';
import { frequency, general, planForm } from './SysOrderEntry';

/** A plan whose first installment is still to come, on one page. */
export const SysOrderModification = (scope: SysOrderEntryScope): TemplateResult => {
  const { EQSipOrderModel: form, title } = scope;
  return html`${titleBar(title)} ${planForm(scope, {
    general: () => html`${general(form)} ${frequency(form)}`,
    frequency: () => frequency(form),
  })}`;
};
