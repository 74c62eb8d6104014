import { html, nothing, type TemplateResult } from 'lit-html';
import type { StockViewScope } from '../../Controllers/portfolio/ctrl_RptSV';
import { gain } from '../../directives/gain';
import { pagedRows } from '../../directives/pagedRows';
import { oneOpen, record, records } from '../../directives/record';
import { scripDetail } from '../../directives/scripDetail';
import { facts, pair, placeholder, pullToRefresh, slideBox, summary, titleBar } from '../../framework';
import { shownQuantity } from '../../Trading/exchange/lotSizes';
import type { Balance, fn_Holding } from '../../Trading/portfolio/holdingValue';
import { rupees, signed, signedRupees } from '../../Trading/scrips/amounts';
import { FormatNumber } from '../../Trading/scrips/prices';
import { holdingRecord, missingPart, places } from './holdings';

/** One list for each place where shares may lie. */
const VIEWS: readonly { tab: string; rows: (scope: StockViewScope) => TemplateResult }[] = [
  { tab: 'Combined view', rows: combined },
  { tab: 'DP + pool holding', rows: dpAndPool },
  { tab: 'SAR + today holding', rows: sarAndToday },
];

export const StockView = (scope: StockViewScope): TemplateResult => html`
  ${titleBar('Holdings')}
  ${slideBox({
    handle: 'StockViewSlides',
    tabs: VIEWS.map(({ tab }) => tab),
    pages: VIEWS.map(
      ({ tab, rows }) =>
        () =>
          view(scope, tab, () => rows(scope)),
    ),
  })}
`;

function view(scope: StockViewScope, name: string, rows: () => TemplateResult): TemplateResult {
  const { RptSVModel: model } = scope;
  return html`${pullToRefresh(scope, () => model.GetStockView(), name)}
    <div class="page">
      ${pagedRows(scope, model.List, {
        rows,
        empty: 'You hold no shares',
        failed: 'Your holdings could not be loaded',
        refusal: model.refusal,
      })}
    </div>`;
}

function combined(scope: StockViewScope): TemplateResult {
  const { RptSVModel: model } = scope;
  const totals = model.Totals;
  const earned = (label: string, sum: number, share: number) =>
    [label, gain(sum, signedRupees(sum)), gain(share, `${signed(share)}% of value`)] as const;
  const isCostKnown = !model.List.page?.missing;
  return html`${missingPart(model.List.page, () => void model.GetStockView())}
  ${summary({
    label: 'Current value',
    figure: rupees(totals.CurrentValue),
    below: html`${pair(
      earned('Today', totals.TodaysGain, totals.TodaysGainPercentage),
      isCostKnown ? earned('Total gain', totals.PandLValue, totals.PandLPercentage) : ['Total gain', '–'],
    )}
    ${facts(['Invested', isCostKnown ? FormatNumber(totals.InvestedValue, 2) : '–'])}`,
  })}
  ${records(model.CombineStocks, (holding) =>
    holdingRecord(scope, holding, { order: (side) => scope.order(holding, side), withPlaces: true }),
  )}`;
}

const sum = (one: Balance, other: Balance): Balance => ({
  Avail: one.Avail + other.Avail,
  Block: one.Block + other.Block,
  Free: one.Free + other.Free,
});

const count = (quantity: number) => shownQuantity(quantity, false);

function partial(
  scope: StockViewScope,
  rows: readonly fn_Holding[],
  empty: string,
  quantity: (holding: fn_Holding) => Balance,
  actions: (holding: fn_Holding, free: number) => unknown,
): TemplateResult {
  if (rows.length === 0) return html`<div class="card">${placeholder('empty', empty)}</div>`;
  return records(rows, (holding) => {
    const { Avail, Block, Free } = quantity(holding);
    return record({
      name: scripDetail(holding.ScripDetail),
      figure: count(Avail),
      note: Block > 0 ? `${count(Free)} free · ${count(Block)} blocked` : `${count(Free)} free`,
      ...oneOpen(scope, 'openHolding', holding.Key),
      opened: () => html`${places(holding)}${actions(holding, Free)}`,
    });
  });
}

function dpAndPool(scope: StockViewScope): TemplateResult {
  return partial(
    scope,
    scope.RptSVModel.DPPOOLStocks,
    'No shares with the depository or in the pool',
    ({ DP, Pool }) => sum(DP, Pool),
    (holding) => html`<div class="actions">
      <button class="buy" @click=${() => scope.order(holding, 'BUY')}>Buy</button>
      <button class="sell" @click=${() => scope.order(holding, 'SELL')}>Sell</button>
    </div>`,
  );
}

function sarAndToday(scope: StockViewScope): TemplateResult {
  return partial(
    scope,
    scope.RptSVModel.SARTODAYSStock,
    'No shares are on their way',
    ({ SAR, Today }) => sum(SAR, Today),
    (holding, free) => {
      const { SAR, Today } = holding;
      const sell = (quantity: number) => () => scope.orderRecent('SELL', holding, quantity);
      return html`<div class="actions">
          <button class="buy" @click=${() => scope.orderRecent('BUY', holding, 1)}>Buy</button>
          <button class="sell" @click=${sell(free)}>Sell</button>
        </div>
        ${
          SAR.Free > 0 && Today.Free > 0
            ? html`<div class="actions">
                <button @click=${sell(SAR.Free)}>Sell receivable</button>
                <button @click=${sell(Today.Free)}>Sell today's</button>
              </div>`
            : nothing
        }`;
    },
  );
}
