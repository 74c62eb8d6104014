import { html, type TemplateResult } from 'lit-html';
import { dayInWords, inIndia } from '../../Common/dates';
import type { GlobalReportsScope } from '../../Controllers/reports/ctrl_GlobalReports';
import { gain } from '../../directives/gain';
import { record, titled } from '../../directives/record';
import { choice, facts, pair, summary } from '../../framework';
import type { PortfolioRow, PositionKind, ReportKind } from '../../Trading/reports/profitAndLoss';
import { rupees, signed, signedRupees } from '../../Trading/scrips/amounts';
import { FormatNumber, groupDigits } from '../../Trading/scrips/prices';
import { reportFilter, reportPage } from './reportPage';

const REPORTS: { Name: string; Value: ReportKind }[] = [
  { Name: 'Equity', Value: 'equity' },
  { Name: 'F&O', Value: 'derivatives' },
  { Name: 'Commodity', Value: 'commodity' },
];
const KINDS: PositionKind[][] = [
  ['Open', 'Closed', 'All history'],
  ['Profit', 'Loss'],
];
const money = (amount: number) => FormatNumber(amount, 2);
const percent = (share: number) => `${signed(share)}%`;

/** The calendar reaches ten years back, and to the end of the next financial year. */
function offeredDays() {
  const year = inIndia().getFullYear();
  return { earliest: new Date(year - 10, 2, 29), latest: new Date(year + 1, 2, 31) };
}

export const GlobalReports = (scope: GlobalReportsScope): TemplateResult => {
  const { report } = scope;
  const { totals } = report;
  return reportPage<PortfolioRow>(scope, {
    title: 'Profit and loss',
    heads: [
      { Name: 'Name', Value: 'Security', rises: true },
      { Name: 'Cost', Value: 'AvgCost', rises: true },
      { Name: 'Quantity', Value: 'NetQty', rises: true },
      { Name: 'Gain', Value: 'ProfitLoss', rises: true },
    ],
    top: html`${choice({
      label: 'Report',
      values: REPORTS,
      chosen: report.SelectedReport,
      choose: (kind) => {
        if (kind === report.SelectedReport) return;
        report.SelectedReport = kind;
        void report.fetch();
      },
    })}
    ${summary({
      label: 'Value of open positions',
      figure: report.isKnown ? rupees(totals.value) : '–',
      below: report.isKnown
        ? html`${pair(
            [
              'Total gain',
              gain(totals.gain, signedRupees(totals.gain)),
              `${percent(totals.gainPercent)} of value`,
            ],
            [
              'Today',
              gain(totals.today, signedRupees(totals.today)),
              `${percent(totals.todayPercent)} of value`,
            ],
          )}
          ${facts(
            ['Gain below', gain(report.earned)],
            ...(report.settled ? [['Books of', dayInWords(report.settled)] as const] : []),
          )}`
        : pair(['Total gain', '–'], ['Today', '–']),
    })}`,
    row: (row, opens) =>
      record({
        name: titled(
          row.Security,
          row.NetQty === 0 ? 'Closed' : `${groupDigits(String(row.NetQty))} at ${money(row.AvgCost)}`,
        ),
        figure: gain(row.ProfitLoss),
        note: `now ${groupDigits(row.CMP)}`,
        ...opens,
        opened: () =>
          facts(
            ['Bought', `${groupDigits(row.PurchaseQty)} at ${money(row.PurchaseAvg)}`],
            ['Sold', `${groupDigits(row.SalesQty)} at ${money(row.SalesAvg)}`],
            ['Value', money(row.CurrentValue)],
            ['Today', gain(row.DaysGain)],
            ['Today %', percent(row.DaysGainPercentage)],
            ['Books of', dayInWords(row.date) || '–'],
          ),
      }),
    empty: 'Nothing in this period',
    filter: reportFilter(scope, KINDS, offeredDays()),
  });
};
