import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { DeliveryScope } from '../../DPGateway/delivery';
import type { SummaryScope } from './ctrl_EDISRequestSummary';

/** For a screen from which shares are sold: the client then authorises them without leaving it. */
export function showsSummary(scope: DeliveryScope): void {
  scope.OpenCDSLSummaryModal = async (objCDSL) => {
    const { EDISRequestSummary } = await import('../../templates/order/EDISRequestSummary');
    if (scope.ended) return;
    const own = scope.child<SummaryScope>({ objCDSL, boolIsOpenInModal: true });
    await new Promise<void>((closed) => {
      const dialog = ScenaGlobal.ModalDialog.create({
        template: EDISRequestSummary,
        scope: own,
        hidden: closed,
      });
      objCDSL.close = dialog.hide;
      dialog.show();
    });
    own.end();
  };
}
