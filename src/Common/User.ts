import { inIndia } from './dates';
import { fn_HashTable } from './HashTable';

/** What a client may do: the switch ("1" on, "0" off) and the mask of mapped segments. */
export interface ClientFacility {
  Type: string;
  nBitValue: string | number;
  nAllowedSegment: string | number;
}

/** A watch list, as the client chooses among them. */
export interface ProfileEntry {
  ProfileId: string;
  ProfileName: string;
  /** The name as it is being edited. */
  ProfileNameDisplay: string;
  IsProfileNameTxtVisible?: boolean;
  /** The client may give it another name, and remove it. */
  IsEditRenameButtonVisible?: boolean;
  /** The members of an index: its mapped segment and token stand in `IndexDetails`, joined by "$". */
  IsIndex?: true;
  IndexDetails?: string;
}

export interface DPDetail {
  [name: string]: unknown;
}

/** Rows of the order preferences, one for each exchange segment. */
// biome-ignore lint/suspicious/noExplicitAny: columns vary with the preference kind
export type PreferenceRow = Record<string, any>;

/** The session record. A client is logged in exactly when `QCToken` is not empty. */
export class fn_User {
  MaxSORID = 0;
  UserId = '';
  UserName = '';
  GroupId = '';
  mobile = '';
  email = '';
  PAN = '';
  readonly ClientIPAddress = '127.0.0.1';
  UserCode = '';
  QCToken = '';
  /** Of the last session that the server was asked to end. */
  leftToken = '';
  /** By himself, not by the server. */
  hasLoggedOut = false;
  AppSessionId = '';
  EncryptedQCToken = '';
  AuthCode = '';
  AuthMsg = '';
  GroupCode = '';
  UserProduct = '';

  ExchangeAllowedVal = '';
  LoginAllowedVal = '';
  MarginPlusAllowedVal = '';
  BrokerageDetails = '';

  QC_INTERACTIVE_IP_ADDRESS = '';
  QC_INTERACTIVE_PORT = 0;
  QC_INTERACTIVE_PORT2 = 0;
  QC_BROADCAST_IP_ADDRESS = '';
  QC_BROADCAST_PORT = 0;
  QC_POLICY_PORT = 0;
  BROADCAST_POLICY_PORT = 0;
  SBSBINARY_IP_ADDRESS = '';
  SBSBINARY_PORT = 0;

  LogonSuccessFlag = false;
  /** 1 refresh (HTTP polling), 2 streaming (sockets). */
  LoginMode?: 1 | 2;
  PwdExpiryDays = 0;
  SITemplateId = 'HTML5';
  QuarnUser = false;
  LoginThruQuarn = false;
  LastLoginTime = '';
  LastLoginIP = '';
  LastLoginMAC = '';

  ManagerVersion = '';
  ProductBitValue = 0;
  NSEEQParticipantID = '';
  NSEDERVParticipantID = '';
  BSEPartType = '';
  NSXParticipantID = '';
  ClientOrderNumber = 0;
  CRPAllowedString = '';
  AdminSquareOffAllowed = '';
  ManagerIP = '';

  IsLoginLevel = false;
  IsTransLevel = false;
  AuthVendorId = '';
  ECipherTransLevel = {
    FundTransfer: false,
    DPGateway: false,
    FundWithdrawal: false,
    FundWithdrawalNCancel: false,
    PositionConv: false,
  };
  IsCipherEnabled = false;
  CipherRespMsg = '';
  CipherValidity?: number;

  readonly IsInteractiveConnected = false;
  QuarnMgrDate = inIndia();
  QuarnMgrTime = '';
  /** Seconds between the server's clock and the device's. */
  ServerDiff = '';
  MULTIQC = '';
  readonly IsSBSBinaryMode = false;
  MCXSXEQDQPerc?: number;
  MCXSXFAODQPerc?: number;
  OEProductString = '';

  ProfileList: ProfileEntry[] = [];
  DefaultProfileId = '';
  DefaultProfileName = '';
  StreamingAllowed = false;
  AllowedProducts?: number;
  AllowedProductsList: Record<string, string | undefined> = {};
  NewsVendorId = '';
  NewsCategories = '';
  MarketProtPercList = new fn_HashTable<string>();
  IsNSEFAOCOLAllowed = false;
  IsJumpBothLTPAndTrigPrice = false;
  PTNType = '';
  VendorId = '';
  SSOEnabled = false;
  QuarnCategory = -1;
  BlockTemplateId = 104;
  ExchangeAllowedSegment = 0;
  UserPOA = false;

  DPAutoHold?: string;
  isDPMapped?: boolean;
  SIBMapped?: string;
  BannedScriptStatus?: string;
  TSLAllowed?: string;
  ClientfacilityDic?: fn_HashTable<ClientFacility>;
  DPDetails?: DPDetail[];
  OrderPrefDic?: fn_HashTable<PreferenceRow>;
  MarketWatchPerfDetails?: PreferenceRow[];
  GeneralPrefDetails?: PreferenceRow[];
  OrderPrefDetails?: PreferenceRow[];
  ODPrefDetails?: PreferenceRow[];
  PivotPrefDetails?: PreferenceRow[];
}
