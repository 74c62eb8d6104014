/** A record of the content vendor; figures come as texts or numbers. */
export type ContentRecord = Record<string, unknown>;

type Answer<Content = ContentRecord> = Promise<Content | undefined>;
/** Standalone or consolidated figures. */
export type StatementType = 'S' | 'C';
export type ResultsKind = 'Quarterly' | 'Half-Yearly' | 'Yearly';

/**
 * What the client of the content vendor tells of a company, as the vendor's replies hold it. Nothing: the vendor
 * has none. A request that fails rejects.
 */
export interface CompanyContent {
  getCompanyAddress(code: string): Answer;
  getKeyPersonalInfo(code: string): Answer;
  getCompanyBackground(code: string, section: string): Answer;
  getCompanySectorInfo(code: string): Answer;
  getShareHoldingPattern(code: string): Answer;
  getCompanyResults(
    kind: ResultsKind,
    code: string,
    records: number,
    type: StatementType,
  ): Answer<ContentRecord[]>;
  getCompanyBalanceSheet(code: string, type: StatementType): Answer;
  getCompanyProfitLoss(code: string, type: StatementType): Answer;
  getCompanyFinancialRatio(code: string, type: StatementType): Answer;
  getCompanyMFHolding(code: string, rows: string): Answer;
  getPutCallRatio(symbol: string, expiry: string): Answer<ContentRecord[]>;
}

export interface NewsItem {
  headline: string;
  time: string;
  /** Markup from outside. */
  text: string;
}

/** News of a company, commodity or currency, the newest first. */
export type ScripNews = (symbol: string, segment: number) => Answer<readonly NewsItem[]>;

declare module '../../Common/Global' {
  interface GlobalState {
    /** Its sections of the quote appear once there is one. */
    CMOTSService?: CompanyContent;
    ScripNews?: ScripNews;
  }
}
