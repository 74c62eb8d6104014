import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ScreenScope } from '../../framework/types';
import { fn_LookupViewModel, type SegmentChoice } from '../../Trading/lookup/model';
import type { ContractGroup } from '../../Trading/lookup/search';

export const PICKER = 'lookUpContract';
export const RESULTS = 'scrollLookUp';

export interface LookUpScope extends ScreenScope {
  /** A new one at each visit. */
  LookUpData: fn_LookupViewModel;
  typed(): void;
  choose(segment: SegmentChoice): void;
  openGroup(group: ContractGroup): void;
  pickerMoved(isOpen: boolean): void;
}

export function LookUpCtrl(scope: LookUpScope): void {
  const { Handles } = ScenaGlobal;
  const toTop = () => Handles.scroll(RESULTS)?.toTop();
  scope.typed = () => {
    scope.LookUpData.GetSymbolForSearchText();
    toTop();
  };
  scope.choose = (segment) => {
    scope.LookUpData.SelectionChange(segment);
    toTop();
    document.getElementById('look-up')?.focus();
  };
  scope.openGroup = (group) => {
    scope.LookUpData.ShowFutOptionDetails(group);
    Handles.drawer(PICKER)?.open();
  };
  scope.pickerMoved = (isOpen) => {
    if (!isOpen) scope.LookUpData.ClosePicker();
  };
  scope.on('ScreenBeforeEnter', () => {
    ScenaGlobal.LastVisitedMenu = [];
    ScenaGlobal.LastVisitedMenuData.clear();
    scope.LookUpData = new fn_LookupViewModel(scope);
  });
  scope.on('ScreenBeforeLeave', () => {
    Handles.drawer(PICKER)?.close();
    scope.LookUpData.DestroyView();
  });
}
