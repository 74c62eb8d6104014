import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ScreenScope } from '../../framework/types';
import { forThisVisit } from '../../Services/thisVisit';
import { fn_OptionValueModel } from '../../Trading/calculators/optionValue';
import { goBack } from '../shell/ctrl_App';

const FORM_BACK = 102;

export interface OptionValueScope extends ScreenScope {
  OptionValueData: fn_OptionValueModel;
}

export function OptionValueCalCtrl(scope: OptionValueScope): void {
  scope.on('ScreenBeforeEnter', () => {
    scope.OptionValueData = forThisVisit(new fn_OptionValueModel());
  });
  // from the results the back key leads to the form, as the arrow does
  let endBack = () => {};
  scope.on('ScreenEnter', () => {
    endBack = ScenaGlobal.BackButton.register(FORM_BACK, () => {
      if (!scope.OptionValueData.show) return goBack();
      scope.OptionValueData.GoToCalcPanel();
      scope.refresh();
    });
  });
  scope.on('ScreenBeforeLeave', () => endBack());
}
