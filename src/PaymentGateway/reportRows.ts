/** The tables of the gateway's reports: rows end with "$", cells with "|". The order of the columns is the server's. */
export type ReportRow = readonly string[];

export const reportRows = (text: string | null | undefined): ReportRow[] =>
  text ? text.split('$').map((row) => row.split('|')) : [];
