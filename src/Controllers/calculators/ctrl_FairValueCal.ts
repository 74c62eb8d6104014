import type { ScreenScope } from '../../framework/types';
import { forThisVisit } from '../../Services/thisVisit';
import { fn_FairValueModel } from '../../Trading/calculators/fairValue';

export interface FairValueScope extends ScreenScope {
  FairValueData: fn_FairValueModel;
}

export function FairValueCalCtrl(scope: FairValueScope): void {
  scope.on('ScreenBeforeEnter', () => {
    scope.FairValueData = forThisVisit(new fn_FairValueModel());
  });
}
