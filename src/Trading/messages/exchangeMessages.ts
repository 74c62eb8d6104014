import { Global } from '../../Common/Global';
import { tagValues } from '../../Common/text';
import type { ScreenScope } from '../../framework/types';
import { type AllowedSegment, GetExchangeswithMappedSegmentId } from '../scrips/segments';
import { BROADCAST } from './brokerMessages';
import { type MessageList, messageList } from './messageList';

export interface ExchangeMessage {
  ExchangeMsgDateTime: string;
  ExchangeMessage: string;
}

/** What one segment of an exchange has told in the last hours. */
export class fn_ExchMsgViewModel {
  readonly List: MessageList<ExchangeMessage>;
  /** As the client typed it. */
  noOfHours = '1';
  arrExchangeData: { Name: string; Value: AllowedSegment }[] = [];
  DefSelExchange: AllowedSegment | undefined;

  constructor(Scope: ScreenScope) {
    this.List = messageList(
      {
        method: 'GetExchangeMessagesApps',
        ignoresStatus: true,
        request: () => {
          const segment = this.DefSelExchange?.MappedMarketSegmentId;
          if (segment === undefined) return undefined;
          return tagValues([
            ['message', BROADCAST],
            ['segment', segment],
            ['hours', this.noOfHours.trim() || 1],
            ['template', Global.User.SITemplateId],
          ]);
        },
        read: ([ExchangeMsgDateTime = '', ExchangeMessage = '']) => ({
          ExchangeMsgDateTime,
          ExchangeMessage,
        }),
      },
      () => Scope.refresh(),
    );
  }

  /** The client's segments; the first one is chosen. */
  LoadExchanges(): void {
    const allowed = Global.ExchManager?.ExchangeAllowed;
    const segments = allowed ? GetExchangeswithMappedSegmentId(allowed) : [];
    this.arrExchangeData = segments.map((Value) => ({ Name: Value.ExchangeDesc, Value }));
    this.DefSelExchange = segments[0];
  }

  /** Of another segment or time nothing stays on the screen. */
  readonly DisplayMessage = (): Promise<void> => {
    this.List.forget();
    return this.List.more();
  };
}
