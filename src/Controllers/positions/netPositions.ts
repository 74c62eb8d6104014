import { Global } from '../../Common/Global';
import type { DeliveryScope } from '../../DPGateway/delivery';
import { device } from '../../device';
import { sentenceCase } from '../../framework/sentenceCase';
import type { ScreenScope } from '../../framework/types';
import type { fn_NetPosition } from '../../Trading/known/position';
import type { fn_PosConvModel } from '../../Trading/positions/conversion';
import { fn_NetPosModel } from '../../Trading/positions/netPositions';
import { CONVERTED, PositionConversion } from '../../templates/positions/PositionConversion';
import { showsSummary } from '../order/deliverySummary';

/** What a screen needs that shows the net positions; the template of the same name draws them. */
export interface NetPositionsScope extends DeliveryScope {
  NetPoss: fn_NetPosModel;
  /** The one that is open. */
  openPosition: string | undefined;
  convert(position: fn_NetPosition): Promise<void>;
}

/** Of one opening. */
export interface ConversionScope extends ScreenScope {
  PosiConversion: fn_PosConvModel;
  SubmitPositionConv(): void;
  ClosePositionConv(): void;
}

/** Made at each visit. Prices are live while the positions are shown. */
export function netPositions(scope: NetPositionsScope) {
  showsSummary(scope);
  const model = new fn_NetPosModel(scope);
  scope.NetPoss = model;
  scope.convert = async (position) => {
    const PosiConversion = await model.Convert(position);
    if (!PosiConversion) return;
    const form = scope.child<ConversionScope>({ PosiConversion });
    const popup = Global.Popup.show({
      title: sentenceCase('Position Conversion'),
      template: PositionConversion,
      describedBy: CONVERTED,
      scope: form,
      closed: () => {
        device.keyboard.showAccessoryBar(false);
        form.end();
      },
    });
    device.keyboard.showAccessoryBar(true);
    form.ClosePositionConv = popup.close;
    form.SubmitPositionConv = () => {
      const sent = PosiConversion.OnSubmit(scope);
      if (!sent) return;
      popup.close();
      void sent.then(() => model.ResfreshNetPosition());
    };
  };
  return {
    show: () => void model.Load(),
    hide: () => model.Pause(),
    end: () => model.DestroyView(),
  };
}
