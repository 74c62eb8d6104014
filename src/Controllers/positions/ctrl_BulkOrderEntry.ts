import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ModalDialog, ScreenScope } from '../../framework/types';
import { screenParameter } from '../../Services/screenParameter';
import { forThisVisit } from '../../Services/thisVisit';
import {
  type BulkVisit,
  type fn_BulkOrder,
  fn_BulkOrderEntryModel,
} from '../../Trading/positions/bulkOrders';
import type { BulkOrders } from '../../Trading/positions/squareOff';
import { BulkOrderEntryModify } from '../../templates/positions/BulkOrderEntryModify';
import { showsSummary } from '../order/deliverySummary';

export interface BulkOrderScope extends ScreenScope {
  objBOEModel: fn_BulkOrderEntryModel;
  edit(row: fn_BulkOrder): void;
  modify(): void;
  closeEdit(): void;
}

export function BulkOrderEntryCtrl(scope: BulkOrderScope): void {
  let dialog: ModalDialog | undefined;
  showsSummary(scope);
  scope.edit = (row) => {
    scope.objBOEModel.ModifyOrderDetails(row);
    dialog?.show();
  };
  scope.modify = () =>
    void scope.objBOEModel.UpdatedOrder().then((isDone) => {
      if (isDone) dialog?.hide();
      scope.refresh();
    });
  scope.closeEdit = () => {
    dialog?.hide();
    scope.objBOEModel.CloseModel();
  };
  scope.on('ScreenBeforeEnter', ({ to }) => {
    const bulk = screenParameter(to) as BulkOrders | undefined;
    ScenaGlobal.SharedObject = null;
    const visit = forThisVisit<BulkVisit>({ wasHere: false, rows: new Map() });
    scope.objBOEModel = new fn_BulkOrderEntryModel(scope, bulk, visit);
    dialog = ScenaGlobal.ModalDialog.create({ template: BulkOrderEntryModify, scope });
  });
  scope.on('ScreenBeforeLeave', ({ to }) => {
    dialog?.remove();
    scope.objBOEModel.DestroyView(to);
  });
}
