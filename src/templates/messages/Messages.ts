import { html, type TemplateResult } from 'lit-html';
import type { MessagesScope } from '../../Controllers/messages/ctrl_Messages';
import { noSpecialChar } from '../../directives/inputFilters';
import { pagedRows } from '../../directives/pagedRows';
import { submitted } from '../../directives/submitted';
import { dropdown, field, pullToRefresh, slideBox, titleBar } from '../../framework';
import type { fn_ExchMsgViewModel } from '../../Trading/messages/exchangeMessages';
import { type MessageList, type MessageRow, noMessages } from '../../Trading/messages/messageList';
import './Messages.css';

export const Messages = (scope: MessagesScope): TemplateResult => html`
  ${titleBar('Messages')}
  ${slideBox({
    handle: 'messages',
    tabs: ['Order messages', 'Exchange messages', 'Broker messages'],
    moved: scope.onSlideMove,
    pages: [() => ofOrders(scope), () => ofExchanges(scope), () => ofBroker(scope)],
  })}
`;

const messages = <Message>(
  scope: MessagesScope,
  list: MessageList<Message>,
  draw: (message: MessageRow<Message>) => TemplateResult,
) =>
  pagedRows(scope, list, {
    rows: (rows) => html`<div class="card messages" role="list">${rows.map(draw)}</div>`,
    empty: noMessages(list),
    failed: 'The messages could not be loaded',
  });

const message = (time: string, text: string, about = '') => html`<div class="told" role="listitem">
  <small><span>${time}</span><span>${about}</span></small>
  <p>${text}</p>
</div>`;

const ofOrders = (scope: MessagesScope) => html`
  ${pullToRefresh(scope, () => scope.OrderMessages.DisplayMessage(), 'order messages')}
  <div class="page">
    ${messages(scope, scope.OrderMessages.List, (row) =>
      message(row.TransactionDateTime, row.Message, `Order ${row.ClientOrderNo}`),
    )}
  </div>
`;

const ofExchanges = (scope: MessagesScope) => html`
  <div class="page">
    ${asked(scope.ExchangeMessages)}
    ${messages(scope, scope.ExchangeMessages.List, (row) => message(row.ExchangeMsgDateTime, row.ExchangeMessage))}
  </div>
`;

const asked = (model: fn_ExchMsgViewModel) => html`
  <form class="of-exchange" @submit=${submitted(() => void model.DisplayMessage())}>
    ${dropdown(model, 'DefSelExchange', { data: model.arrExchangeData, changed: model.DisplayMessage, label: 'Exchange' })}
    <input class="input" inputmode="numeric" maxlength="3" aria-label="Hours back" ${field(model, 'noOfHours', { filter: noSpecialChar })} />
    <span>hours</span>
    <button type="submit" class="quiet">Go</button>
  </form>
`;

const ofBroker = (scope: MessagesScope) => html`
  <div class="page">
    ${messages(scope, scope.BrokerMessages.List, (row) =>
      message(row.BrokerMsgDateTime, row.BrokerMessage, row.BrokerMsgSubject),
    )}
  </div>
`;
