import type { ScreenScope } from '../../framework/types';
import { fn_NetPosModel } from '../../Trading/positions/netPositions';

/** What a screen needs that shows the net positions; the template of the same name draws them. */
export interface NetPositionsScope extends ScreenScope {
  NetPoss: fn_NetPosModel;
  /** The one that is open. */
  openPosition: string | undefined;
}

/** Made at each visit. Prices are live while the positions are shown. */
export function netPositions(scope: NetPositionsScope) {
  const model = new fn_NetPosModel(scope);
  scope.NetPoss = model;
  return {
    show: () => void model.Load(),
    hide: () => model.Pause(),
    end: () => model.DestroyView(),
  };
}
