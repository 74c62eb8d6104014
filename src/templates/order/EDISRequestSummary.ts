import { html, nothing, type TemplateResult } from 'lit-html';
import type { SummaryScope } from '../../Controllers/order/ctrl_EDISRequestSummary';
import type { DayLimits } from '../../DPGateway/shares';
import { ALL, type EDISSummaryRow, type fn_EDISRequestSummaryViewModel, OPEN } from '../../DPGateway/summary';
import { shownPrice } from '../../directives/orderLabels';
import { titled } from '../../directives/record';
import { tickAll, ticked } from '../../directives/ticked';
import {
  barButton,
  checked,
  choice,
  field,
  longList,
  placeholder,
  pullToRefresh,
  titleBar,
} from '../../framework';

type Summary = fn_EDISRequestSummaryViewModel;

const ROW_HEIGHT = 65;

const TITLE = 'eDIS Authentication';

/** What may be delivered today: a screen of its own, and a dialog over an order that needs it. */
export const EDISRequestSummary = (scope: SummaryScope): TemplateResult => {
  const { objCDSL: summary, boolIsOpenInModal: isDialog, RefreshEDISRptData: reload } = scope;
  const close = barButton('Close', 'close', () => summary.CancelRequest());
  return html`${titleBar(TITLE, isDialog ? { start: 'none', end: close } : {})}
    <ion-content>
      ${reload ? pullToRefresh(scope, reload) : nothing}
      <div class="page">${content(summary, reload)}</div>
    </ion-content>
    ${summary.state === 'shown' && summary.arryReqDataToDisplay.length > 0 ? foot(summary, isDialog) : nothing}`;
};

function content(summary: Summary, reload?: () => unknown): unknown {
  const note = summary.note ? html`<p class="told" role="alert">${summary.note}</p>` : nothing;
  if (summary.state === 'loading') return html`<div class="card">${placeholder('loading')}</div>`;
  if (summary.state === 'failed') {
    const again = { text: 'Try again', run: () => void reload?.() };
    return html`${note}
      <div class="card">${placeholder('failed', 'Your shares could not be loaded', again)}</div>`;
  }
  const { arryReqDataToDisplay: rows, intRadBtnCondition: view } = summary;
  return html`${note}
    <p class="muted">Your depository hands over only what you have approved with it today.</p>
    ${summary.limits ? limits(summary, summary.limits) : nothing}
    ${choice({
      label: 'Shown',
      values: [
        { Name: 'Open', Value: OPEN },
        { Name: 'All', Value: ALL },
      ],
      chosen: view,
      choose: (chosen) => summary.ClickedRadioBtn(chosen),
    })}
    ${
      rows.length === 0
        ? html`<div class="card">${placeholder('empty', 'No Data Found!')}</div>`
        : html`<div class="card">
            ${tickAll(
              summary.chosen.filter((row) => !row.boolIsCBDisabled).length,
              summary.free.length,
              (all) => summary.SelectAllRecords(all),
            )}
            <div role="list">
              ${longList(
                rows,
                ROW_HEIGHT,
                (row) => share(summary, row),
                rows.find(({ wrong }) => wrong),
              )}
            </div>
          </div>`
    }`;
}

function limits({ faults, intRequestValue }: Summary, day: DayLimits): TemplateResult {
  const limit = (name: string, used: unknown, most: unknown, wrong?: string) => html`<div class="plain">
    <span class="muted">${name}</span>
    <span class="number"><strong>${used}</strong> <small>of ${most ?? '–'}</small></span>
    ${wrong ? html`<small class="wrong" role="alert">${wrong}</small>` : nothing}
  </div>`;
  const value = (amount: unknown) => shownPrice(amount ?? 0);
  return html`<section class="card">
    ${limit('Request value', value(intRequestValue.toFixed(2)), value(day.Singletrans), faults.request)}
    ${limit('Approved value', value(day.ValueUtilized), value(day.PerDayTransactionvalue), faults.day)}
    ${limit('Requested count', day.UserTranCount ?? 0, day.MaxTranCount, faults.count)}
  </section>`;
}

const share = (summary: Summary, row: EDISSummaryRow): TemplateResult =>
  ticked({
    label: row.sSecurityDesc,
    name: titled(row.sSecurityDesc, `DP qty ${row.TotalFreeQty} · Approved qty ${row.ApprovedQuantity}`),
    isTicked: row.boolIsOrderSelected,
    disabled: row.boolIsCBDisabled,
    tick: (isTicked) => summary.SelectSingleRecord(row, isTicked),
    end: html`<input
      class="input figure"
      inputmode="numeric"
      maxlength="13"
      autocomplete="off"
      aria-label="Quantity of ${row.sSecurityDesc}"
      aria-invalid=${row.wrong !== undefined}
      ?disabled=${!row.boolIsOrderSelected}
      ${field(row, 'nEDISQty', {
        filter: (text) => text.replace(/\D/g, ''),
        left: () => summary.OnEDISQtyChange(row),
      })}
    />`,
    wrong: row.wrong,
  });

/** On the screen of its own the menu strip stays below it. */
const foot = (summary: Summary, isDialog: boolean): TemplateResult =>
  isDialog
    ? html`<ion-footer><div class="order-submit">${buttons(summary)}</div></ion-footer>`
    : html`<div class="order-submit in-reach" role="contentinfo">${buttons(summary)}</div>`;

const buttons = (summary: Summary): TemplateResult => html`
  <button class="quiet" @click=${() => summary.ResetDisplayedData()}>Reset</button>
  <button
    class="main"
    ?disabled=${summary.isUnderWay || summary.chosen.length === 0}
    @click=${checked(() => void summary.Authenticate())}
  >
    ${summary.isUnderWay ? 'Waiting for your depository …' : `Authenticate ${summary.chosen.length}`}
  </button>
`;
