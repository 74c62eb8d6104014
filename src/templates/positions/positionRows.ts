import { html, nothing, type TemplateResult } from 'lit-html';
import { SHARE_SEGMENTS } from '../../Common/segments';
import type { NetPositionsScope } from '../../Controllers/positions/netPositions';
import { gain } from '../../directives/gain';
import { uppercased } from '../../directives/inputFilters';
import { inWords, shownPrice } from '../../directives/orderLabels';
import { pagedRows } from '../../directives/pagedRows';
import { oneOpen, record, records } from '../../directives/record';
import { scripDetail } from '../../directives/scripDetail';
import { choice, facts, field, pills, placeholder, pullToRefresh, summary } from '../../framework';
import { countsLots, shownQuantity } from '../../Trading/exchange/lotSizes';
import { GetProductTypeValue } from '../../Trading/known/orderCodes';
import type { fn_NetPosition } from '../../Trading/known/position';
import { DAILY, EXPIRY, type PositionType } from '../../Trading/known/readPositions';
import { conversionRefusal } from '../../Trading/positions/conversion';
import { inLakhs, signedRupees } from '../../Trading/scrips/amounts';
import { FormatNumber } from '../../Trading/scrips/prices';
import './positionRows.css';

/** All that scrolls of a screen, or of its slide. */
export const netPositions = (scope: NetPositionsScope): TemplateResult => {
  const model = scope.NetPoss;
  return html`${pullToRefresh(scope, () => model.ResfreshNetPosition(), 'positions')}
    <div class="page positions">
      ${total(scope)} ${segments(scope)} ${symbol(scope)}
      ${pagedRows(scope, model.List, {
        rows: () => rows(scope),
        empty: 'No open positions',
        failed: 'Your positions could not be loaded',
      })}
    </div>`;
};

function total({ NetPoss: model }: NetPositionsScope): TemplateResult {
  const { dblSumMTM: sum, NpsList: shown } = model;
  const isKnown = shown.some(({ MTM }) => MTM !== undefined);
  return summary({
    label: 'MTM',
    figure: isKnown ? gain(sum, signedRupees(sum)) : '–',
    choice: choice<PositionType>({
      label: 'Positions',
      values: [
        { Name: 'Daily', Value: DAILY },
        { Name: 'Expiry', Value: EXPIRY },
      ],
      chosen: model.selectedPostype,
      choose: (type) => model.OnPositionChange(type),
    }),
  });
}

const SEGMENT_WORDS: Record<string, string | undefined> = {
  ALL: 'By exchange',
  'ALL Combined': 'All',
  'EQUITY FAO': 'Equity F&O',
};

/** One group is no choice. */
function segments({ NetPoss: model }: NetPositionsScope): unknown {
  const { arrSegment: names, SelSegment: chosen } = model;
  if (names.length < 3) return nothing;
  return pills({
    label: 'Segment',
    values: names.map((Value) => ({ Name: SEGMENT_WORDS[Value] ?? inWords(Value), Value })),
    chosen,
    choose: (name) => model.OnNetPositionFilterChange(name),
  });
}

/** So many are found at a glance. */
const SHORT_LIST = 8;

function symbol({ NetPoss: model }: NetPositionsScope): unknown {
  if (model.List.rows.length <= SHORT_LIST && model.SelSymbol === '') return nothing;
  const changed = () => model.OnNetPositionFilterChange();
  return html`<input
    class="input"
    type="search"
    aria-label="Symbol"
    placeholder="All symbols"
    autocomplete="off"
    autocapitalize="characters"
    autocorrect="off"
    spellcheck="false"
    ${field(model, 'SelSymbol', { changed, filter: uppercased })}
  />`;
}

function rows(scope: NetPositionsScope): TemplateResult {
  const { NpsList: shown } = scope.NetPoss;
  if (shown.length === 0) return html`<div class="card">${placeholder('empty', 'No positions here')}</div>`;
  const isClosed = ({ Net_Qty }: fn_NetPosition) => Net_Qty === 0;
  const card = (list: readonly fn_NetPosition[]) => records(list, (position) => row(scope, position));
  const closed = shown.filter(isClosed);
  return html`${closed.length < shown.length ? card(shown.filter((each) => !isClosed(each))) : nothing}
  ${closed.length > 0 ? html`<div class="head"><h2>Closed</h2></div>${card(closed)}` : nothing}`;
}

function row(scope: NetPositionsScope, position: fn_NetPosition): TemplateResult {
  const { MTM, LTP, ScripDetail } = position;
  return record({
    name: scripDetail(ScripDetail, { note: product(position) }),
    figure: MTM === undefined ? '–' : gain(MTM),
    note:
      position.Net_Qty === 0
        ? 'Closed'
        : `${quantity(position, position.Net_Qty)} · now ${Number(LTP) ? shownPrice(LTP) : '–'}`,
    ...oneOpen(scope, 'openPosition', position.Key),
    opened: () => html`${terms(position)} ${actions(scope, position)}`,
  });
}

/** Contracts are carried forward unless they say something else. */
export function product({ Product_Type, ScripDetail }: fn_NetPosition): string {
  const isShare = SHARE_SEGMENTS.has(ScripDetail.ScripDet.MktSegId);
  return !isShare && GetProductTypeValue(Product_Type) === 'D' ? '' : inWords(Product_Type);
}

const quantity = ({ SegmentId }: fn_NetPosition, held: number) => shownQuantity(held, countsLots(SegmentId));

/** Up to a lakh to the paisa, so that it is seen to be quantity times price. */
const worth = (amount: number) => (Math.abs(amount) < 1e5 ? FormatNumber(amount, 2) : inLakhs(amount));

const terms = (position: fn_NetPosition) =>
  facts(
    ['Bought', quantity(position, position.Buy_Qty)],
    ['Average', shownPrice(position.Avg_Buy_Pr)],
    ['Value', worth(position.Buy_Value)],
    ['Sold', quantity(position, position.Sell_Qty)],
    ['Average', shownPrice(position.Avg_Sell_Pr)],
    ['Value', worth(position.Sell_Value)],
    ['Net quantity', quantity(position, position.Net_Qty)],
    ['Net price', shownPrice(position.Net_Price)],
    ['Net value', worth(position.Net_Val)],
  );

function actions(scope: NetPositionsScope, position: fn_NetPosition): TemplateResult {
  const { NetPoss: model } = scope;
  const isUnderWay = model.isUnderWay(position);
  const side = position.Net_Qty > 0 ? 'sell' : 'buy';
  const isClosed = position.Net_Qty === 0;
  // what was bought and sold on one exchange can still change its product
  if (isClosed && conversionRefusal(position)) return html`${nothing}`;
  return html`<div class="actions">
    ${
      isClosed
        ? nothing
        : html`<button class=${side} ?disabled=${isUnderWay} @click=${() => void model.SquareOff(position)}>
            Square off
          </button>`
    }
    <button ?disabled=${isUnderWay} @click=${() => void scope.convert(position)}>Convert</button>
  </div>`;
}
