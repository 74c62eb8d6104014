/*
 * Builds the one mutable record that the application's code shares, with helper objects, empty
 * text maps and start values in place as soon as the module has loaded. The interface promises
 * more than the literal holds: Popup and ToastMessage, for example, are absent at first, and the
 * cast hides that from the type checker, so such a member must be assigned before it is read.
 * CommonMethods reads this record in turn, which makes the two modules import each other.
 */
import type { PopupService, ToastService } from '../framework/types';
import { fn_CommonMethods } from './CommonMethods';
import { Constants, EQSIPConstants, type fn_Constants, type fn_EQSIPConstants } from './constants';
import { fn_HashTable } from './HashTable';
import type { fn_LogManager } from './LogManager';
import { PubSub } from './pubsub';
import { fn_User } from './User';
import { fn_Validations } from './Validations';

/**
 * The maps of this type below start without a prototype, so a key such as 'constructor' reads as
 * undefined and not as an inherited member.
 */
export type TextMap = Record<string, string | undefined>;

/**
 * The application's shared record. A capability declares the members that it owns beside its own code:
 *
 *     declare module '../../Common/Global' {
 *       interface GlobalState { ExchManager: fn_ExchManager | null }
 *     }
 */
export interface GlobalState {
  readonly DESKTOP: 'D';
  readonly TABLET: 'T';
  readonly MOBILE: 'M';
  applicationType: 'T' | 'M';
  /**
   * Doubles as the name of a client facility: SetBlockTemplateId looks up 'MOBILE' or 'TABLET' to
   * get the allowed segments.
   */
  DeviceType: 'MOBILE' | 'TABLET';

  VirtualDirectory?: string;
  URL_TESSVALWCF: string;
  URL_TRADINGWCF: string;
  URL_PGDPWCF: string;
  URL_EQSIPWCF: string;
  SecurePort: { Protocol: string };
  Protocol?: string;

  /**
   * Made while this module loads, and its class imports Global back, so that class may touch
   * Global inside its methods but not in a constructor or at the top of its file.
   */
  CommonMethods: fn_CommonMethods;
  Popup: PopupService;
  ToastMessage: ToastService;
  pubsub: PubSub;
  Constants: fn_Constants;
  EQSIPConstants: fn_EQSIPConstants;
  Validations: fn_Validations;
  /**
   * Null at the start, so callers go through `?.` as CalculateDays does; until one is assigned,
   * what they log is dropped.
   */
  LogManager: fn_LogManager | null;
  User: fn_User;

  dConfigMaster: TextMap;
  dMsgMaster: TextMap;
  dMsgMasterDisplay: TextMap;
  ModuleVersion: TextMap;
  IBTServerTime?: string;
  MANAGER_VERSION_10XPLUSCRP_LIST: fn_HashTable<string>;

  IsGuestUser: boolean;
  AutoLoginFlag: boolean;
  isSessionExpired: boolean;
  isSocketInitialized: boolean;
  IsWebSocketSupported: boolean;
  isFlashON: boolean;
  interactiveSocketConnected: boolean;
  brodcastSocketConnected: boolean;
  AddendumNoticeFlag?: boolean;
  /** What the client wants of the screen that transfers funds. */
  CheckRequest?: 'FundsView' | 'FundTransfer' | 'WithdrawCash';
  AutoLoginChangePwdFlag?: boolean;
  AutologinBackdrop?: boolean;
  BannedScriptStatusFlag: boolean;
  /**
   * A text, not a number: the initial '0' counts as true in a bare condition, so compare it with a
   * text.
   */
  QuickTourInfo: string;

  AppMsgBoxTitle: string;
  DefaultSITemplate: string;
  TickerDisplay: boolean;
  PreferencesDetails: { Name: string; Value: string }[];
  DefaultTickerId: string;
  BQApiServiceUrl?: string;
  BQAPIBackOfficeLogWritting?: boolean;
  MFBOReportsURL?: string;
  MF_BID?: string;
  MorvaneRelianceMFEncrypt?: string;
  MorvaneRelianceMF?: string;
  NewsCategories: string;

  /** Product texts that the login renamed: built-in text to the text now shown. */
  dcProductTypeOldNewName: fn_HashTable<string>;
  // biome-ignore lint/suspicious/noExplicitAny: table rows of the interoperability reply
  IntropSettingDetails: any;
  /**
   * Undefined until something sets it, unlike the flags that start as false, so a test for `===
   * false` misses that state.
   */
  boolInteropOnOffFlag?: boolean;
  SysOrderBook?: string;
  SysOrderEntry?: string;
  AlertConditionsFlag: boolean;
}

/** The members that exist from the first moment; the others come with their capability. */
export const Global = {
  DESKTOP: 'D',
  TABLET: 'T',
  MOBILE: 'M',
  applicationType: 'M',
  DeviceType: 'MOBILE',
  URL_TESSVALWCF: 'TessvalJSONWCF.svc/',
  URL_TRADINGWCF: 'TradingJSONWCF.svc/',
  URL_PGDPWCF: 'PGDPJSONWCF.svc/',
  URL_EQSIPWCF: 'EQSIPJSONWCF.svc/',
  SecurePort: { Protocol: '' },
  CommonMethods: new fn_CommonMethods(),
  pubsub: new PubSub(),
  Constants,
  EQSIPConstants,
  Validations: new fn_Validations(),
  LogManager: null,
  User: new fn_User(),
  dConfigMaster: Object.create(null),
  dMsgMaster: Object.create(null),
  dMsgMasterDisplay: Object.create(null),
  ModuleVersion: Object.create(null),
  MANAGER_VERSION_10XPLUSCRP_LIST: new fn_HashTable<string>(),
  IsGuestUser: true,
  AutoLoginFlag: false,
  isSessionExpired: false,
  isSocketInitialized: false,
  IsWebSocketSupported: false,
  isFlashON: false,
  interactiveSocketConnected: false,
  brodcastSocketConnected: false,
  BannedScriptStatusFlag: false,
  QuickTourInfo: '0',
  AppMsgBoxTitle: 'RORUZERO',
  DefaultSITemplate: 'TESSVALINT',
  TickerDisplay: true,
  PreferencesDetails: [],
  DefaultTickerId: 'Nifty 50',
  NewsCategories: '25046',
  dcProductTypeOldNewName: new fn_HashTable<string>(),
  IntropSettingDetails: null,
  AlertConditionsFlag: false,
} as unknown as GlobalState;
