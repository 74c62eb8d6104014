import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { ShowPopUpForWatchList } from '../../directives/addToWatchList';
import type { ScripRowActions } from '../../directives/scripRow';
import type { ScreenScope } from '../../framework/types';
import type { ScannedShare } from '../../Services/content/scanners';
import { awaitRecord } from '../../Services/content/vendorScrip';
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
    extra: {
      label: 'Add to a watch list',
      icon: 'add',
      run: async ({ ScripDetail }) => {
        const scrip = await ScenaGlobal.State.loadHere(() => awaitRecord(ScripDetail));
        if (scrip) void ShowPopUpForWatchList(scope, scrip);
      },
    },
  };
  scope.on('ScreenEnter', () => void model.Refresh());
  scope.on('ScreenBeforeLeave', () => {
    const { scan, segment } = model;
    keepParameter(SCREEN, { scan, segment } satisfies ScanSelection);
  });
}
