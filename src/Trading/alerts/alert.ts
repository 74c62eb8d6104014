import { sameId } from '../../Common/numbers';
import { reachesThousands } from '../scrips/prices';
import type { fn_Scrip, fn_ScripKey } from '../scrips/scrip';
import {
  GetAlertParamValue,
  GetOperatorValue,
  GetSelectedMsgMode,
  isPrice,
  mayBeNegative,
  SetAlertString,
  USE_VALUE,
} from './parameters';

/** What is watched, and what each of it can be compared with. */
const COMPARABLE = new Map(
  SetAlertString()
    .split('|')
    .map((record) => record.split(':') as [string, string])
    .map(([watched, others]) => [watched, others.split('$')] as const),
);
export const WATCHED: readonly string[] = [...COMPARABLE.keys()];
export const comparableWith = (watched: string): readonly string[] => COMPARABLE.get(watched) ?? [USE_VALUE];

const MODES = { MessageBox: 'IsMsgBox', MessageBar: 'IsMsgBar', SMS: 'IsSMS', Email: 'IsEmail' } as const;
const MODE_BITS = [
  ['IsMsgBox', 8],
  ['IsMsgBar', 16],
  ['IsSMS', 4],
  ['IsEmail', 2],
] as const;

/** One alert of a client, which the server watches. */
export class fn_AlertModel {
  ScripData: fn_ScripKey | undefined;
  Symbol = '';
  InstName = '';
  /** The locator, as the scrip has it. */
  Decimals = '100';

  SelParam1 = 'Last Traded Price';
  SelSign = '=';
  SelParam2 = USE_VALUE;
  /** As the client typed it, where the condition compares with it. */
  UseValue = '';
  Remark = '';
  /** It stays until it is reached. */
  GTC = true;

  IsMsgBox = true;
  IsMsgBar = false;
  IsSMS = false;
  IsEmail = false;

  /** The server's name for the alert; 0 until it has one. */
  QueryStampId = 0;
  PredefinedId = '';
  /** In the server's words. */
  Condition = '';
  GTCVal = '';
  Triggered: '0' | '1' = '0';
  DisplayMsg: 'InQueue' | 'Success' = 'InQueue';
  /** It can be changed and removed. */
  CanPerformAction = false;

  SetTime = '';
  TriggeredTime = '';
  ScripDescription = '';

  get Param1(): number {
    return GetAlertParamValue(this.SelParam1);
  }

  get Param2(): number {
    return GetAlertParamValue(this.SelParam2);
  }

  get Operator(): number {
    return GetOperatorValue(this.SelSign);
  }

  get MsgMode(): number {
    const modes = Object.entries(MODES).filter(([, flag]) => this[flag]);
    return GetSelectedMsgMode(modes.map(([name]) => name));
  }

  /** How the server tells of the alert now. The client is told by a message box as soon as he changes it. */
  heldModes = 8;

  /** A flag that is set stays. */
  SetSelectedMsgMode(mask: number): void {
    this.heldModes = mask;
    for (const [flag, bit] of MODE_BITS) if (mask & bit) this[flag] = true;
  }

  get comparesWithValue(): boolean {
    return this.SelParam2 === USE_VALUE;
  }

  /** A fall is watched as one. */
  get takesSign(): boolean {
    return mayBeNegative(this.SelParam1);
  }

  /** A volume is counted in thousands whatever is traded. */
  get takesThousands(): boolean {
    return !isPrice(this.SelParam1) || reachesThousands(Number(this.ScripData?.MktSegId), this.InstName);
  }

  isOn({ MktSegId, Token }: fn_ScripKey): boolean {
    return sameId(this.ScripData?.MktSegId, MktSegId) && sameId(this.ScripData?.Token, Token);
  }
}

/** The alerts of one scrip. */
export interface ScripAlert {
  ScripData: fn_ScripKey;
  AlertDataList: fn_AlertModel[];
  /** Its contract, as soon as the server has told it. */
  ScripObj?: fn_Scrip;
}
