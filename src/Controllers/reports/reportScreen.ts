import { inIndia } from '../../Common/dates';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ScreenScope } from '../../framework/types';
import { onNewDay } from '../../Trading/known/newDay';

/** What every report of the back office offers; it is made anew at each visit. */
export interface ReportScope<Report> extends ScreenScope {
  report: Report;
  /** Pulled to refresh. */
  renew(): Promise<void>;
  toggleFilter(): void;
  closeFilter(): void;
}

export const REPORT_FILTER = 'LRDrawer';

export function reportScreen<Report extends { fetch(): Promise<void>; refresh(): Promise<void> }>(
  scope: ReportScope<Report>,
  make: () => Report,
): void {
  const drawer = () => ScenaGlobal.Handles.drawer(REPORT_FILTER);
  scope.toggleFilter = () => drawer()?.toggle();
  scope.closeFilter = () => drawer()?.close();

  let day = '';
  const today = () => inIndia().toDateString();
  const begin = () => {
    day = today();
    scope.report = make();
    return scope.report.fetch();
  };
  scope.renew = () => (day === today() ? scope.report.refresh() : begin());
  scope.on('ScreenBeforeEnter', () => void begin());
  // the balance of a ledger that is open over night is yesterday's
  let end = () => {};
  scope.on('ScreenEnter', () => {
    end = onNewDay(() => {
      if (day !== today()) void begin();
    });
  });
  scope.on('ScreenBeforeLeave', () => end());
}
