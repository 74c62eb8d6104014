import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ScreenScope } from '../../framework/types';

/** What every report of the back office offers; it is made anew at each visit. */
export interface ReportScope<Report> extends ScreenScope {
  report: Report;
  toggleFilter(): void;
  closeFilter(): void;
}

export const REPORT_FILTER = 'LRDrawer';

export function reportScreen<Report extends { fetch(): Promise<void> }>(
  scope: ReportScope<Report>,
  make: () => Report,
): void {
  const drawer = () => ScenaGlobal.Handles.drawer(REPORT_FILTER);
  scope.toggleFilter = () => drawer()?.toggle();
  scope.closeFilter = () => drawer()?.close();
  scope.on('ScreenBeforeEnter', () => {
    scope.report = make();
    void scope.report.fetch();
  });
}
