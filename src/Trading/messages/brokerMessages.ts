import { ofClient } from '../../Common/clientFields';
import { tagValues } from '../../Common/text';
import type { ScreenScope } from '../../framework/types';
import { type MessageList, messageList } from './messageList';

export const BROADCAST = -24;

export interface BrokerMessage {
  BrokerMsgDateTime: string;
  BrokerMsgSubject: string;
  BrokerMessage: string;
}

/** What the broker has to say to the client. */
export class fn_BrokerMsgViewModel {
  readonly List: MessageList<BrokerMessage>;

  constructor(Scope: ScreenScope) {
    this.List = messageList(
      {
        method: 'GetBrokerMessagesApps',
        request: () => {
          return tagValues([['message', BROADCAST], ...ofClient('userId', 'groupId', 'template')]);
        },
        read: ([BrokerMsgDateTime = '', BrokerMsgSubject = '', BrokerMessage = '']) => ({
          BrokerMsgDateTime,
          BrokerMsgSubject,
          BrokerMessage,
        }),
      },
      () => Scope.refresh(),
    );
  }

  DisplayMessage(): Promise<void> {
    return this.List.renew();
  }
}
