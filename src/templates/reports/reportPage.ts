import { filterOutline } from 'ionicons/icons';
import { html, nothing, type TemplateResult } from 'lit-html';
import { inIndia } from '../../Common/dates';
import { REPORT_FILTER, type ReportScope } from '../../Controllers/reports/reportScreen';
import { pagedRows } from '../../directives/pagedRows';
import { oneOpen, records } from '../../directives/record';
import {
  addIcons,
  barButton,
  choice,
  drawer,
  filtered,
  named,
  type PeriodOptions,
  period,
  placeholder,
  pullToRefresh,
  type SortHead,
  sheet,
  shownDay,
  sortHeads,
  titleBar,
} from '../../framework';
import type { BackOfficeReport } from '../../Trading/reports/report';

addIcons({ filterOutline });

export interface ReportPageOptions<Row extends object> {
  title: string;
  heads: readonly SortHead<keyof Row>[];
  /** Above the rows: another report, the summary. */
  top?: unknown;
  row: (row: Row, opens: ReturnType<typeof oneOpen>) => TemplateResult;
  empty: string;
  filter?: { hides: unknown; drawer: TemplateResult };
}

/** A report of the back office: what it sums up, and its rows, sorted as the client likes. */
export function reportPage<Row extends object>(
  scope: ReportScope<BackOfficeReport<Row>>,
  { title, heads, top = nothing, row, empty, filter }: ReportPageOptions<Row>,
): TemplateResult {
  const { report } = scope;
  return html`${titleBar(title, {
    end: filter ? barButton('Filter', 'filter-outline', scope.toggleFilter) : nothing,
  })}
    <ion-content>
      ${pullToRefresh(scope, scope.renew, 'report')} ${filter?.hides}
      <div class="page">
        ${top}
        ${pagedRows(scope, report.List, {
          rows: () =>
            report.shown.length > 0
              ? records(
                  report.shown,
                  (each) => row(each, oneOpen(report, 'openRow', each)),
                  sortHeads(report.sorting as never, heads as never, report.sort),
                )
              : html`<div class="card">${placeholder('empty', 'The filter hides all entries')}</div>`,
          empty: report.List.page?.refusal || empty,
          failed: 'This report could not be loaded',
        })}
      </div>
    </ion-content>
    ${filter?.drawer}`;
}

export interface ReportFilter<Kind extends string> {
  kinds: Set<Kind>;
  period: { from: Date; to: Date };
  asked: { from: Date; to: Date; kinds: Kind[] };
  fetch(): Promise<void>;
}

/** A filter that was closed is none: another report asks for what is shown. */
function dropUnapplied<Kind extends string>({ kinds, period, asked }: ReportFilter<Kind>): void {
  Object.assign(period, { from: asked.from, to: asked.to });
  kinds.clear();
  for (const kind of asked.kinds) kinds.add(kind);
}

/** "All history" ends the others; any of the others ends it. */
export function reportFilter<Kind extends string>(
  scope: ReportScope<ReportFilter<Kind>>,
  groups: readonly (readonly Kind[])[],
  dates: PeriodOptions,
): { hides: TemplateResult; drawer: TemplateResult } {
  const { report } = scope;
  const ALL = 'All history';
  const toggle = (kind: Kind | typeof ALL) => {
    if (report.kinds.delete(kind as Kind)) return;
    if (kind === ALL) report.kinds.clear();
    report.kinds.delete(ALL as Kind);
    if (kind !== ALL || groups.flat().includes(ALL as Kind)) report.kinds.add(kind as Kind);
  };
  const { from, to } = report.asked;
  const kinds = report.asked.kinds.map((kind) => ` · ${kind}`).join('');
  return {
    hides: filtered(`${shownDay(from)} – ${shownDay(to)}${kinds}`, {
      text: 'Change',
      run: scope.toggleFilter,
    }),
    drawer: drawer({
      handle: REPORT_FILTER,
      side: 'bottom',
      title: 'Filter',
      moved: (isOpen) => isOpen || dropUnapplied(report),
      content: () =>
        sheet(
          html`${period(report.period, dates)}
          ${named(
            'Entries',
            html`${groups.map((values) => choice<string>({ label: 'Entries', values, chosen: [...report.kinds], choose: toggle as never }))}`,
          )}`,
          {
            text: 'Reset',
            run: () => {
              report.kinds.clear();
              const today = inIndia();
              Object.assign(report.period, { from: today, to: today });
            },
          },
          {
            text: 'Apply',
            run: () => {
              void report.fetch();
              scope.closeFilter();
            },
          },
        ),
    }),
  };
}
