import { readNumber } from '../../Common/numbers';
import { fn_OnlineResponse } from '../../communicator/records';
import { ResponseStore } from '../../communicator/responseStore';
import { brokersTime } from '../../communicator/times';
import { LAG_MS } from '../known/tradeNews';
import type { fn_AlertModel } from './alert';

export const REACHED = 'SCRIPALERT';
/** So long after the log the alert's own message may still come. */
const LATE_MS = 60_000;

/** That an alert was reached is told once, by its message or by the log, whichever is quicker. */
export class ReachedAlerts {
  /** Messages whose alerts the log has not shown yet. */
  private messages: { text: string; at: number }[] = [];
  /** Read in the log: their messages may still come. */
  private booked: { alert: fn_AlertModel; at: number }[] = [];

  constructor(private readonly watched: () => readonly fn_AlertModel[]) {
    ResponseStore.readFirst((record) => {
      if (record.SubMsgCategory === REACHED && !record.isBooked) this.hear(record);
    });
  }

  private hear(record: fn_OnlineResponse): void {
    const at = performance.now();
    this.booked = this.booked.filter((one) => at - one.at < LATE_MS);
    const alert = aboutOf(
      record.MsgData,
      this.booked.map((one) => one.alert),
    );
    this.booked = this.booked.filter((one) => one.alert !== alert);
    record.Notice = this.named(record);
    if (alert) record.isShown = true;
    else this.messages.push({ text: record.MsgData, at });
  }

  /** With its scrip, where the message leaves that out and only one can be meant. */
  private named({ MsgData, AlertTriggerCondition }: fn_OnlineResponse): string {
    const alike = this.watched().filter(
      ({ PredefinedId, Condition }) =>
        PredefinedId === AlertTriggerCondition && limitOf(Condition) === limitOf(MsgData),
    );
    const [name, ...others] = new Set(alike.map(({ Symbol: symbol }) => symbol));
    return name && others.length === 0 && !MsgData.includes(name) ? `${name} ${MsgData}` : MsgData;
  }

  /** What is new in a log that was asked for then. True when it told anything. */
  tell(alerts: readonly fn_AlertModel[], askedAt: number): boolean {
    const news = new Set(alerts);
    // the log may lag behind a message, but no longer
    this.messages = this.messages.filter(({ text, at }) => {
      const own = aboutOf(text, news);
      if (own) news.delete(own);
      return !own && askedAt - at < LAG_MS;
    });
    for (const alert of news) {
      this.booked.push({ alert, at: performance.now() });
      const record = new fn_OnlineResponse();
      record.MsgCode = '907';
      record.MsgTime = brokersTime();
      record.MsgCategory = 'ALERT';
      record.OrderSide = 'ALERT';
      record.SubMsgCategory = REACHED;
      record.MsgData = `${alert.ScripDescription} ${alert.Condition}`;
      record.isBooked = true;
      ResponseStore.SendOnlineResponse(record);
    }
    return news.size > 0;
  }

  forget(): void {
    this.messages = [];
    this.booked = [];
  }
}

/** Not every message names the scrip, or words the condition as the log does: "LTP >= 100". */
function aboutOf(text: string, alerts: Iterable<fn_AlertModel>): fn_AlertModel | undefined {
  const alike = [...alerts].filter(({ Condition }) => limitOf(text) === limitOf(Condition));
  const isNamed = ({ ScripDescription }: fn_AlertModel) => ` ${text} `.includes(` ${ScripDescription} `);
  // what stands before the condition is the name of another scrip
  const isOpen = ({ Condition }: fn_AlertModel) => text === Condition || !text.endsWith(` ${Condition}`);
  return alike.find(isNamed) ?? alike.find(isOpen);
}

/** ">= 100" of "LTP >= 100.00"; another figure may have a short name in messages alone: ">= " of "High >= LTP". */
function limitOf(condition: string): string {
  const [, sign, limit = ''] = /(>=|<=|>|<|=)\s*(.*)$/.exec(condition.trim()) ?? [];
  return `${sign} ${readNumber(limit) ?? ''}`;
}
