import { html, nothing, type TemplateResult } from 'lit-html';
import type { MutualFundScope } from '../../Controllers/reports/ctrl_MutualFund';
import { gain } from '../../directives/gain';
import { pagedRows } from '../../directives/pagedRows';
import { oneOpen, record, records, titled } from '../../directives/record';
import { facts, pills, placeholder, pullToRefresh, summary, titleBar } from '../../framework';
import type { FundReportName, fn_MutualFundReports } from '../../Trading/reports/mutualFunds';
import { ifNumber, rupees } from '../../Trading/scrips/amounts';

const REPORTS: { Name: string; Value: FundReportName }[] = [
  { Name: 'Summary', Value: 'summary' },
  { Name: 'Return', Value: 'return' },
  { Name: 'Holding', Value: 'holding' },
  { Name: 'Assets', Value: 'asset' },
  { Name: 'Categories', Value: 'category' },
];

export const MutualFund = (scope: MutualFundScope): TemplateResult => {
  const model = scope.mfReportsModel;
  return html`${titleBar('Mutual funds')}
    <ion-content>
      ${pullToRefresh(scope, model.logIn, 'funds')}
      <div class="page">${model.state === 'in' ? content(scope, model) : waiting(model)}</div>
    </ion-content>`;
};

const waiting = ({ state, refusal, logIn }: fn_MutualFundReports) => html`<div class="card">
  ${
    state === 'loading'
      ? placeholder('loading')
      : placeholder(state === 'refused' ? 'empty' : 'failed', refusal || 'Your funds could not be loaded', {
          text: 'Try again',
          run: () => void logIn(),
        })
  }
</div>`;

const content = (scope: MutualFundScope, model: fn_MutualFundReports) => {
  const { Present_Value = '', InvestAmount = '', Notional_GL = '', XIRR = '' } = model.summary ?? {};
  return html`${summary({
    label: 'Present value',
    figure: ifNumber(Present_Value, rupees) || '–',
    below: facts(
      ['Invested', InvestAmount || '–'],
      ['Notional gain', ifNumber(Notional_GL, gain) || '–'],
      ['Yearly return', XIRR ? `${XIRR}%` : '–'],
    ),
  })}
    ${pills({ label: 'Report', values: REPORTS, chosen: model.report, choose: scope.choose })}
    ${model.report === 'summary' ? summaryRefused(model) : rows(scope, model)}`;
};

const summaryRefused = ({ summaryRefusal, logIn }: fn_MutualFundReports) =>
  summaryRefusal
    ? html`<div class="card">
        ${placeholder('failed', summaryRefusal, { text: 'Try again', run: () => void logIn() })}
      </div>`
    : nothing;

const rows = (scope: MutualFundScope, model: fn_MutualFundReports) =>
  html`<div class="head"><h2>${model.MFHeaderText}</h2></div>
    ${pagedRows(scope, model.List, {
      rows: (funds) =>
        records(funds, (fund) =>
          record({
            name: titled(fund.name, fund.growth ? `${fund.growth}% a year` : nothing),
            figure: fund.amount,
            ...(fund.gain ? { note: ifNumber(fund.gain, gain) } : {}),
            ...(fund.details.length > 1
              ? {
                  ...oneOpen(model, 'openRow', fund),
                  opened: () =>
                    facts(
                      ...fund.details.map(
                        ([label, value]) =>
                          [label, (label === 'Gain' ? ifNumber(value, gain) : value) || '–'] as const,
                      ),
                    ),
                }
              : { note: `${fund.details[0]?.[1]}%` }),
          }),
        ),
      empty: 'Nothing here yet',
      failed: 'This report could not be loaded',
      refusal: model.reportRefusal,
    })}`;
