import { html, type TemplateResult } from 'lit-html';
import { dayInWords } from '../../Common/dates';
import type { LedgerScope } from '../../Controllers/reports/ctrl_Ledger';
import { gain } from '../../directives/gain';
import { record, titled } from '../../directives/record';
import { choice, facts, summary } from '../../framework';
import type { LedgerBook, LedgerKind, LedgerRow } from '../../Trading/reports/ledger';
import { rupees } from '../../Trading/scrips/amounts';
import { FormatNumber } from '../../Trading/scrips/prices';
import { reportFilter, reportPage } from './reportPage';

const BOOKS: { Name: string; Value: LedgerBook }[] = [
  { Name: 'Equity', Value: 'equity' },
  { Name: 'Commodity', Value: 'commodity' },
];
const KINDS: LedgerKind[][] = [
  ['Transfers', 'Bills', 'JV'],
  ['All debit entries', 'All credit entries'],
];
const NAMES: Readonly<Record<string, string | undefined>> = {
  PY: 'Payment',
  RE: 'Receipt',
  JV: 'Journal voucher',
};

const money = (amount: number) => FormatNumber(amount, 2);

export const Ledger = (scope: LedgerScope): TemplateResult => {
  const { report } = scope;
  const { accountNow: account, year } = report;
  return reportPage<LedgerRow>(scope, {
    title: 'Ledger',
    heads: [
      { Name: 'Date', Value: 'TransactionDate' },
      { Name: 'Amount', Value: 'amount', rises: true },
      { Name: 'Balance', Value: 'balance', rises: true },
    ],
    top: html`${choice({
      label: 'Ledger',
      values: BOOKS,
      chosen: report.SelectedReport,
      choose: (book) => {
        if (book === report.SelectedReport) return;
        report.SelectedReport = book;
        void report.fetch();
      },
    })}
    ${summary({
      label: account ? `Balance · ${BOOKS.find(({ Value }) => Value === account.book)!.Name}` : 'Balance',
      figure: account ? rupees(account.value) : '–',
      below: facts(
        ['Last received', account ? money(account.received) : '–'],
        ['Last paid', account ? money(account.paid) : '–'],
        ['Dr + Cr', report.isKnown ? money(report.TotalAmount) : '–'],
      ),
    })}`,
    row: (row, opens) =>
      record({
        name: titled(NAMES[row.voucher.slice(0, 2)] ?? 'Bill', dayInWords(row.date)),
        figure: html`${money(row.amount)} ${row.AmtCrDr}`,
        // nothing left is as bad as a debt
        note: gain(row.balance > 0 ? 1 : -1, money(row.balance)),
        ...opens,
        opened: () => html`
          ${facts(['Voucher', row.voucher || '–'], ['Exchange', row.Exchange || '–'], ['Cheque', row.ChqNo || '–'])}
          <p class="told">${row.desc}</p>
        `,
      }),
    empty: 'No entries in this period',
    filter: reportFilter(scope, KINDS, { earliest: year.from, latest: year.to }),
  });
};
