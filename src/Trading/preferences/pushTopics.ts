import { NO_ANSWER } from '../../Common/alerts';
import { Global } from '../../Common/Global';
import { numberOr } from '../../Common/numbers';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { callService } from '../../Common/service';
import { tagValues } from '../../Common/text';
import { device } from '../../device';
import type { ScreenScope } from '../../framework/types';

/** What a client can be told of by push message. */
export interface PushTopic {
  TopicNo: string;
  TopicName: string;
  TopicDisplayName: string;
  bIsCompalsary: boolean;
  bIsDisplay: boolean;
  Selected: boolean;
}

const isOn = (field: string | undefined) => numberOr(field, 0) > 0;

/** What guests are told of goes to devices of guests alone. */
const isForHere = ({ TopicName }: PushTopic) =>
  TopicName.toUpperCase() !== 'GUEST' || ScenaGlobal.LocalStorage.get('GuestUserEmail') !== '';

/** The messages that this device gets. Where there is no push, nothing is asked. */
export class fn_PushPreferences {
  readonly isOffered = device.push !== undefined;
  /** The phone has told where it can be reached: without that the server would keep one switch for all such phones. */
  readonly isAllowed = Boolean(ScenaGlobal.UserPushNotificationRegId);
  TopicList: PushTopic[] = [];
  PushNFlag = this.isAllowed;
  /** What the server had before is told later, and no longer true. */
  private hasSwitched = false;
  isSaving = false;
  Message: { text: string; isGood: boolean } | undefined;

  constructor(private readonly ScreenScope: ScreenScope) {
    if (!this.isOffered || !this.isAllowed) return;
    void this.GetUserTopicList();
    void this.getPushNotificationFlagStatus();
  }

  /** Those that belong to the other platform, or that nobody can choose, are not shown. */
  get shown(): readonly PushTopic[] {
    return this.TopicList.filter(({ bIsDisplay }) => bIsDisplay);
  }

  private async GetUserTopicList(): Promise<void> {
    const reply = await ask('FCMGetUserTopicList', [this.id, this.kind]);
    if (!reply) return;
    this.TopicList = reply.ResponseString.split(/\r\n|\$/)
      .filter((record) => record !== '')
      .map((record) => {
        const [TopicNo = '', TopicName = '', TopicDisplayName = '', compulsory, displayed, chosen] =
          record.split('|');
        const bIsCompalsary = isOn(compulsory);
        const Selected = bIsCompalsary || isOn(chosen);
        return {
          TopicNo,
          TopicName,
          TopicDisplayName,
          bIsCompalsary,
          bIsDisplay: isOn(displayed),
          Selected,
        };
      });
    this.ScreenScope.refresh();
  }

  private async getPushNotificationFlagStatus(): Promise<void> {
    const reply = await ask('getPushNotificationStatus', [this.id, this.registration]);
    if (reply && !this.hasSwitched) this.PushNFlag = reply.ResponseString === '1';
    this.ScreenScope.refresh();
  }

  /** At work at once; what the server refuses goes back. The device joins or leaves after the server has agreed. */
  readonly change = async (topic: PushTopic): Promise<void> => {
    this.isSaving = true;
    const chosen = this.TopicList.filter(({ Selected }) => Selected).map(({ TopicNo }) => `${TopicNo},`);
    const reply = await ask('FCMSetUserTopicList', [['topics', chosen.join('')], this.id, this.kind]);
    this.isSaving = false;
    const isGood = reply?.ResponseStatus === true;
    if (isGood) {
      const change = { strTopic: topic.TopicName, unsubscribe: !topic.Selected };
      if (change.unsubscribe || isForHere(topic)) Global.pubsub.publish('TopicSubscription', change);
    } else topic.Selected = !topic.Selected;
    this.Message = { text: isGood ? 'Topics Updated Successfully!' : 'Unable to Update Topics!', isGood };
    this.ScreenScope.refresh();
  };

  readonly onPushFlagChange = async (): Promise<void> => {
    this.hasSwitched = true;
    this.isSaving = true;
    const flag = ['pushNotificationFlag', this.PushNFlag] as const;
    const reply = await ask('PushNotificationFlagUpdate', [this.id, this.registration, flag]);
    this.isSaving = false;
    if (!reply) {
      this.PushNFlag = !this.PushNFlag;
      this.Message = { text: NO_ANSWER, isGood: false };
      // what it was before may never have been told, and the change may have arrived
      this.hasSwitched = false;
      void this.getPushNotificationFlagStatus();
    } else this.Message = undefined;
    this.ScreenScope.refresh();
  };

  private readonly id = ['text', String(ScenaGlobal.DeviceUDID)] as const;
  private readonly kind = ['choice', device.platform === 'iOS' ? 2 : 1] as const;
  private readonly registration = ['choice', String(ScenaGlobal.UserPushNotificationRegId)] as const;
}

async function ask(method: string, fields: Parameters<typeof tagValues>[0]) {
  const result = await callService(Global.URL_TESSVALWCF, method, tagValues(fields));
  return result.outcome === 'reply' ? result.reply : undefined;
}
