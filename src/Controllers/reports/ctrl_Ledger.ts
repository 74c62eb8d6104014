import { fn_LedgerReport } from '../../Trading/reports/ledger';
import { type ReportScope, reportScreen } from './reportScreen';

export type LedgerScope = ReportScope<fn_LedgerReport>;

export const LedgerCtrl = (scope: LedgerScope): void => reportScreen(scope, () => new fn_LedgerReport(scope));
