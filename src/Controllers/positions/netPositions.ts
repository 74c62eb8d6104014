import type { ScreenScope } from '../../framework/types';
import { fn_NetPosModel } from '../../Trading/positions/netPositions';

/** What a screen needs that shows the net positions, drawn by the template of the same name. */
export interface NetPositionsScope extends ScreenScope {
  NetPoss: fn_NetPosModel;
  /** The one that is open. */
  openPosition: string | undefined;
}

/** `Load` and `Pause` the model when its rows come into view and leave it. It ends with the screen. */
export function netPositions(scope: NetPositionsScope): fn_NetPosModel {
  const model = new fn_NetPosModel(scope);
  scope.NetPoss = model;
  scope.on('ScreenBeforeLeave', () => model.DestroyView());
  return model;
}
