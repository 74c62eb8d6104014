import type { ScreenScope } from '../../framework/types';
import { forThisVisit } from '../../Services/thisVisit';
import { fn_OptionValueModel } from '../../Trading/calculators/optionValue';

export interface OptionValueScope extends ScreenScope {
  OptionValueData: fn_OptionValueModel;
}

export function OptionValueCalCtrl(scope: OptionValueScope): void {
  scope.on('ScreenBeforeEnter', () => {
    scope.OptionValueData = forThisVisit(new fn_OptionValueModel());
  });
}
