import { html } from 'lit-html';
import { barButton, placeholder, titleBar } from '../framework';
import type { ScreenScope } from '../framework/types';
import type { BrokerList } from '../Services/brokerList';
import './brokerList.css';

export interface BrokerListScope extends ScreenScope {
  /** In a dialog. A screen has the usual way back. */
  closeModal?(): void;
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
    ${
      model.result
        ? html`<div class="page">
            ${model.result.map(
              (row) => html`<dl class="card broker-record">
                ${labels.map(([member, label]) => html`<dt>${label}</dt><dd>${row[member]}</dd>`)}
              </dl>`,
            )}
          </div>`
        : model.isLoading
          ? placeholder('loading')
          : placeholder('failed', 'This list could not be loaded.', {
              text: 'Try again',
              run: () => model.load(() => scope.refresh()),
            })
    }
  </ion-content>
`;
