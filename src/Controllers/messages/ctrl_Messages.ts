import type { ScreenScope } from '../../framework/types';
import { fn_BrokerMsgViewModel } from '../../Trading/messages/brokerMessages';
import { fn_ExchMsgViewModel } from '../../Trading/messages/exchangeMessages';
import { fn_OrderMsgViewModel } from '../../Trading/messages/orderMessages';

export interface MessagesScope extends ScreenScope {
  OrderMessages: fn_OrderMsgViewModel;
  ExchangeMessages: fn_ExchMsgViewModel;
  BrokerMessages: fn_BrokerMsgViewModel;
  onSlideMove(index: number): void;
}

/** What exchanges and broker have to say, and what was told of the client's orders. */
export function MessagesCtrl(scope: MessagesScope): void {
  scope.on('ScreenLoaded', () => {
    scope.OrderMessages = new fn_OrderMsgViewModel(scope);
    scope.ExchangeMessages = new fn_ExchMsgViewModel(scope);
    scope.BrokerMessages = new fn_BrokerMsgViewModel(scope);
  });
  const show = [
    () => scope.OrderMessages.DisplayMessage(),
    () => {
      scope.ExchangeMessages.LoadExchanges();
      return scope.ExchangeMessages.DisplayMessage();
    },
    () => scope.BrokerMessages.DisplayMessage(),
  ];
  /** The strip keeps its tab from visit to visit. */
  let shown = 0;
  scope.onSlideMove = (index) => {
    shown = index;
    void show[index]?.();
  };
  scope.on('ScreenEnter', () => scope.onSlideMove(shown));
}
