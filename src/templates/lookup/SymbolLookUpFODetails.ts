import { html, nothing, type TemplateResult } from 'lit-html';
import type { LookUpScope } from '../../Controllers/lookup/ctrl_LookUp';
import { strikes } from '../../directives/contractChoice';
import { change, value } from '../../directives/indexRows';
import { scripDetail } from '../../directives/scripDetail';
import { choice, dropdown, named, pills } from '../../framework';
import type { ContractPicker } from '../../Trading/lookup/contractPicker';
import type { fn_Scrip } from '../../Trading/scrips/scrip';

/** One contract out of the futures or options of a symbol, and what to do with it. */
export const SymbolLookUpFODetails = (scope: LookUpScope, picker: ContractPicker): TemplateResult => {
  const { contract } = picker;
  const { isSettling } = scope.LookUpData;
  return html`<div class="sheet">
      ${named(
        'Expiry',
        (picker.expiries.length > 3 ? pills : choice)({
          label: 'Expiry',
          values: picker.expiries.map(({ ExpiryDate, DisplayExpiryDate }) => ({
            Name: DisplayExpiryDate || ExpiryDate,
            Value: ExpiryDate,
          })),
          chosen: picker.expiry,
          choose: (expiry) => picker.chooseExpiry(expiry),
        }),
      )}
      ${picker.isOption ? option(picker, isSettling) : nothing}
    </div>
    <div class="sheet-end">
      ${isSettling ? SETTLING : contract ? line(scope, contract) : nothing}
      ${actions(scope, contract, isSettling)}
    </div>`;
};

function line({ LookUpData: model }: LookUpScope, contract: fn_Scrip): TemplateResult {
  const row = model.priced(contract);
  return html`<div class="scrip-line">
    ${scripDetail(contract)}<span class="number"><strong>${value(row)}</strong>${change(row)}</span>
  </div>`;
}

/** In the place of the contract: who reads one buys that one. */
const SETTLING = html`<div class="scrip-line muted">Waiting for a price …</div>`;

const option = (picker: ContractPicker, isSettling: boolean) =>
  html`${named(
    'Option type',
    choice({
      label: 'Option type',
      values: picker.optionTypes,
      chosen: picker.optionType,
      choose: (type) => picker.chooseType(type),
    }),
  )}
  ${strikes(
    picker.offered.map(({ StrikePrice }) => StrikePrice),
    isSettling ? undefined : picker.contract?.StrikePrice,
    (price) => {
      const contract = picker.offered.find(({ StrikePrice }) => StrikePrice === price);
      if (contract) picker.chooseContract(contract);
    },
  )}`;

function actions(
  { LookUpData: model }: LookUpScope,
  contract: fn_Scrip | undefined,
  isSettling: boolean,
): TemplateResult {
  const { ProfileList } = model;
  const lists = ProfileList.map((list) => ({ Name: list.ProfileName, Value: list }));
  return html`<div class="actions">
      <button class="buy" ?disabled=${isSettling} @click=${() => void model.CallOE('BUY', contract)}>Buy</button>
      <button class="sell" ?disabled=${isSettling} @click=${() => void model.CallOE('SELL', contract)}>Sell</button>
      <button ?disabled=${isSettling} @click=${() => void model.GoToQuoteDetails(contract)}>Quote</button>
    </div>
    <div class="entry">
      ${lists.length > 0 ? dropdown(model, 'SelectedProfile', { data: lists, label: 'Watch list' }) : nothing}
      <button class="quiet" ?disabled=${isSettling || model.isAdding} @click=${() => void model.AddToWatchList(contract)}>
        Add to list
      </button>
    </div>`;
}
