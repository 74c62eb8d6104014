import { html, nothing, type TemplateResult } from 'lit-html';
import type { ListState } from '../../Common/pagedList';
import { type MoversModel, type MoversScope, ROWS } from '../../Controllers/market/moversScreen';
import type { Figure } from '../../communicator/records';
import { dayFacts } from '../../directives/dayFacts';
import { inWords } from '../../directives/orderLabels';
import { type ScripRowActions, scripRows } from '../../directives/scripRow';
import { choice, dropdown, facts, placeholder, pullToRefresh, titleBar } from '../../framework';
import type { fn_Mover, MoversKind } from '../../Trading/market/movers';
import { inLakhs } from '../../Trading/scrips/amounts';
import { groupDigits } from '../../Trading/scrips/prices';
import './movers.css';

/** The servers tell traded values in lakhs. */
const LAKH = 100_000;

const amount = (figure: number) => (figure > 0 ? inLakhs(figure) : '–');
const tradedVolume = ({ Volume }: fn_Mover) => amount(Number(Volume));
const tradedValue = ({ Val }: fn_Mover) => amount(Number(Val) * LAKH);

/** What a pair of lists is called. */
export interface MoversNames {
  title: string;
  kinds: readonly [string, string];
  /** The figure by which they are ranked, where rows show it nowhere else. */
  rank?: (row: fn_Mover, kind: MoversKind) => string;
}

export const GAINERS: MoversNames = { title: 'Top movers', kinds: ['Gainers', 'Losers'] };
export const MOST_ACTIVE: MoversNames = {
  title: 'Most active',
  kinds: ['Volume', 'Value'],
  // it stays on one line
  rank: (row, kind) =>
    (kind === 1 ? `Vol ${tradedVolume(row)}` : `Value ${tradedValue(row)}`).replaceAll(' ', '\u00a0'),
};

/** Three rows on the dashboard, with a way to all of them. */
export const moversCard = (
  model: MoversModel,
  names: MoversNames,
  actions: ScripRowActions<fn_Mover>,
): TemplateResult => html`<section class="card movers">
  <div class="head">
    <h2>${names.title}</h2>
    <button class="quiet" aria-label="View all: ${names.title}" @click=${() => model.showAll()}>View all</button>
  </div>
  ${choices(model, names)} ${rows(model, names, actions)}
</section>`;

/** The same list as a screen of its own. */
export const moversList = (scope: MoversScope, names: MoversNames): TemplateResult => {
  const model = scope.MoversModel;
  return html`${titleBar(names.title)}
    <ion-content>
      ${pullToRefresh(scope, () => model.Refresh())}
      <div class="page" data-handle=${ROWS}>
        <section class="card movers full">${choices(model, names)} ${rows(model, names, scope.rowActions, dayOfMover)}</section>
      </div>
    </ion-content>`;
};

function choices(model: MoversModel, { kinds }: MoversNames): TemplateResult {
  const markets = model.ddData.map(({ Name, Value }) => ({ Name: marketName(Name), Value }));
  const instruments = model.InstrumentType.map((name) => ({ Name: inWords(name), Value: name }));
  return html`<div class="movers-choice">
    ${choice({
      label: 'List',
      values: kinds.map((Name, place) => ({ Name, Value: (place + 1) as MoversKind })),
      chosen: model.RequestType,
      choose: (kind) => model.choose(kind),
    })}
    ${dropdown(model, 'SelectedExc', { data: markets, changed: () => model.OnExcChange(), label: 'Market' })}
    ${
      instruments.length > 1
        ? dropdown(model, 'SelInstrumentType', {
            data: instruments,
            changed: () => model.OnInstTypeChange(),
            label: 'Instrument',
          })
        : nothing
    }
  </div>`;
}

/** "NSE CASH" as "NSE cash". */
const marketName = (description: string) => description.replace(/ .*/, (rest) => rest.toLowerCase());

function rows(
  model: MoversModel,
  { kinds, rank }: MoversNames,
  actions: ScripRowActions<fn_Mover>,
  details?: (row: fn_Mover) => TemplateResult,
): unknown {
  if (model.list.length > 0)
    return scripRows(model.list, actions, details, rank && ((row) => rank(row, model.RequestType)));
  const name = kinds[model.RequestType - 1]!.toLowerCase();
  return html`<div class="movers-none">${emptyList(model.state, `No ${name} here today`, () => model.Refresh())}</div>`;
}

/** What stands in a card whose list has no rows. */
export function emptyList(state: ListState, empty: string, retry?: () => void): TemplateResult {
  if (state === 'loading') return placeholder('loading');
  if (state !== 'failed') return html`<p class="none muted">${empty}</p>`;
  return placeholder('failed', 'This could not be loaded', retry && { text: 'Try again', run: retry });
}

const dayOfMover = (row: fn_Mover) =>
  html`${dayFacts(row)}
  ${facts(
    ['Previous close', groupDigits(String(row.ClosePrice))],
    ['Best bid', offered(row.BuyPrice)],
    ['Best offer', offered(row.SellPrice)],
    ['Volume', tradedVolume(row)],
    // the longest figure has free room beside it
    ...(row.Val === '' ? [] : [['Value', tradedValue(row)] as const]),
  )}`;

const offered = (price: Figure) => (Number(price) > 0 ? groupDigits(String(price)) : '–');
