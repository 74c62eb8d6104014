import type { ScripRowActions } from '../../directives/scripRow';
import type { ScreenScope } from '../../framework/types';
import type { ScannedShare } from '../../Services/content/scanners';
import { keepParameter, screenParameter } from '../../Services/screenParameter';
import { Scanner, type ScanSelection } from '../../Trading/market/scanners';
import { openWithScrip } from '../../Trading/order/openWithScrip';

const SCREEN = 'Main.Scanner';

export interface ScannerScope extends ScreenScope {
  Scanner: Scanner;
  rowActions: ScripRowActions<ScannedShare>;
}

/** Coming back from a quote shows the list that the client has left. */
export function ScannerCtrl(scope: ScannerScope): void {
  const model = new Scanner(scope, (screenParameter(SCREEN) ?? {}) as ScanSelection);
  scope.Scanner = model;
  scope.rowActions = {
    toggle: (row) => model.toggle(row),
    act: (action, row) => void openWithScrip(action, row),
  };
  scope.on('ScreenEnter', () => model.Activate());
  scope.on('ScreenBeforeLeave', () => {
    model.Deactivate();
    const { scan, segment } = model;
    keepParameter(SCREEN, { scan, segment } satisfies ScanSelection);
  });
}
