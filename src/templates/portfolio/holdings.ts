import { html, nothing, type TemplateResult } from 'lit-html';
import { gain } from '../../directives/gain';
import { pagedRows } from '../../directives/pagedRows';
import { oneOpen, record, records } from '../../directives/record';
import { scripDetail } from '../../directives/scripDetail';
import { facts, listEnd, sortHeads } from '../../framework';
import type { ScreenScope } from '../../framework/types';
import { shownQuantity } from '../../Trading/exchange/lotSizes';
import type { Side } from '../../Trading/portfolio/holdingOrders';
import type { fn_HoldingViewViewModel, HoldingOrder } from '../../Trading/portfolio/holdings';
import type { HoldingsPage } from '../../Trading/portfolio/holdingsReply';
import type { Balance, fn_Holding } from '../../Trading/portfolio/holdingValue';
import { signed } from '../../Trading/scrips/amounts';
import { FormatNumber } from '../../Trading/scrips/prices';
import './holdings.css';

export interface HoldingsScope extends ScreenScope {
  DPHVModel: fn_HoldingViewViewModel;
  /** The one that is open. */
  openHolding: string | undefined;
}

const HEADS: readonly { Name: string; Value: HoldingOrder }[] = [
  { Name: 'Today', Value: 'today' },
  { Name: 'Gain', Value: 'gain' },
  { Name: 'Value', Value: 'value' },
];

/** One that nobody knows is a dash. */
export const amount = (figure: number | undefined) => (figure === undefined ? '–' : FormatNumber(figure, 2));
const count = (quantity: number) => shownQuantity(quantity, false);
const percent = (share: number | undefined) => (share === undefined ? '' : ` (${signed(share)}%)`);

/** The live holdings with their heads, or why there are none. */
export function holdings(scope: HoldingsScope, withPlaces = false): TemplateResult {
  const model = scope.DPHVModel;
  const { sorting } = model;
  const row = (holding: fn_Holding) =>
    holdingRecord(scope, holding, {
      order: (side) => void model.OpenOrderEntry(holding, side),
      isDay: sorting.by === 'today',
      withPlaces,
    });
  const reload = () => void model.RefreshMyHoldingData();
  return html`${missingPart(model.List.page, reload)}
  ${pagedRows(scope, model.List, {
    rows: () =>
      records(
        model.CombineStocks,
        row,
        sortHeads(sorting, HEADS, () => model.sort()),
      ),
    empty: 'My Holdings Data Not Available!',
    failed: 'Your holdings could not be loaded',
    refusal: model.refusal,
  })}`;
}

const MISSING = {
  shares: 'A part of your shares could not be read',
  costs: 'What your purchases of today have cost could not be read',
};

/** Above a list that tells less than the client has. */
export const missingPart = (page: Pick<HoldingsPage, 'missing'> | undefined, reload: () => void) =>
  page?.missing ? listEnd(MISSING[page.missing], { text: 'Try again', run: reload }) : nothing;

export interface HoldingRecordOptions {
  order: (side: Side) => void;
  /** The list is sorted by what the day has brought. */
  isDay?: boolean;
  withPlaces?: boolean;
}

/** One share: what it is worth, and what it has earned. */
export function holdingRecord(
  scope: { openHolding: string | undefined },
  holding: fn_Holding,
  { order, isDay = false, withPlaces = false }: HoldingRecordOptions,
): TemplateResult {
  const { MarketValue, MTM, MTMPerc, todaysGL, PurchaseValue, BuyAvgPrice, TotalBlocked, LTP } = holding;
  // one of them in every row at each price, both in the open one alone
  const today = () => (todaysGL === undefined ? '–' : gain(todaysGL));
  const earned = () => (MTM === undefined ? '–' : gain(MTM, `${signed(MTM)}${percent(MTMPerc)}`));
  return record({
    name: scripDetail(holding.ScripDetail, { note: quantityOf(holding) }),
    figure: amount(MarketValue),
    note: isDay ? html`Today ${today()}` : earned(),
    ...oneOpen(scope, 'openHolding', holding.Key),
    opened: () => html`${facts(
      ['Price now', amount(Number(LTP) || undefined)],
      isDay ? ['Gain', earned()] : ['Today', today()],
      ['Cost', BuyAvgPrice === undefined ? 'Not known' : amount(PurchaseValue)],
      // the closed row tells it of all others
      ...(TotalBlocked > 0 ? [['Average cost', amount(BuyAvgPrice)] as const] : []),
    )}
    ${withPlaces ? places(holding) : nothing}
    <div class="actions">
      <button class="buy" @click=${() => order('BUY')}>Buy</button>
      <button class="sell" @click=${() => order('SELL')}>Sell</button>
    </div>`,
  });
}

/** Value and gain count what is free. */
function quantityOf({ TotalFree, TotalBlocked, BuyAvgPrice }: fn_Holding): string {
  if (TotalBlocked > 0)
    return `${count(TotalFree)} of ${count(TotalFree + TotalBlocked)} · ${count(TotalBlocked)} blocked`;
  if (TotalFree === 0) return 'None free';
  return `${count(TotalFree)} ${BuyAvgPrice === undefined ? '· cost not known' : `at ${FormatNumber(BuyAvgPrice, 2)}`}`;
}

/** Where the shares lie, and what of them may be sold. */
export function places({ DP, Pool, SAR, Today }: fn_Holding): TemplateResult {
  const line = (name: string, { Avail, Block, Free }: Balance) =>
    html`<tr>
      <th scope="row">${name}</th>
      <td>${count(Avail)}</td>
      <td>${count(Block)}</td>
      <td>${count(Free)}</td>
    </tr>`;
  return html`<table class="places">
    <thead>
      <tr>
        <th scope="col">Quantity</th>
        <th scope="col">Available</th>
        <th scope="col">Blocked</th>
        <th scope="col">Free</th>
      </tr>
    </thead>
    <tbody>
      ${line('Depository', DP)} ${line('Pool', Pool)} ${line('SAR (receivable)', SAR)} ${line('Today', Today)}
    </tbody>
  </table>`;
}
