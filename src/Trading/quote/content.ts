/** Standalone or consolidated figures. */
export type StatementType = 'S' | 'C';
export type ResultsKind = 'Quarterly' | 'Half-Yearly' | 'Yearly';
