import { fn_GlobalReports } from '../../Trading/reports/profitAndLoss';
import { type ReportScope, reportScreen } from './reportScreen';

export type GlobalReportsScope = ReportScope<fn_GlobalReports>;

export const GlobalReportsCtrl = (scope: GlobalReportsScope): void =>
  reportScreen(scope, () => new fn_GlobalReports(scope));
