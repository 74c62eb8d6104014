/** Standalone or consolidated figures. */
export type StatementType = 'S' | 'C';
export type ResultsKind = 'Quarterly' | 'Half-Yearly' | 'Yearly';

export interface NewsItem {
  headline: string;
  time: string;
  /** Markup from outside. */
  text: string;
}

/** News of a company, commodity or currency, the newest first. */
export type ScripNews = (symbol: string, segment: number) => Promise<readonly NewsItem[] | undefined>;

declare module '../../Common/Global' {
  interface GlobalState {
    /** Its section of the quote appears once there is one. */
    ScripNews?: ScripNews;
  }
}
