import { filterOutline } from 'ionicons/icons';
import { html, nothing, type TemplateResult } from 'lit-html';
import { dayInWords, inIndia } from '../../Common/dates';
import { numberOr } from '../../Common/numbers';
import { PLAN_FILTER, type SysOrderBookScope } from '../../Controllers/plans/ctrl_SysOrderBook';
import { inWords } from '../../directives/orderLabels';
import { chip } from '../../directives/orderState';
import { pagedRows } from '../../directives/pagedRows';
import { oneOpen, record, records, titled } from '../../directives/record';
import { stateNews } from '../../directives/stateNews';
import {
  addIcons,
  barButton,
  choice,
  chosenIn,
  drawer,
  dropdown,
  facts,
  filtered,
  named,
  period,
  pullToRefresh,
  sheet,
  shownDay,
  titleBar,
} from '../../framework';
import { type fn_SysOrderBookViewModel, NEXT_DATE, type SystematicPlan } from '../../Trading/plans/book';
import { groupDigits } from '../../Trading/scrips/prices';

addIcons({ filterOutline });

export const SysOrderBook = (scope: SysOrderBookScope): TemplateResult => {
  const { SysOBData: model, SysOBDisplayName } = scope;
  const { from, to } = model.searched.period;
  return html`${titleBar(SysOBDisplayName, {
    end: barButton('Filter', 'filter-outline', scope.toggleFilter),
  })}
    <ion-content>
      ${pullToRefresh(scope, model.renew, 'plans')}
      ${filtered(`${shownDay(from)} – ${shownDay(to)}`, { text: 'Change', run: scope.toggleFilter })}
      ${stateNews(model.List.rows, ({ sSIPId, sSymbol, sStatusName }) => ({ key: sSIPId, name: sSymbol, state: sStatusName }))}
      <div class="page">
        ${pagedRows(scope, model.List, {
          rows: (plans) => records(plans, (plan) => planRecord(plan, scope)),
          empty: model.List.page?.told || emptyText(model),
          failed: 'Your plans could not be loaded',
        })}
      </div>
    </ion-content>
    ${filter(scope)}`;
};

function emptyText({ searched: { period, reqDateOrNextDate } }: fn_SysOrderBookViewModel): string {
  const days = `from ${shownDay(period.from)} to ${shownDay(period.to)}`;
  return `No plans with a ${reqDateOrNextDate === NEXT_DATE ? 'next' : 'request'} date ${days}`;
}

const LOOKS: Readonly<Record<string, 'done' | 'bad' | undefined>> = {
  Running: 'done',
  Executed: 'done',
  Cancelled: 'bad',
};

const amount = (figure: string, none = '–') => (numberOr(figure, 0) > 0 ? groupDigits(figure) : none);

const invested = ({ sInvestedBy, nInvestedVal }: SystematicPlan) => {
  const figure = groupDigits(nInvestedVal);
  if (/value|^2$/i.test(sInvestedBy)) return `₹${figure}`;
  return /quantity|^1$/i.test(sInvestedBy) ? `${figure} ${figure === '1' ? 'share' : 'shares'}` : figure;
};

const planRecord = (plan: SystematicPlan, scope: SysOrderBookScope) => {
  const { SysOBData: model } = scope;
  return record({
    name: titled(
      plan.sSymbol,
      [plan.sExchangeName, inWords(plan.sTransactionType)].filter(Boolean).join(' · '),
    ),
    figure: chip(plan.sStatusName, LOOKS[plan.sStatusName] ?? ''),
    note: `${invested(plan)}, ${plan.sFrequencyName.toLowerCase()}`,
    below: plan.sStatusName === 'Cancelled' ? html`<p class="reason">${plan.sCAARemark}</p>` : nothing,
    ...oneOpen(model, 'openPlan', plan.sSIPId),
    opened: () => html`
      ${facts(
        ['Next', dayInWords(plan.dtInstallmentDate) || '–'],
        ['Start date', dayInWords(plan.dtFrequencyStartDate) || '–'],
        ['Installments', plan.nNoOfInstallments],
        ['Every', plan.sFrequencyDetails || '–'],
        ['Cap price', amount(plan.nCapPrice, 'None')],
        ['Last price', amount(plan.nLTP)],
        ['Invested', amount(plan.nInvestmentValue)],
        ['Worth now', amount(plan.nCurrentValue)],
      )}
      ${actions(plan, scope)}
    `,
  });
};

const actions = (plan: SystematicPlan, scope: SysOrderBookScope) => {
  const { SysOBData: model } = scope;
  return html`<div class="actions">
    ${plan.DetVisible ? html`<button type="button" @click=${() => void scope.GetDOB(plan)}>Details</button>` : nothing}
    ${plan.ModifyVisible ? html`<button type="button" @click=${() => scope.ModifyOrder(plan)}>Modify</button>` : nothing}
    ${
      plan.sStopText
        ? html`<button
            type="button"
            ?disabled=${model.isResting(plan)}
            @click=${() => void model.ChangeStatus(plan)}
          >
            ${plan.sStopText}
          </button>`
        : nothing
    }
  </div>`;
};

const DATES = [
  { Name: 'Request date', Value: 1 },
  { Name: 'Next date', Value: 2 },
];

const filter = (scope: SysOrderBookScope) => {
  const model = scope.SysOBData;
  const list = (
    label: string,
    member: keyof fn_SysOrderBookViewModel & string,
    data: { Name: string; Value: string }[],
  ) => named(label, dropdown(model, member, { data, label }));
  return drawer({
    handle: PLAN_FILTER,
    side: 'bottom',
    title: 'Filter plans',
    moved: (isOpen) => isOpen || model.dropUnapplied(),
    content: () =>
      sheet(
        html`${list('Asset', 'SelectedAsset', model.AssetArr)} ${list('Status', 'SelectedStatus', model.StatusArr)}
        ${list('Type', 'SelectedType', model.TransactionTypeArr)}
        ${choice({
          label: 'Date',
          values: DATES,
          ...chosenIn(model, 'reqDateOrNextDate'),
        })}
        ${period(model.period, {
          latest: new Date(inIndia().getFullYear() + 10, 11, 31),
          isAhead: model.reqDateOrNextDate === NEXT_DATE,
        })}`,
        { text: 'Reset', run: model.ClearAll },
        {
          text: 'Apply',
          run: () => {
            void model.DisplayOrderBook();
            scope.closeFilter();
          },
        },
      ),
  });
};
