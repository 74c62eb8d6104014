import type { MappedSegmentId, SegmentId } from './constants/segments';
import { daysBetween, MONTHS, readDate } from './dates';
import { bytesToBase64, encryptPassword, encryptSessionToken } from './encryption';
import { Global, type GlobalState } from './Global';
import type { fn_HashTable } from './HashTable';
import { ScenaGlobal } from './ScenaGlobal';
import { callService, callServiceWithJson, type ServiceResponse } from './service';

export type ReplyHandler = (reply: ServiceResponse) => void;

/** Market segment to "ON" or "OFF", as the session's exchange manager keeps them. */
interface SegmentRights {
  ExchangeAllowed: fn_HashTable<string>;
  LoginAllowed: fn_HashTable<string>;
}

/** The shared helper object, `Global.CommonMethods`. */
export class fn_CommonMethods {
  /**
   * Whether the client may use a facility, or one segment (mapped id) on this kind of device. What the
   * server does not mention is allowed, and a switched-off row restricts no segment.
   */
  IsAllowedClientFacility(name: string, mappedSegment?: MappedSegmentId | string | null): boolean {
    const facility = Global.User.ClientfacilityDic?.getItem(name);
    if (!facility) return true;
    const flag = String(facility.nBitValue);
    if (mappedSegment === undefined || mappedSegment === null) return flag !== '0';
    return flag !== '1' || includes(facility.nAllowedSegment, mappedSegment);
  }

  IsMktDataAllowed(marketSegment: SegmentId | string): boolean {
    return segmentRights()?.ExchangeAllowed.getItem(String(marketSegment)) === Global.Constants.C_S_ON;
  }

  IsLoginAllowed(marketSegment: SegmentId | string): boolean {
    return segmentRights()?.LoginAllowed.getItem(String(marketSegment)) === Global.Constants.C_S_ON;
  }

  IsGuestExchangeAllowed(mappedSegment: MappedSegmentId | string): boolean {
    return includes(ScenaGlobal.MarketDataService?.getGuestAllowedExchanges() ?? 0, mappedSegment);
  }

  /** Chooses the index strip: clients of one kind of market get its own, all others the combined one. */
  SetBlockTemplateId(): void {
    const { ClientfacilityDic: facilities } = Global.User;
    if (!facilities) return;
    const c = Global.Constants;
    const device = facilities.getItem(Global.DeviceType);
    const allowed = String(device?.nBitValue) === '1' ? Number(device?.nAllowedSegment) : 0;
    const templates = [
      [c.C_S_USER_EQUITY, c.C_V_MAPPED_NSE_CASH, c.C_V_MAPPED_BSE_CASH, c.C_V_MAPPED_MSX_CASH],
      [c.C_S_USER_COMMODITY, c.C_V_MAPPED_MCX_DERIVATIVES, c.C_V_MAPPED_NCDEX_DERIVATIVES],
      [
        c.C_S_USER_CURRENCY,
        c.C_V_MAPPED_NSX_DERIVATIVES,
        c.C_V_MAPPED_BSECDX_DERIVATIVES,
        c.C_V_MAPPED_MSX_DERIVATIVES,
      ],
    ].filter(([, ...segments]) => segments.some((segment) => includes(allowed, segment!)));
    Global.User.BlockTemplateId = Number(templates.length === 1 ? templates[0]![0] : c.C_S_USER_COMBINED);
  }

  /** The two hooks through which every request text leaves and every reply comes in. */
  Encrypt(text: string): string {
    return text;
  }

  fn_Decrypt(reply: ServiceResponse): ServiceResponse {
    return reply;
  }

  EncryptPwd(password: string): string {
    return encryptPassword(password);
  }

  EncryptQCToken(token: string): string {
    return encryptSessionToken(token);
  }

  /**
   * A call whose caller only cares for replies: nothing runs after a failure, while offline or when the
   * session has ended. Use `callService` wherever a mark, a loader or a spinner waits for the outcome.
   */
  AjaxCall(
    serviceUrl: string,
    method: string,
    requestText: string,
    success?: ReplyHandler | null,
    _error?: unknown,
    _asynchronous?: boolean,
  ): void {
    void callService(serviceUrl, method, requestText).then((result) => {
      if (result.outcome === 'reply') success?.(result.reply);
    });
  }

  AjaxCallForJSON(
    serviceUrl: string,
    method: string,
    jsonText: string,
    success?: ReplyHandler | null,
    _error?: unknown,
    _asynchronous?: boolean,
    _dataType?: unknown,
    _sessionToken?: string,
  ): void {
    void callServiceWithJson(serviceUrl, method, jsonText).then((result) => {
      if (result.outcome === 'reply') success?.(result.reply);
    });
  }

  /** No screen uses it yet. */
  str2dt_D(text: string): Date | false {
    return readDate(text);
  }

  /** False whenever one of the texts is no date. No screen uses it yet. */
  CompareDate(left: string, operator: '>' | '<' | '>=' | '<=', right: string): boolean {
    const [a, b] = [readDate(left), readDate(right)];
    if (!a || !b) return false;
    switch (operator) {
      case '>':
        return a > b;
      case '<':
        return a < b;
      case '>=':
        return a >= b;
      case '<=':
        return a <= b;
    }
  }

  CalculateDays(start: Date | undefined, end: Date | undefined): number | undefined {
    if (start && end) return daysBetween(start, end);
    Global.LogManager?.WriteLog('A date is missing', 'CalculateDays', 'init_CustomClasses');
    return undefined;
  }

  /** "JAN" is "00": months as calendars count them. */
  getNumericMonth(month: string): string {
    const index = MONTHS.findIndex((name) => name.toUpperCase() === month);
    return index < 0 ? '' : String(index).padStart(2, '0');
  }

  /** "01" is "JAN"; what is no month comes back as it is. */
  GetMonthFormat<T>(month: T): T | string {
    const name = typeof month === 'string' && /^\d\d$/.test(month) ? MONTHS[Number(month) - 1] : undefined;
    return name?.toUpperCase() ?? month;
  }

  /**
   * The dated columns of a result table: with "Year", Year202103 is shown as MAR 2021.
   * No screen uses it yet.
   */
  ChangeDateFormat(columns: string[], prefix: string, _unused?: unknown): { DateId: string; Date: string }[] {
    return columns
      .filter((column) => column.startsWith(prefix))
      .map((column) => {
        const date = column.split(prefix)[1] ?? '';
        return { DateId: column, Date: `${this.GetMonthFormat(date.slice(-2))} ${date.slice(0, -2)}` };
      });
  }

  /** Whether a typed price has at most so many decimals; zeros at the end count. No screen uses it yet. */
  DecDigits(text: string, decimals: number): boolean {
    const point = text.indexOf('.');
    return point < 0 || text.length - point - 1 <= decimals;
  }

  /** No screen uses it yet. */
  deepCopy<T>(value: T): T {
    return structuredClone(value);
  }

  EncodeToBase64(text: string): string {
    return bytesToBase64(new TextEncoder().encode(text));
  }
}

/** For a timer: calls the handler with its argument. No screen uses it yet. */
export const fnHandler =
  <T>(handler: (argument: T) => void, argument: T) =>
  (): void =>
    handler(argument);

/** Masks and segments come as numbers or as texts; an empty mask allows nothing. */
function includes(mask: number | string, mappedSegment: MappedSegmentId | string): boolean {
  const segment = Number(mappedSegment);
  return (Number(mask) & segment) === segment;
}

function segmentRights(): SegmentRights | null | undefined {
  return (Global as GlobalState & { ExchManager?: SegmentRights | null }).ExchManager;
}
