import { readNumber } from '../../Common/numbers';
import { BROKER_TOLD } from '../../communicator/messageCodes';
import { fn_OnlineResponse } from '../../communicator/records';
import { ResponseStore } from '../../communicator/responseStore';
import { brokersTime } from '../../communicator/times';
import type { fn_AlertModel } from './alert';

export const REACHED = 'SCRIPALERT';
/** So long after each other the log and the alert's own message may come. */
const LATE_MS = 60_000;
/** Nobody wants to hear of it later, with a name or without. */
const NAMED_WITHIN_MS = 2000;

interface Message {
  record: fn_OnlineResponse;
  at: number;
  named: () => void;
}

/** That an alert was reached is told once, by its message or by the log, whichever is quicker. */
export class ReachedAlerts {
  /** Those whose alerts the log has not shown yet. */
  private messages: Message[] = [];
  /** Read in the log: their messages may still come. */
  private booked: { alert: fn_AlertModel; at: number }[] = [];

  constructor() {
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
    if (alert) record.isShown = true;
    else
      record.isComplete = new Promise((named) => {
        this.messages.push({ record, at, named });
        setTimeout(named, NAMED_WITHIN_MS);
      });
  }

  /** What is new in a log that was asked for then. True when it told anything. */
  tell(alerts: readonly fn_AlertModel[], askedAt: number): boolean {
    const news = new Set(alerts);
    this.messages = this.messages.filter(({ record, at, named }) => {
      const own = aboutOf(record.MsgData, news);
      if (!own) return askedAt - at < LATE_MS;
      news.delete(own);
      if (!isNamed(record.MsgData, own)) record.Notice = `${own.ScripDescription} ${record.MsgData}`;
      named();
      return false;
    });
    for (const alert of news) {
      this.booked.push({ alert, at: performance.now() });
      const record = new fn_OnlineResponse();
      record.MsgCode = BROKER_TOLD;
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
    // whoever is logged in next has set none of them
    for (const { record } of this.messages) record.isShown = true;
    this.messages = [];
    this.booked = [];
  }
}

const isNamed = (text: string, { ScripDescription }: fn_AlertModel) =>
  ` ${text} `.includes(` ${ScripDescription} `);

/** Not every message names the scrip, or words the condition as the log does: "LTP >= 100". */
function aboutOf(text: string, alerts: Iterable<fn_AlertModel>): fn_AlertModel | undefined {
  const alike = [...alerts].filter(({ Condition }) => limitOf(text) === limitOf(Condition));
  // what stands before the condition is the name of another scrip
  const isOpen = ({ Condition }: fn_AlertModel) => text === Condition || !text.endsWith(` ${Condition}`);
  // another figure may have reached the same level
  const isSame = ({ Condition }: fn_AlertModel) => figureOf(text) === figureOf(Condition);
  return alike.find((alert) => isNamed(text, alert)) ?? alike.find(isSame) ?? alike.find(isOpen);
}

/** "% Change" of "% Change > 5" */
const figureOf = (condition: string) => condition.split(/[<>=]/)[0]!.trim();

/** ">= 100" of "LTP >= 100.00"; another figure may have a short name in messages alone: ">= " of "High >= LTP". */
function limitOf(condition: string): string {
  const [, sign, limit = ''] = /(>=|<=|>|<|=)\s*(.*)$/.exec(condition.trim()) ?? [];
  return `${sign} ${readNumber(limit) ?? ''}`;
}
