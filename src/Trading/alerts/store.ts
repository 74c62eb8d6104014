import { atSessionEnd } from '../../Common/atSessionEnd';
import { ofClient } from '../../Common/clientFields';
import { byServers, dayInWords, inIndia, readMoment, timeTold } from '../../Common/dates';
import { guarded } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { readNumber } from '../../Common/numbers';
import { callService, type ServiceResponse } from '../../Common/service';
import { tagValues } from '../../Common/text';
import type { fn_OnlineResponse } from '../../communicator/records';
import { afterGap, LAG_MS } from '../known/tradeNews';
import { scripKey } from '../scrips/scrip';
import { GetMarketSegmentID } from '../scrips/segments';
import { fn_AlertModel, type ScripAlert } from './alert';
import { GetAlertParamString, GetOperatorString } from './parameters';
import { REACHED, ReachedAlerts } from './reached';

const SOURCE = 'tr_Alert';
/** Only the log names what was reached, and the client waits for that. */
const SOON_MS = 1000;

/** Whoever shows the alerts hears here that they are others now. */
const CHANGED = 'ALERTRES';

export type Loaded = 'loading' | 'shown' | 'failed';

interface ConditionRow {
  PredefinedId: string;
  Param1: string;
  Operator: string;
  Param2: string;
}

type Row = Readonly<Record<string, unknown>>;
const text = (value: unknown) => (value === undefined || value === null ? '' : String(value));
const whole = (value: unknown) => Math.trunc(readNumber(value) ?? 0);

/** The client's alerts as the server holds them, by scrip. */
class AlertStore {
  ScripAlertList: ScripAlert[] = [];
  /** Those that were reached. */
  ScripAlertLogList: ScripAlert[] = [];
  listState: Loaded = 'loading';
  logState: Loaded = 'loading';

  private isLogKnown = false;
  /** By the broker's clock: the first answer had no rows, and what was reached before it is no news. */
  private emptyAt: Date | undefined;
  /** As by a broker who offers no alerts: he says so each time. */
  private isLogRefused = false;
  private conditions: Promise<readonly ConditionRow[]> | undefined;
  private questions = { list: 0, log: 0 };
  private answered = { list: 0, log: 0 };
  private token: string | undefined;
  private again: ReturnType<typeof setTimeout>[] = [];
  private endGaps: (() => void) | undefined;
  private readonly reached = new ReachedAlerts();

  /** After each login. Each alert that is reached changes both lists. */
  InitializeAlertData(): void {
    this.token ??= Global.pubsub.subscribe(
      'OLRES',
      (_topic, { SubMsgCategory, isBooked }: fn_OnlineResponse) => {
        if (SubMsgCategory !== REACHED || isBooked) return;
        void this.load();
        // the log may lag behind
        this.again.forEach(clearTimeout);
        this.again = [SOON_MS, LAG_MS].map((ms) => setTimeout(() => void this.load(), ms));
      },
    );
    this.endGaps ??= afterGap(() => this.askLog());
    void this.load();
  }

  async load(): Promise<void> {
    await Promise.all([this.FetchAlertData(), this.FetchAlertLogs()]);
  }

  /** False without an answer, true when there was something to tell. */
  private async askLog(): Promise<boolean | undefined> {
    const [, hasTold] = await Promise.all([this.FetchAlertData(), this.FetchAlertLogs()]);
    return hasTold ?? (this.isLogRefused ? undefined : false);
  }

  async FetchAlertData(): Promise<void> {
    const { UserId, SITemplateId } = Global.User;
    const request = tagValues([
      ['userCode', UserId],
      ['template', SITemplateId],
    ]);
    const rows = await this.ask('list', 'GetAlertDataForApp', request, 'AlertData');
    if (rows === 'late') return;
    this.listState = rows ? 'shown' : 'failed';
    if (rows) this.ScripAlertList = byScrip(rows.map(readAlert), this.ScripAlertList);
    Global.pubsub.publish(CHANGED);
  }

  /**
   * Those that were reached. Whichever answer brings a new one tells it, unless its message has. Nothing without an
   * answer.
   */
  async FetchAlertLogs(): Promise<boolean | undefined> {
    const askedAt = performance.now();
    const askedOn = Date.now();
    const request = tagValues(ofClient('userId', 'userCode', 'template'));
    const rows = await this.ask('log', 'GetAlertsLogForApps', request, 'AlertsLog');
    if (rows === 'late') return undefined;
    this.logState = rows ? 'shown' : 'failed';
    const known = new Set(this.ScripAlertLogList.flatMap(reachedIn));
    const isFirst = !this.isLogKnown;
    const alerts = rows?.map(readTriggered);
    if (alerts?.length) this.ScripAlertLogList = byScrip(alerts, this.ScripAlertLogList);
    else if (alerts && isFirst) void this.noteEmpty(askedOn);
    this.isLogKnown ||= alerts !== undefined;
    Global.pubsub.publish(CHANGED);
    // what was reached before this login is no news; a renewed session knows those of before
    const news = isFirst
      ? []
      : alerts?.filter((alert) => !known.has(reachedAt(alert)) && !isOld(alert, this.emptyAt));
    return alerts && this.reached.tell(news ?? [], askedAt);
  }

  /** The phone's own clock may put what is reached next hours before that: as long as no server tells its time, all is news. */
  private async noteEmpty(moment: number): Promise<void> {
    const client = Global.User;
    await timeTold;
    if (client === Global.User) this.emptyAt = inIndia(byServers(moment));
  }

  /** Answers count in the order of their questions. Their rows; nothing when there is none. */
  private async ask(
    what: 'list' | 'log',
    method: string,
    request: string,
    member: string,
  ): Promise<Row[] | 'late' | undefined> {
    const question = ++this.questions[what];
    const reply = await askAlerts(method, request);
    const isOvertaken = question < this.answered[what];
    if (isOvertaken || (!reply?.ResponseStatus && question < this.questions[what])) return 'late';
    this.answered[what] = question;
    if (what === 'log') this.isLogRefused = reply?.ResponseStatus === false;
    if (!reply?.ResponseStatus) return undefined;
    return guarded(method, SOURCE, undefined, () => {
      const rows = JSON.parse(reply.ResponseString)[member] as Row[] | undefined;
      return rows ?? [];
    });
  }

  /** The server's id for what an alert watches; empty where it has none. */
  async predefinedId({ Param1, Operator, Param2 }: fn_AlertModel): Promise<string> {
    this.conditions ??= this.GetAlertConditions();
    const rows = await this.conditions;
    // the next alert asks again
    if (rows.length === 0) this.conditions = undefined;
    const wanted = [Param1, Operator, Param2].join();
    const row = rows.find((each) => [each.Param1, each.Operator, each.Param2].join() === wanted);
    return row?.PredefinedId ?? '';
  }

  private async GetAlertConditions(): Promise<readonly ConditionRow[]> {
    const { UserId, SITemplateId } = Global.User;
    const request = tagValues([
      ['userCode', UserId],
      ['template', SITemplateId],
    ]);
    const reply = await askAlerts('GetAlertConditions', request);
    return guarded('GetAlertConditions', SOURCE, [], () =>
      reply?.ResponseObject ? readConditions(reply.ResponseObject) : [],
    );
  }

  /** Whether a new alert, or another one that is changed, would be the same as one that is still watched. */
  CheckDuplicateAlert(alert: fn_AlertModel): boolean {
    const key = alert.ScripData;
    const known = key && this.ScripAlertList.find(({ AlertDataList }) => AlertDataList[0]?.isOn(key));
    const { Param1, Param2, Operator, UseValue, comparesWithValue } = alert;
    return (known?.AlertDataList ?? []).some(
      (other) =>
        other.Triggered === '0' &&
        (alert.QueryStampId === 0 || other.QueryStampId !== alert.QueryStampId) &&
        other.Param1 === Param1 &&
        other.Param2 === Param2 &&
        other.Operator === Operator &&
        (!comparesWithValue || readNumber(other.UseValue) === readNumber(UseValue)),
    );
  }

  DestroyAlertData(): void {
    Global.pubsub.unsubscribe(this.token);
    this.token = undefined;
    this.again.forEach(clearTimeout);
    this.endGaps?.();
    this.endGaps = undefined;
    this.reached.forget();
    this.ScripAlertList = [];
    this.ScripAlertLogList = [];
    this.listState = this.logState = 'loading';
    this.isLogKnown = false;
    this.emptyAt = undefined;
    this.conditions = undefined;
  }
}

/** A request about alerts, bound to the session; nothing without an answer. */
export async function askAlerts(method: string, request: string): Promise<ServiceResponse | undefined> {
  const result = await callService(Global.URL_TRADINGWCF, method, `${request}/${Global.User.QCToken}`);
  return result.outcome === 'reply' ? result.reply : undefined;
}

const reachedAt = (alert: fn_AlertModel) =>
  [alert.ScripDescription, alert.Condition, alert.SetTime, alert.TriggeredTime].join();
const isOld = ({ TriggeredTime }: fn_AlertModel, moment: Date | undefined) => {
  const at = readMoment(dayInWords(TriggeredTime));
  return at !== undefined && moment !== undefined && at <= moment;
};
const reachedIn = ({ AlertDataList }: ScripAlert) => AlertDataList.map(reachedAt);

const keyOf = (segment: unknown, token: unknown) => scripKey(GetMarketSegmentID(whole(segment)), text(token));

function readAlert(row: Row): fn_AlertModel {
  const alert = new fn_AlertModel();
  alert.ScripData = keyOf(row['nMarketSegmentId'], row['nToken']);
  alert.CanPerformAction = true;
  alert.DisplayMsg = 'Success';
  alert.SelSign = GetOperatorString(text(row['bOperator']));
  alert.SelParam1 = GetAlertParamString(text(row['bParam1']));
  alert.SelParam2 = GetAlertParamString(text(row['bParam2']));
  alert.UseValue = alert.comparesWithValue ? text(row['fVal1']) : '';
  alert.GTC = whole(row['nGTC']) !== 0;
  alert.GTCVal = text(row['GTC']);
  alert.Remark = text(row['pRemarks']);
  alert.SetSelectedMsgMode(whole(row['nMessageBox']));
  alert.Condition = text(row['Alert Condition']);
  alert.Decimals = text(row['fDecimals']);
  alert.Triggered = text(row['nTriggered']) === '1' ? '1' : '0';
  alert.InstName = text(row['pInstrumentName']);
  alert.Symbol = text(row['pSymbol']);
  alert.QueryStampId = whole(row['QueryStampId']);
  alert.PredefinedId = text(row['PredefinedId']);
  return alert;
}

function readTriggered(row: Row): fn_AlertModel {
  const alert = new fn_AlertModel();
  alert.ScripData = keyOf(row['MarketSegmentID'], row['Token']);
  alert.DisplayMsg = 'Success';
  alert.Triggered = '1';
  alert.SetTime = text(row['Set Time']);
  alert.TriggeredTime = text(row['Triggered Time']);
  alert.Condition = text(row['Alert Condition']);
  alert.ScripDescription = text(row['Scrip Description']);
  alert.Remark = text(row['Remarks']);
  return alert;
}

/** In the order in which the scrips came. What was told of a contract is kept. */
function byScrip(alerts: fn_AlertModel[], before: readonly ScripAlert[]): ScripAlert[] {
  const groups = new Map<string, ScripAlert>();
  const nameOf = ({ MktSegId, Token }: ScripAlert['ScripData']) => `${MktSegId} ${Token}`;
  const contracts = new Map(before.map(({ ScripData, ScripObj }) => [nameOf(ScripData), ScripObj]));
  for (const alert of alerts) {
    const key = alert.ScripData!;
    const name = nameOf(key);
    const group = groups.get(name);
    if (group) {
      group.AlertDataList.push(alert);
      continue;
    }
    const ScripObj = contracts.get(name);
    groups.set(name, { ScripData: key, AlertDataList: [alert], ...(ScripObj && { ScripObj }) });
  }
  return [...groups.values()];
}

function readConditions(object: string): ConditionRow[] {
  const { dtRows } = JSON.parse(object) as {
    dtRows: { dtCells: { CellId: string; CellValue: unknown }[] }[];
  };
  return dtRows.map(({ dtCells }) => {
    const cell = (id: string) => text(dtCells.find(({ CellId }) => CellId === id)?.CellValue);
    return {
      PredefinedId: cell('nPredefinedId'),
      Param1: cell('bParam1'),
      Operator: cell('bOperator'),
      Param2: cell('bParam2'),
    };
  });
}

export const Alerts = new AlertStore();
atSessionEnd((isRenewed) => isRenewed || Alerts.DestroyAlertData());
