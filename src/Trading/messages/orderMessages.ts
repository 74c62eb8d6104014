import { ofClient } from '../../Common/clientFields';
import { tagValues } from '../../Common/text';
import type { ScreenScope } from '../../framework/types';
import { type MessageList, messageList } from './messageList';

const PAGE_SIZE = 5;

export interface OrderMessage {
  TransactionDateTime: string;
  ClientOrderNo: string;
  Message: string;
}

/** What was told of the client's orders, the newest first. */
export class fn_OrderMsgViewModel {
  readonly List: MessageList<OrderMessage>;

  constructor(Scope: ScreenScope) {
    this.List = messageList(
      {
        method: 'GetOrderMessagesPagingApps',
        pageSize: PAGE_SIZE,
        request: (page) => {
          return tagValues([
            ...ofClient('userId', 'userCode', 'manager', 'template'),
            ['page', page],
            ['pageSize', PAGE_SIZE],
          ]);
        },
        read: ([TransactionDateTime = '', ClientOrderNo = '', Message = '']) => ({
          TransactionDateTime,
          ClientOrderNo,
          Message,
        }),
      },
      () => Scope.refresh(),
    );
  }

  DisplayMessage(): Promise<void> {
    return this.List.renew();
  }
}
