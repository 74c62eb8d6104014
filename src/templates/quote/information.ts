import { html, type TemplateResult } from 'lit-html';
import { dayInWords } from '../../Common/dates';
import { facts, placeholder } from '../../framework';
import type { fn_BestFiveModel } from '../../Trading/quote/model';
import { inLakhs } from '../../Trading/scrips/amounts';
import { groupDigits } from '../../Trading/scrips/prices';

type Shown = readonly (readonly [label: string, figure: unknown])[];

/** Servers write "27 MAR 2026 00:00:00", and numbers without their groups. */
function readable(figure: unknown): unknown {
  if (typeof figure === 'object') return figure;
  const text = String(figure);
  if (/^\d+(\.\d+)?$/.test(text)) return groupDigits(text);
  return dayInWords(text.replace(/ 00:00:00$/, ''));
}

/** What says nothing of this scrip is left out. */
const said = (all: Shown) =>
  facts(
    ...all
      .filter(([, figure]) => !['', 'NA', '-', 'undefined'].includes(String(figure ?? '').trim()))
      .map(([label, figure]) => [label, readable(figure)] as const),
  );

/** The security of a share, or the terms of a contract. */
export function information(model: fn_BestFiveModel): TemplateResult {
  const { Information } = model;
  const name = Information.isSecurityInfo ? 'Security information' : 'Contract information';
  return html`<section class="card">
    <div class="head"><h2>${name}</h2></div>
    ${
      Information.state === 'shown'
        ? said(Information.isSecurityInfo ? security(model) : terms(model))
        : Information.state === 'loading'
          ? placeholder('loading')
          : placeholder('failed', `${name} could not be loaded`, {
              text: 'Try again',
              run: () => Information.DisplayDetails(),
            })
    }
  </section>`;
}

const dayBefore = (record: Record<string, unknown>): Shown => [
  ['Day before: open', record['PrevOpen']],
  ['Day before: high', record['PrevHigh']],
  ['Day before: low', record['PrevLow']],
  ['Day before: close', record['PrevClose']],
];

function security({ Information, MCap }: fn_BestFiveModel): Shown {
  const info = Information.security!;
  return [
    ['Market value', MCap ? inLakhs(MCap) : ''],
    ['Face value', info.FaceValue],
    ['Issued capital', info.IssuedCapital],
    ['ISIN', info.ISIN && html`<span class="code">${info.ISIN}</span>`],
    ['Market lot', info.MarketLot],
    ['Price tick', info.PriceTick],
    ['Quantity freeze', info.QtyFreeze],
    ['Margin', info.Margin],
    ['Multiplier', info.Multiplier],
    ['Call auction', info.CallAuction === 'YES' ? 'Yes' : info.CallAuction],
    ['Special pre-open', info.SPOS],
    ['Book closure from', info.StartDate],
    ['Book closure to', info.EndDate],
    ['Ex date', info.ExDate],
    ['Purpose', info.Purpose],
    ...dayBefore(info),
  ];
}

function terms({ Information }: fn_BestFiveModel): Shown {
  const info = Information.contract!;
  return [
    ['Underlying', info.ULAsset],
    ['Market lot', info.MarketLot],
    ['Lot unit', info.LotUnit],
    ['Price tick', info.PriceTick],
    ['Price quotation', info.PriceQuote],
    ['Delivery unit', info.Delivery_unit],
    ['Expiry', info.ExDate],
    ['Maturity', info.Maturity],
    ['Issued', info.IPDate],
    ['Contract starts', info.ContractStartDate],
    ['Contract ends', info.ContractEndDate],
    ['Tender from', info.TenderStartDate],
    ['Tender to', info.TenderEndDate],
    ['Delivery from', info.DelStartDate],
    ['Delivery to', info.DelEndDate],
    ['Largest quantity', info.MaxOrderQty],
    ['Largest value', info.MaxOrderValue],
    ['Multiplier', info.ExMultiplier],
    ['Near month', info.NearMonthId],
    ['Far month', info.FarMonthId],
    ['Margin', info.Margin],
    ['Initial, long', info.InLongMargin],
    ['Initial, short', info.InShortMargin],
    ['Other, long', info.OLongMargin],
    ['Other, short', info.OShortMargin],
    ['Exposure', info.ExMargin],
    ['Additional, long', info.AddLongMargin],
    ['Additional, short', info.AddShortMargin],
    ['Pre-expiry', info.AddPreMargin],
    ['Special cash, long', info.SPLGCMargin],
    ['Special cash, short', info.SPSHCMargin],
    ['Total, long', info.AppLongMargin],
    ['Total, short', info.AppShortMargin],
    ...dayBefore(info),
  ];
}
