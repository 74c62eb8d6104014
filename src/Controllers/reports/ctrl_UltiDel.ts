import { fn_UltimateDelReport } from '../../Trading/reports/deliveries';
import { type ReportScope, reportScreen } from './reportScreen';

export type UltiDelScope = ReportScope<fn_UltimateDelReport>;

export const UltiDelCtrl = (scope: UltiDelScope): void =>
  reportScreen(scope, () => new fn_UltimateDelReport(scope));
