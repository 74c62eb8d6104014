import { searchOutline } from 'ionicons/icons';
import { html, type TemplateResult } from 'lit-html';
import { dayInWords } from '../../Common/dates';
import { type DPScope, FILTER } from '../../Controllers/portfolio/ctrl_DP';
import { type DepositoryTransaction, STATUSES, TYPES } from '../../DPGateway/transactions';
import { gain } from '../../directives/gain';
import { chip } from '../../directives/orderState';
import { pagedRows } from '../../directives/pagedRows';
import { oneOpen, record, records, titled } from '../../directives/record';
import {
  addIcons,
  barButton,
  choice,
  chosenIn,
  drawer,
  facts,
  filtered,
  named,
  pair,
  period,
  pullToRefresh,
  sheet,
  shownDay,
  slideBox,
  summary,
  titleBar,
} from '../../framework';
import { shownQuantity } from '../../Trading/exchange/lotSizes';
import { rupees, signed, signedRupees } from '../../Trading/scrips/amounts';
import { holdings } from './holdings';

addIcons({ searchOutline });

export const DP = (scope: DPScope): TemplateResult => html`
  ${titleBar('DP Gateway', { end: barButton('Search', 'search-outline', scope.openLookUp) })}
  ${slideBox({
    handle: 'DPSlides',
    tabs: ['Holding view', 'Transaction report'],
    swipe: false,
    moved: scope.onSlideMove,
    pages: [() => holdingView(scope), () => transactions(scope)],
  })}
  ${drawer({
    handle: FILTER,
    side: 'bottom',
    title: 'Filter transactions',
    moved: (isOpen) => isOpen || scope.DPTRModel.dropUnapplied(),
    content: () => filter(scope),
  })}
`;

function holdingView(scope: DPScope): TemplateResult {
  const { DPHVModel: model } = scope;
  const { TotalMarketValue, TotalPurchaseValue: cost, TotalMTM } = model.Totals;
  const { isKnown } = model;
  return html`${pullToRefresh(scope, () => model.RefreshMyHoldingData(), 'holdings')}
    <div class="page">
      ${summary({
        label: 'Market value',
        figure: isKnown ? rupees(TotalMarketValue) : '–',
        below: pair(
          ['Purchase value', isKnown ? rupees(cost) : '–'],
          [
            'MTM',
            isKnown ? gain(TotalMTM, signedRupees(TotalMTM)) : '–',
            isKnown ? gain(TotalMTM, `${signed(cost && (TotalMTM / cost) * 100)}%`) : undefined,
          ],
        ),
      })}
      ${holdings(scope, true)}
    </div>`;
}

function transactions(scope: DPScope): TemplateResult {
  const { DPTRModel: model } = scope;
  return html`${pullToRefresh(scope, () => model.refresh(), 'transactions')}
    ${filtered(chosen(scope), { text: 'Change', run: scope.openFilter })}
    <div class="page">
      ${pagedRows(scope, model.List, {
        rows: (rows) => records(rows, (row) => transaction(scope, row)),
        empty: 'No Data Found!',
        failed: 'Your transactions could not be loaded',
        refusal: model.refusal,
      })}
    </div>`;
}

/** "01 Nov 2026 – 30 Nov 2026 · Success · Hold" */
function chosen({ DPTRModel: { asked } }: DPScope): string {
  const { isByDate, from, to, status, type } = asked;
  const [first, last] = [shownDay(from), shownDay(to)];
  const days = first === last ? first : `${first} – ${last}`;
  const name = (entries: readonly { Name: string; Value: unknown }[], value: unknown) =>
    entries.findIndex(({ Value }) => Value === value) > 0
      ? entries.find(({ Value }) => Value === value)!.Name
      : '';
  return [isByDate ? days : 'All days', name(STATUSES, status), name(TYPES, type)]
    .filter(Boolean)
    .join(' · ');
}

const LOOKS: Record<string, 'done' | 'bad' | undefined> = { SUCCESS: 'done', FAILURE: 'bad', FAILED: 'bad' };

const transaction = (scope: DPScope, row: DepositoryTransaction) =>
  record({
    name: titled(row.scripName, `${row.type} · ${dayInWords(row.time)}`),
    figure: shownQuantity(row.quantity, false),
    note: chip(row.status, LOOKS[row.status.toUpperCase()]),
    // a hold of several shares has one id
    ...oneOpen(scope, 'openTransaction', `${row.id} ${row.isin}`),
    opened: () =>
      facts(
        ['DP name', row.dpName],
        ['DP id', row.dpId],
        ['Initiated by', row.initiatedBy],
        ['Transaction id', row.id],
        ['ISIN no.', row.isin],
      ),
  });

function filter({ DPTRModel: model, submit }: DPScope): TemplateResult {
  const { filter } = model;
  return sheet(
    html`${named(
      'Transactions',
      choice({
        label: 'Transactions',
        values: [
          { Name: 'All', Value: false },
          { Name: 'Date', Value: true },
        ],
        ...chosenIn(filter, 'isByDate'),
      }),
    )}
    ${filter.isByDate ? period(filter) : ''}
    ${named(
      'Status',
      choice({
        label: 'Status',
        values: [...STATUSES],
        ...chosenIn(filter, 'status'),
      }),
    )}
    ${named(
      'Transaction type',
      choice({
        label: 'Transaction type',
        values: [...TYPES],
        ...chosenIn(filter, 'type'),
      }),
    )}`,
    { text: 'Reset', run: () => model.ResetDrawerFields() },
    { text: 'Submit', run: submit },
  );
}
