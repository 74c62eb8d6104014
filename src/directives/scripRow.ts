import { add, notificationsOutline } from 'ionicons/icons';
import { html, noChange, nothing, type TemplateResult } from 'lit-html';
import { Directive, type DirectiveResult, directive } from 'lit-html/directive.js';
import { addIcons, inView, longList } from '../framework';
import type { ScripAction } from '../Trading/order/openWithScrip';
import { withSign } from '../Trading/scrips/amounts';
import { groupDigits } from '../Trading/scrips/prices';
import type { fn_Scrip, Id } from '../Trading/scrips/scrip';
import { scripDetail } from './scripDetail';
import { scripLine } from './scripLine';
import { depthButton, openAlert, openDepth, openWatchLists } from './scripPopups';
import { sparkline } from './sparkline';

addIcons({ add, notificationsOutline });

/** What a row shows of its scrip; `fn_MWData` is one. */
export interface ShownScrip {
  ScripDetail: fn_Scrip;
  LTP: Id;
  NetChangeInRs: string;
  PercNetChange: string;
  PercChngDataTrend: string;
  Visible: boolean;
  /** The day's prices as an SVG path in a box of 560 by 280. */
  Chart?: { readonly path: string };
}

/** What the rows of a list do. One record for all redraws: with a new one every row is drawn anew. */
export interface ScripRowActions<Row extends ShownScrip> {
  /** A tap on the row. */
  toggle(row: Row): void;
  act(action: ScripAction, row: Row): void;
  /** A row has come into view or left it. */
  seen?(row: Row, isInView: boolean): void;
  /** Asked before anything else is opened for a row: its scrip may be another one by now. */
  isOffered?(row: Row): Promise<boolean>;
  /** In place of the plus that adds it to a watch list: "Delete", with an icon that the list has loaded. */
  extra?: { label: string; icon: string; run(row: Row): void };
}

/**
 * The rows of a price list in a card of their own, each with its actions while it is open:
 *
 *     ${scripRows(scope.MarketModel.MWScripList, scope.rowActions)}
 *
 * `details` draws what an open row tells of its scrip besides; `note` is a word that every row has beside its
 * contract.
 * A redraw touches only rows that have changed and are in view or near it.
 */
export const scripRows = <Row extends ShownScrip>(
  rows: readonly Row[],
  actions: ScripRowActions<Row>,
  details?: Details<Row>,
  note?: Note<Row>,
): TemplateResult =>
  html`<div class="card scrips" role="list">
    ${longList(rows, ROW_HEIGHT, (row) =>
      scripRow(row, actions as ScripRowActions<never>, details as Details<never> | undefined, note?.(row)),
    )}
  </div>`;

const ROW_HEIGHT = 65;

type Details<Row> = (row: Row) => TemplateResult;
type Note<Row> = (row: Row) => string;

class ScripRowDirective extends Directive {
  private row?: ShownScrip;
  private scrip?: fn_Scrip;
  private actions?: object;
  private price?: Id;
  private change?: string;
  private percentage?: string;
  private trend?: string;
  private isOpen?: boolean;
  private line?: string;
  private note?: string;

  render(row: ShownScrip, actions: ScripRowActions<never>, details?: Details<never>, note?: string): unknown {
    if (
      // what an open row tells besides may change with every quote
      !(row.Visible && details) &&
      row === this.row &&
      row.ScripDetail === this.scrip &&
      row.LTP === this.price &&
      row.NetChangeInRs === this.change &&
      row.PercNetChange === this.percentage &&
      row.PercChngDataTrend === this.trend &&
      row.Visible === this.isOpen &&
      row.Chart?.path === this.line &&
      note === this.note &&
      actions === this.actions
    )
      return noChange;
    this.row = row;
    this.scrip = row.ScripDetail;
    this.actions = actions;
    this.price = row.LTP;
    this.change = row.NetChangeInRs;
    this.percentage = row.PercNetChange;
    this.trend = row.PercChngDataTrend;
    this.isOpen = row.Visible;
    this.line = row.Chart?.path;
    this.note = note;
    return rowTemplate(
      row,
      actions as unknown as ScripRowActions<ShownScrip>,
      details as Details<ShownScrip> | undefined,
      note,
    );
  }
}

const scripRow: (
  row: ShownScrip,
  actions: ScripRowActions<never>,
  details?: Details<never>,
  note?: string,
) => DirectiveResult = directive(ScripRowDirective);

function rowTemplate(
  row: ShownScrip,
  actions: ScripRowActions<ShownScrip>,
  details?: Details<ShownScrip>,
  note?: string,
): TemplateResult {
  const { ScripDetail: scrip } = row;
  const seen = actions.seen && inView((isInView) => actions.seen!(row, isInView));
  return html`<div class="scrip" role="listitem" ${seen}>
    ${scripLine(
      scripDetail(scrip, { note }),
      html`${sparkline(row)} ${Number(row.LTP) === 0 ? noPrice : price(row)}`,
      { tap: () => actions.toggle(row), isOpen: row.Visible },
    )}
    ${row.Visible ? [details?.(row), band(row, actions)] : nothing}
  </div>`;
}

/** Nothing has been traded, or nobody follows the scrip. */
const noPrice = html`<span class="number muted">–</span>`;

const price = (row: ShownScrip): TemplateResult =>
  html`<span class="number">
    <strong>${groupDigits(String(row.LTP))}</strong>
    <small class=${row.PercChngDataTrend}>${withSign(groupDigits(row.NetChangeInRs))} ${withSign(row.PercNetChange)}</small>
  </span>`;

function band(row: ShownScrip, actions: ScripRowActions<ShownScrip>): TemplateResult {
  const act = (action: ScripAction) => () => actions.act(action, row);
  const open = (popup: (scrip: fn_Scrip) => void) => async () => {
    if (!actions.isOffered || (await actions.isOffered(row))) popup(row.ScripDetail);
  };
  const { extra } = actions;
  return html`<div class="actions">
      <button class="buy" @click=${act('BUY')}>Buy</button>
      <button class="sell" @click=${act('SELL')}>Sell</button>
      <button @click=${act('quote')}>Quote</button>
      <button @click=${act('chart')}>Chart</button>
    </div>
    <div class="actions">
      ${depthButton(open(openDepth))}
      ${iconButton('Set an alert', 'notifications-outline', open(openAlert))}
      ${
        extra
          ? iconButton(extra.label, extra.icon, () => extra.run(row))
          : iconButton('Add to a watch list', 'add', open(openWatchLists))
      }
    </div>`;
}

const iconButton = (label: string, icon: string, run: () => void): TemplateResult =>
  html`<button aria-label=${label} @click=${run}><ion-icon name=${icon} aria-hidden="true"></ion-icon></button>`;
