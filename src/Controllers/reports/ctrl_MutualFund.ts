import type { ScreenScope } from '../../framework/types';
import { type FundReportName, fn_MutualFundReports } from '../../Trading/reports/mutualFunds';

export interface MutualFundScope extends ScreenScope {
  mfReportsModel: fn_MutualFundReports;
  choose(report: FundReportName): void;
}

export function MutualFundCtrl(scope: MutualFundScope): void {
  scope.choose = (report) => scope.mfReportsModel.show(report);
  scope.on('ScreenBeforeEnter', () => {
    scope.mfReportsModel = new fn_MutualFundReports(scope);
    void scope.mfReportsModel.logIn();
  });
}
