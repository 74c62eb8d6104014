import { addOutline } from 'ionicons/icons';
import { html, nothing, type TemplateResult } from 'lit-html';
import { type LookUpScope, PICKER, RESULTS } from '../../Controllers/lookup/ctrl_LookUp';
import { ShowPopUpForWatchList } from '../../directives/addToWatchList';
import { change, value } from '../../directives/indexRows';
import { oneOpen, record, records, titled } from '../../directives/record';
import { exchangeTag, scripDetail } from '../../directives/scripDetail';
import { depthButton, openDepth } from '../../directives/scripPopups';
import { takesFocus } from '../../directives/takesFocus';
import { addIcons, drawer, field, pills, placeholder, titleBar } from '../../framework';
import { SEGMENTS, type SegmentChoice } from '../../Trading/lookup/model';
import type { ContractGroup } from '../../Trading/lookup/search';
import type { fn_Scrip } from '../../Trading/scrips/scrip';
import { SymbolLookUpFODetails } from './SymbolLookUpFODetails';

addIcons({ addOutline });

const CHOICES = (Object.keys(SEGMENTS) as SegmentChoice[]).map((Value) => ({
  Name: Value[0] + Value.slice(1).toLowerCase(),
  Value,
}));

/** "equity futures" */
const placeOf = (choice: SegmentChoice): string =>
  choice === 'EQUITY' ? 'shares' : `${choice.toLowerCase()}s`;

/** Finds a contract by some letters of its symbol or of the company. */
export const SymbolLookUp = (scope: LookUpScope): TemplateResult => {
  const { LookUpData: model } = scope;
  const searchField = html`<input
    id="look-up"
    class="input search"
    type="search"
    placeholder="Symbol or company"
    aria-label="Symbol or company"
    autocomplete="off"
    autocapitalize="characters"
    autocorrect="off" spellcheck="false"
    enterkeyhint="search"
    ${takesFocus()}
    ${field(model, 'symbol', { changed: scope.typed, filter: (text) => text.toUpperCase() })}
  />`;
  const segments = pills({
    label: 'Segment',
    values: CHOICES,
    chosen: model.Sel_Segment,
    choose: scope.choose,
  });
  return html`${titleBar(searchField, { below: segments })}
    <ion-content><div class="page" data-handle=${RESULTS}>${results(scope)}</div></ion-content>
    ${drawer({
      handle: PICKER,
      side: 'bottom',
      title: 'Search contract',
      content: () => (model.picker ? SymbolLookUpFODetails(scope, model.picker) : nothing),
      moved: scope.pickerMoved,
    })}`;
};

function results(scope: LookUpScope): unknown {
  const { LookUpData: model } = scope;
  const { state, rows, groups } = model.search;
  if (state === 'idle') return html`<p class="hint muted">Two letters are enough.</p>`;
  if (state === 'loading') return placeholder('loading');
  if (state === 'failed')
    return placeholder('failed', 'The search got no answer', { text: 'Try again', run: scope.typed });
  if (rows.length === 0)
    return placeholder('empty', `Nothing found for ${model.symbol} among ${placeOf(model.Sel_Segment)}`);
  return groups.length > 0
    ? records(groups, (group) => groupRow(scope, group))
    : records(rows, (scrip) => scripRow(scope, scrip));
}

const groupRow = (scope: LookUpScope, group: ContractGroup) => {
  const { DisplaySymbol, SecurityDesc } = group.scripObj;
  const about = html`${exchangeTag(group.scripObj)} ${SecurityDesc}`;
  return record({ name: titled(DisplaySymbol, about), tap: () => scope.openGroup(group) });
};

const scripRow = (scope: LookUpScope, scrip: fn_Scrip) =>
  record({
    name: scripDetail(scrip, { note: scrip.SecurityDesc }),
    ...(scope.LookUpData.openRow === scrip ? priceOf(scope, scrip) : {}),
    ...oneOpen(scope.LookUpData, 'openRow', scrip),
    opened: () => actions(scope, scrip),
  });

/** Before he buys, the client sees at what price. */
function priceOf({ LookUpData: model }: LookUpScope, scrip: fn_Scrip) {
  const row = model.priced(scrip);
  return { figure: value(row), note: change(row) };
}

function actions(scope: LookUpScope, scrip: fn_Scrip): TemplateResult {
  const { LookUpData: model } = scope;
  const add = () => void (model.isGuest ? model.AddToWatchList(scrip) : ShowPopUpForWatchList(scope, scrip));
  return html`<div class="actions">
    <button class="buy" @click=${() => void model.CallOE('BUY', scrip)}>Buy</button>
    <button class="sell" @click=${() => void model.CallOE('SELL', scrip)}>Sell</button>
    <button @click=${() => void model.GoToQuoteDetails(scrip)}>Quote</button>
    ${depthButton(() => openDepth(scrip))}
    <button aria-label="Add to a watch list" @click=${add}><ion-icon name="add-outline"></ion-icon></button>
  </div>`;
}
