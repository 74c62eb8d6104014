import { html, nothing, type TemplateResult } from 'lit-html';
import type { ConversionScope } from '../../Controllers/positions/netPositions';
import { inWords } from '../../directives/orderLabels';
import { replaced } from '../../directives/replaced';
import { scripDetail } from '../../directives/scripDetail';
import { checked, choice, chosenIn, facts, field, named } from '../../framework';
import { countsLots, shownQuantity } from '../../Trading/exchange/lotSizes';
import { type fn_PosConvModel, QUANTITY_KINDS, type QuantityKind } from '../../Trading/positions/conversion';

const KINDS: Record<QuantityKind, string> = {
  'Net Quantity': 'Net',
  'Buy Quantity': 'Bought',
  'Sell Quantity': 'Sold',
};

export const CONVERTED = 'converted-position';

/** From one product to another, without a trade. */
export const PositionConversion = (scope: ConversionScope): TemplateResult => {
  const { PosiConversion: model } = scope;
  const { position, fault } = model;
  const wrong = (name: string) => (fault?.field === name ? fault.text : undefined);
  return html`<div class="fields">
    ${scripDetail(position.ScripDetail, { note: inWords(position.Product_Type), id: CONVERTED })}
    ${model.isCombined ? nothing : kinds(model)}
    ${named(
      'Quantity',
      html`<input
        class="input"
        inputmode="numeric"
        maxlength="8"
        @focus=${replaced}
        ${field(model, 'ModifiedQuantity')}
      />`,
      { wrong: wrong('quantity') },
    )}
    ${shares(model)}
    ${named(
      'Convert to',
      choice({
        label: 'Convert to',
        values: model.ToProduct.map((Value) => ({ Name: inWords(Value.ProductTypeName), Value })),
        ...chosenIn(model, 'SelToProd'),
      }),
      { wrong: wrong('product') ?? wrong('exchange') },
    )}
    <div class="actions">
      <button @click=${scope.ClosePositionConv}>Cancel</button>
      <button class="chosen" @click=${checked(scope.SubmitPositionConv)}>Convert</button>
    </div>
  </div>`;
};

const kinds = (model: fn_PosConvModel) => {
  const isInLots = countsLots(model.position.SegmentId);
  return named(
    'Position',
    choice<QuantityKind>({
      label: 'Position',
      values: QUANTITY_KINDS.map((Value) => ({
        Name: `${KINDS[Value]} ${shownQuantity(model.quantityOf(Value), isInLots)}`,
        Value,
      })),
      chosen: model.NetPosSelQty,
      choose: (kind) => model.OnChangeQty(kind),
    }),
  );
};

/** What each exchange gives. */
const shares = ({ arryExeWiseQty: parts }: fn_PosConvModel) =>
  parts.length === 0
    ? nothing
    : facts(
        ...parts.map(
          ({ part, Quantity }) =>
            [part.ScripDetail.ExchangeName, shownQuantity(Quantity, countsLots(part.SegmentId))] as const,
        ),
      );
