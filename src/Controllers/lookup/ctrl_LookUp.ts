import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ScreenScope } from '../../framework/types';
import { forThisVisit } from '../../Services/thisVisit';
import { fn_LookupViewModel, type SegmentChoice } from '../../Trading/lookup/model';
import type { ContractGroup } from '../../Trading/lookup/search';

export const PICKER = 'lookUpContract';
export const RESULTS = 'scrollLookUp';

export interface LookUpScope extends ScreenScope {
  /** On the way back it is as the client has left it. */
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
  let isHere = true;
  scope.pickerMoved = (isOpen) => {
    if (!isOpen && isHere) scope.LookUpData.ClosePicker();
  };
  scope.on('ScreenBeforeEnter', () => {
    ScenaGlobal.LastVisitedMenu = [];
    ScenaGlobal.LastVisitedMenuData.clear();
    const visit = forThisVisit<{ model?: fn_LookupViewModel }>({});
    visit.model?.Resume(scope);
    scope.LookUpData = visit.model ??= new fn_LookupViewModel(scope);
    isHere = true;
  });
  scope.on('ScreenAfterEnter', () => {
    // the end of a move closes what is open
    if (scope.LookUpData.picker) void scope.after(0, () => Handles.drawer(PICKER)?.open());
  });
  scope.on('ScreenBeforeLeave', () => {
    isHere = false;
    Handles.drawer(PICKER)?.close();
    scope.LookUpData.DestroyView();
  });
}
