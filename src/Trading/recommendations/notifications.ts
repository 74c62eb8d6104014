import { Global } from '../../Common/Global';
import { PagedList } from '../../Common/pagedList';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { callService } from '../../Common/service';
import { tagValues } from '../../Common/text';
import { device } from '../../device';
import type { ScreenScope } from '../../framework/types';
import { shareText } from '../../Services/SocialSharingService';
import { HtmlToPlanText } from '../news/newsText';
import { mayOrder } from '../order/openWithScrip';
import { scripKey } from '../scrips/scrip';
import { RecommendedOrders } from './orders';
import {
  adviceOf,
  type fn_RecoChildVM,
  type fn_RecoVM,
  loadRecommendations,
  readRecommendation,
} from './recommendations';

export interface NotificationRow {
  Message: string;
  MessageDateTime: string;
  /** "A" for everybody, "R" for a client, "G" for a guest. */
  UserMode: string;
  MessageTitle: string;
  TopicDisplayName: string;
}

function readNotification(record: string): NotificationRow {
  const [Message = '', MessageDateTime = '', UserMode = '', MessageTitle = '', topic = ''] =
    record.split('|');
  const TopicDisplayName = topic.includes('System') ? 'General' : topic;
  return { Message, MessageDateTime, UserMode, MessageTitle, TopicDisplayName };
}

/** By user: a client, somebody who has logged in as a guest, or anybody. */
function notificationRequest(): string {
  const { QCToken, UserId, GroupId } = Global.User;
  const { GuestUserLoginStatus, GuestUserId } = ScenaGlobal;
  const [id = '', group = '', type = ''] = QCToken
    ? [UserId, GroupId, 'R']
    : GuestUserLoginStatus
      ? [GuestUserId, '', 'G']
      : ['', '', 'A'];
  return tagValues([
    ['userCode', id],
    ['groupCode', group],
    ['phone', device.platform === 'iOS' ? 'ios' : 'android'],
    ['clientKind', type],
  ]);
}

const everyScrip = () => {
  const { SITemplateId, NewsCategories } = Global.User;
  return tagValues([
    ['segment', -1],
    ['token', -1],
    ['template', SITemplateId],
    ['newsCategories', NewsCategories],
  ]);
};

/** What the broker tells everybody or this client, and what his analysts advise. */
export class fn_NotificationModel {
  readonly Notifications: PagedList<NotificationRow>;
  readonly Recommendations: PagedList<fn_RecoVM>;
  private readonly orders = new RecommendedOrders();

  constructor(Scope: ScreenScope) {
    const changed = () => Scope.refresh();
    this.Notifications = new PagedList(
      {
        name: 'GetNotification',
        load: async () => {
          const result = await callService(Global.URL_TRADINGWCF, 'GetNotification', notificationRequest());
          if (result.outcome !== 'reply') return undefined;
          const text = result.reply.ResponseString;
          const records = text.split('^').filter((record) => record.includes('|'));
          // a text without records is a refusal
          return records.length > 0 || text.trim() === '' ? { records, isLast: true } : undefined;
        },
        read: readNotification,
      },
      changed,
    );
    this.Recommendations = new PagedList(
      {
        name: 'GetRecommendations',
        load: () => loadRecommendations(everyScrip()),
        read: readRecommendation,
      },
      changed,
    );
  }

  readonly GetNotification = (): Promise<void> => this.Notifications.renew();

  readonly GetRecommedation = async (): Promise<void> => {
    if (Global.User.QCToken === '') return;
    await this.Recommendations.renew();
  };

  /** Opens order entry with the terms of this leg. */
  async PopulateOEFromB5(recommendation: fn_RecoVM, leg: fn_RecoChildVM): Promise<void> {
    const advice = adviceOf(recommendation, leg);
    if (advice && mayOrder({ ScripDet: scripKey(Number(advice.segment), advice.token) }))
      await this.orders.open(advice);
  }

  sendNotification({ MessageTitle, Message }: NotificationRow): void {
    shareText(HtmlToPlanText(MessageTitle), HtmlToPlanText(Message));
  }

  /** The client has gone on. */
  drop(): void {
    this.orders.drop();
  }
}
