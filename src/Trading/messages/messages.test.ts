import { expect, test } from 'vitest';
import { reply } from '../../../practice/types';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { openOrderDesk } from '../order/fixture';
import { fn_BrokerMsgViewModel } from './brokerMessages';
import { fn_ExchMsgViewModel } from './exchangeMessages';
import { noMessages } from './messageList';

const desk = openOrderDesk();

test('An exchange is heard whatever the status beside its messages, a broker only when he means it', async () => {
  const answer = { ...reply('10:00|The band of HILLCEM is 10 %|'), ResponseStatus: false };
  for (const method of ['GetExchangeMessagesApps', 'GetBrokerMessagesApps'])
    desk.broker.behave(method, { answer });
  const exchange = new fn_ExchMsgViewModel(ScenaGlobal.RootScope);
  exchange.LoadExchanges();
  const broker = new fn_BrokerMsgViewModel(ScenaGlobal.RootScope);
  await Promise.all([exchange.DisplayMessage(), broker.DisplayMessage()]);
  expect(exchange.List.rows).toMatchObject([{ ExchangeMessage: 'The band of HILLCEM is 10 %' }]);
  expect([broker.List.state, noMessages(broker.List)]).toEqual(['empty', 'No Data Found!']);
});
