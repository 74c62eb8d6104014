import { Global } from '../../Common/Global';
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
          const { UserId, GroupId, SITemplateId } = Global.User;
          return tagValues([
            ['message', BROADCAST],
            ['userId', UserId],
            ['groupId', GroupId],
            ['template', SITemplateId],
          ]);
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
