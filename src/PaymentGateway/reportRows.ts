import { escapeMarkup } from '../Common/text';

/** The tables of the gateway's reports: rows end with "$", cells with "|". The order of the columns is the server's. */
export type ReportRow = readonly string[];

export const reportRows = (text: string | null | undefined): ReportRow[] =>
  text ? text.split('$').map((row) => row.split('|')) : [];

/** For a message: "12:05 · 250.00 · Paid", each in a paragraph of its own. */
export const rowTexts = (rows: readonly ReportRow[]): string =>
  rows.map((row) => `<p>${escapeMarkup(row.filter(Boolean).join(' · '))}</p>`).join('');
