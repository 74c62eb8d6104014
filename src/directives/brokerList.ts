import { html, type TemplateResult } from 'lit-html';
import { barButton, placeholder, sentenceCase, titleBar } from '../framework';
import type { ScreenScope } from '../framework/types';
import type { BrokerList } from '../Services/brokerList';
import './brokerList.css';

export interface BrokerListScope extends ScreenScope {
  /** In a dialog. A screen has the usual way back. */
  closeModal?(): void;
}

/** A list that the broker maintains as it stands, or why there is none. */
export function listed<Row>(
  scope: ScreenScope,
  model: BrokerList<Row>,
  empty: string,
  draw: (rows: readonly Row[]) => TemplateResult,
): TemplateResult {
  if (model.result && model.result.length > 0) return draw(model.result);
  if (model.isLoading) return placeholder('loading');
  if (model.isEmpty) return html`<div class="card">${placeholder('empty', empty)}</div>`;
  return placeholder('failed', 'This list could not be loaded', {
    text: 'Try again',
    run: () => model.load(() => scope.refresh()),
  });
}

/** A card for each record of a list that the broker maintains, under the label of each field. */
export const brokerList = <Row extends object>(
  scope: BrokerListScope,
  title: string,
  model: BrokerList<Row>,
  labels: [member: keyof Row, label: string][],
) => html`
  ${titleBar(title, scope.closeModal && { start: 'none', end: barButton('Close', 'close', scope.closeModal) })}
  <ion-content>
    <div class="page">
      ${listed(
        scope,
        model,
        'Nothing here yet',
        (rows) =>
          html`${rows.map(
            (row) => html`<dl class="card broker-record">
              ${labels.map(([member, label]) => html`<dt>${sentenceCase(label)}</dt><dd>${row[member]}</dd>`)}
            </dl>`,
          )}`,
      )}
    </div>
  </ion-content>
`;
