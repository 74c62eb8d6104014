import { html, nothing, type TemplateResult } from 'lit-html';
import { CONTRACTS } from '../../Controllers/quote/ctrl_QuoteDetails';
import { strikes } from '../../directives/contractChoice';
import { choice, chosenIn, drawer, named, pills } from '../../framework';
import type { ContractKind } from '../../Trading/quote/contractPicker';
import type { fn_BestFiveModel } from '../../Trading/quote/model';

const KINDS: { Name: string; Value: ContractKind }[] = [
  { Name: 'Futures', Value: 'futures' },
  { Name: 'Options', Value: 'options' },
];

/** "26MAR2026" as rows show it. */
const expiryName = (expiry: string) =>
  expiry.toUpperCase().replace(/^(\d\d) ?-?([A-Z]{3})-? ?\d\d(\d\d)$/, "$1 $2'$3");

/** The futures and options on the symbol that is shown. */
export const contractDrawer = (model: fn_BestFiveModel): TemplateResult =>
  drawer({ handle: CONTRACTS, side: 'bottom', title: 'Choose a contract', content: () => choices(model) });

function choices(model: fn_BestFiveModel): TemplateResult {
  const { Picker } = model;
  return html`<div class="sheet">
      ${
        Picker.ArrOptionType.length > 0
          ? choice({
              label: 'Contracts',
              values: KINDS,
              chosen: Picker.kind,
              choose: (kind) => model.chooseKind(kind),
            })
          : nothing
      }
      ${named(
        'Expiry',
        (Picker.ArrExpDate.length > 3 ? pills : choice)({
          label: 'Expiry',
          values: Picker.ArrExpDate.map((expiry) => ({ Name: expiryName(expiry), Value: expiry })),
          chosen: Picker.SelExpireDate,
          choose: (expiry) => Picker.OnExpiryChange(expiry),
        }),
      )}
      ${Picker.kind === 'options' ? option(model) : nothing}
    </div>
    <div class="sheet-end two">
      <button class="main" ?disabled=${hasNoOptions(model) || Picker.isSettling} @click=${() => model.GetScripInfo()}>Show quote</button>
    </div>`;
}

/** Commodities have futures for more expiries than options. */
const hasNoOptions = ({ Picker }: fn_BestFiveModel) =>
  Picker.kind === 'options' && Picker.ArrStrikePrice.length === 0;

function option(model: fn_BestFiveModel): TemplateResult {
  const { Picker } = model;
  if (hasNoOptions(model))
    return html`<p class="muted">No options expire on ${expiryName(Picker.SelExpireDate)}.</p>`;
  return html`${named(
    'Option type',
    choice({
      label: 'Option type',
      values: Picker.ArrOptionType,
      ...chosenIn(Picker, 'SelOptType'),
    }),
  )}
  ${strikes(Picker.ArrStrikePrice, Picker.isSettling ? undefined : Picker.SelStkPrice, (strike) => {
    Picker.SelStkPrice = strike;
  })}`;
}
