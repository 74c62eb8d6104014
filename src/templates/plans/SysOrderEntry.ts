import { html, nothing, type TemplateResult } from 'lit-html';
import { Global } from '../../Common/Global';
import type { SysOrderEntryScope } from '../../Controllers/plans/ctrl_SysOrderEntry';
import { noSpecialChar, uppercased, validNumber } from '../../directives/inputFilters';
import {
  beginning,
  checked,
  choice,
  chosenIn,
  dayField,
  dropdown,
  entry,
  field,
  listEnd,
  outcome,
  placeholder,
  stepper,
  steps,
  titleBar,
} from '../../framework';
import { earliestStart, type SipChoice } from '../../Trading/plans/days';
import type { fn_EQSipOrderEntryViewModel, PlanStep } from '../../Trading/plans/form';
import { labelOf } from '../../Trading/plans/scrips';
import { groupDigits } from '../../Trading/scrips/prices';
import './SysOrderEntry.css';

type Form = fn_EQSipOrderEntryViewModel;

const STEPS: readonly PlanStep[] = ['general', 'frequency', 'review', 'done'];
const NAMES = ['General', 'Frequency', 'Review', 'Done'];

/** Seven digits with their commas. */
const LONGEST = 9;

/** The type of a plan that buys; the other one sells. */
const BUYS = '1';

/** A new plan in four steps. */
export const SysOrderEntry = (scope: SysOrderEntryScope): TemplateResult => {
  const { EQSipOrderModel: form, title } = scope;
  const now = STEPS.indexOf(form.step === 'unknown' ? 'done' : form.step);
  return html`${titleBar(title, { below: steps(NAMES, now) })} ${planForm(scope, {
    general: () => html`${general(form)} ${links(scope)}`,
    frequency: () => frequency(form),
  })}`;
};

/** What stands on the two pages that are filled in; the rest is the same for every plan. */
export function planForm(
  scope: SysOrderEntryScope,
  pages: { general: () => unknown; frequency: () => unknown },
): TemplateResult {
  const { EQSipOrderModel: form } = scope;
  if (form.state !== 'ready')
    return html`<ion-content>
      ${
        form.state === 'loading'
          ? placeholder('loading')
          : placeholder('failed', 'The form could not be loaded', {
              text: 'Try again',
              run: () => void form.Init(),
            })
      }
    </ion-content>`;
  return beginning(form.step, stepOf(scope, pages));
}

function stepOf(
  scope: SysOrderEntryScope,
  pages: { general: () => unknown; frequency: () => unknown },
): TemplateResult {
  const { EQSipOrderModel: form } = scope;
  const onward = (text: string, run: () => void) => ({ text, run, disabled: form.isChoosing });
  switch (form.step) {
    case 'general':
      return form.isModification
        ? page(pages.general(), undefined, onward('Submit', form.SubmitOrder))
        : page(pages.general(), { text: 'Clear', run: form.ClearAll }, onward('Next', form.Next));
    case 'frequency':
      return page(pages.frequency(), { text: 'Back', run: form.Back }, onward('Submit', form.SubmitOrder));
    case 'review':
      return page(
        review(form),
        { text: 'Back', run: form.Back, disabled: form.isSaving },
        { text: 'Confirm', run: form.Confirm, disabled: form.isSaving, describedBy: REVIEWED },
      );
    default:
      return ended(scope);
  }
}

interface FootButton {
  text: string;
  run: () => void;
  disabled?: boolean;
  /** The id of what is read out with it. */
  describedBy?: string;
}

const page = (content: unknown, left: FootButton | undefined, main: FootButton) => html`<ion-content>
    <div class="page">${content}</div>
  </ion-content>
  <ion-footer>
    <div class="order-submit">
      ${left ? html`<button type="button" class="quiet" ?disabled=${left.disabled} @click=${left.run}>${left.text}</button>` : nothing}
      <button type="button" class="main" aria-describedby=${main.describedBy ?? nothing} ?disabled=${main.disabled} @click=${checked(main.run)}>${main.text}</button>
    </div>
  </ion-footer>`;

const picked = (
  form: Form,
  member: keyof Form & string,
  label: string,
  data: readonly SipChoice[],
  changed?: () => void,
) => dropdown(form, member, { data, label, ...(changed && { changed }) });

export const general = (form: Form): TemplateResult => {
  const { settings, faults, isModification } = form;
  const types = settings?.types ?? [];
  const byValue = form.SelInvestedBy === '2';
  const { none: noScrips, isAsking, hasFailed, again } = form.SymbolLookUp;
  return html`
    ${
      isModification
        ? nothing
        : choice({
            label: 'Plan',
            values: types.filter(({ isAllowed }) => isAllowed),
            ...chosenIn(form, 'ToggleBuySellButton'),
          })
    }
    ${faults.type ? html`<p class="wrong" role="alert">${faults.type}</p>` : nothing}
    <section class="card">
      ${
        isModification
          ? entry('Plan', types.find(({ Value }) => Value === form.ToggleBuySellButton)?.Name)
          : entry(
              'Exchange',
              picked(form, 'SelectedExchange', 'Exchange', settings?.exchanges ?? [], form.OnExchangeChange),
              { wrong: faults.exchange },
            )
      }
      ${
        isModification
          ? entry('Scrip', form.SelScripName, { note: form.SelScrip?.Company })
          : entry(
              'Scrip',
              html`<input
                class="input"
                placeholder="Symbol or company"
                autocomplete="off"
                autocapitalize="characters"
                autocorrect="off"
                spellcheck="false"
                ${field(form, 'SelScripName', { changed: form.typed, filter: uppercased })}
              />`,
              { note: form.SelScrip?.Company, wrong: faults.scrip },
            )
      }
      <div class="said" role="status">
        ${noScrips && !hasFailed ? html`<p class="found muted">${noScrips}</p>` : nothing}
        ${isAsking ? awaited('Looking up scrips …', again) : nothing}
        ${hasFailed ? html`<div class="found">${listEnd(noScrips, { text: 'Try again', run: again })}</div>` : nothing}
      </div>
      ${form.SymbolLookUp.scrips.length > 0 ? found(form) : nothing}
      ${form.LTP ? entry('Last price', groupDigits(form.LTP)) : nothing}
    </section>
    <section class="card">
      ${entry(
        'Invest by',
        choice({
          label: 'Invest by',
          values: [
            { Name: 'Quantity', Value: '1' },
            { Name: 'Value', Value: '2' },
          ],
          ...chosenIn(form, 'SelInvestedBy'),
        }),
      )}
      ${entry(
        byValue ? 'Value' : 'Quantity',
        html`<input class="input" inputmode="numeric" maxlength=${LONGEST} autocomplete="off" ${field(form, 'SelQuantity', validNumber(2))} />`,
        { note: byValue ? '₹ each time' : 'Each time', wrong: faults.quantity },
      )}
      ${entry(
        'Cap price',
        html`<input
          class="input"
          inputmode="numeric"
          maxlength=${LONGEST}
          placeholder="None"
          autocomplete="off"
          ${field(form, 'SelCapPrice', validNumber(2))}
        />`,
        { note: form.ToggleBuySellButton === BUYS && 'Skipped above it', wrong: faults.capPrice },
      )}
    </section>
  `;
};

/** The button at the foot waits for it, too. */
const awaited = (text: string, run: () => void) =>
  html`<div class="found awaited">${listEnd(text, { text: 'Try again', run })}</div>`;

/** More of them would push the rest of the form away. */
const SHOWN_SCRIPS = 8;

const found = (form: Form) => html`<div class="found" role="listbox" aria-label="Scrips">
  ${form.SymbolLookUp.scrips.slice(0, SHOWN_SCRIPS).map(
    (
      scrip,
    ) => html`<button type="button" class="plain" role="option" aria-selected="false" @click=${() => form.OnScripChange(scrip)}>
      <strong>${labelOf(scrip)}</strong><small>${scrip.Company}</small>
    </button>`,
  )}
</div>
${
  form.SymbolLookUp.scrips.length > SHOWN_SCRIPS
    ? html`<p class="found muted">${form.SymbolLookUp.scrips.length - SHOWN_SCRIPS} more: type on</p>`
    : nothing
}`;

const links = (scope: SysOrderEntryScope) => {
  const isOn = (key: string) => Global.dConfigMaster[key] === 'ON';
  const link = (text: string, run: () => void) =>
    html`<button type="button" class="quiet" @click=${run}>${text}</button>`;
  return html`<div class="actions bare">
    ${isOn('EQSIP_DISCLAIMERLINK') ? link('Disclaimer', scope.OpenDisclaimer) : nothing}
    ${isOn('EQSIP_FAQLINK') ? link('FAQ', scope.OpenEqSIPFAQ) : nothing}
  </div>`;
};

export const frequency = (form: Form): TemplateResult => {
  const { settings, shown, days, faults } = form;
  const options = settings?.monthlyOptions ?? [];
  const monthlyOptions = form.SelectedFrequencySpecific
    ? options
    : [{ Name: 'Choose', Value: '' }, ...options];
  return html`<section class="card">
    ${entry(
      'Frequency',
      picked(
        form,
        'SelectedFrequency',
        'Frequency',
        settings?.frequencies ?? [],
        () => void form.OnFrequencyChange(),
      ),
      { wrong: faults.frequency },
    )}
    <div class="said" role="status">
      ${form.awaitsDays ? awaited('Loading the days …', () => void form.askDays()) : nothing}
    </div>
    ${
      shown.monthlyOptions
        ? entry(
            'Days',
            picked(form, 'SelectedFrequencySpecific', 'Days', monthlyOptions, form.OnMonthlyFrequencyChange),
            {
              wrong: faults.days,
            },
          )
        : nothing
    }
    ${shown.weeks ? entry('Every', picked(form, 'SelectedFrequencyEvery', 'Week of the month', days.weeks)) : nothing}
    ${shown.days ? entry('Day', picked(form, 'SelectedFrequencyDay', 'Day', days.days)) : nothing}
    ${shown.dates ? entry('Date', picked(form, 'SelectedFrequencyDate', 'Date', days.dates)) : nothing}
    ${entry('Start date', dayField(form, 'StartDate', { label: 'Start date', earliest: earliestStart() }), { wrong: faults.startDate })}
    ${entry(
      'Installments',
      stepper(
        {
          label: 'installments',
          step: (direction) => form.AddSubInstallments(direction),
        },
        html`<input
          inputmode="numeric"
          maxlength="4"
          autocomplete="off"
          aria-label="Installments"
          ${field(form, 'NoOfInstallments', { filter: noSpecialChar })}
        />`,
      ),
      { note: form.nMinMaxInstallment, wrong: faults.installments },
    )}
  </section>`;
};

const REVIEWED = 'reviewed-plan';

const review = (form: Form) => html`<section class="card" id=${REVIEWED}>
  ${form.review.map(([label, value]) => html`<div class="plain"><span class="muted">${label}</span><strong>${value}</strong></div>`)}
  ${form.dearerPrice ? html`<p class="told wrong">Too little for one share at today's price of ${groupDigits(form.dearerPrice)}</p>` : nothing}
</section>`;

/** Not known is neither done nor refused: the book knows. */
const ended = (scope: SysOrderEntryScope) => {
  const { EQSipOrderModel: form } = scope;
  const isDone = form.step === 'done';
  return html`<ion-content>
      ${outcome({
        kind: isDone ? 'done' : 'unknown',
        title: isDone ? 'Plan saved' : 'Not known yet',
        text: isDone
          ? form.told || 'Your plan was saved.'
          : 'No answer came, and your plan may still be saved. Look into your plans in a few minutes, before you save it again.',
        about: form.review.slice(1, 4),
      })}
    </ion-content>
    <ion-footer>
      <div class="order-submit">
        <button type="button" class="quiet" @click=${scope.goBack}>Back</button>
        <button type="button" class="main" @click=${scope.ordStatus}>Go to your plans</button>
      </div>
    </ion-footer>`;
};
