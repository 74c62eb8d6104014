import type {
  BackButtonService,
  DatePickerOptions,
  DiskStorageService,
  HandleService,
  HistoryService,
  ModalDialogService,
  PopoverService,
  ProgressService,
  SafeStorageService,
  ScreenScope,
  StateService,
  StorageService,
  TimeoutService,
} from '../framework/types';
import { fn_HashTable } from './HashTable';

/**
 * What the screens share: facts of the device and the hand-over slots between screens.
 * Members that belong to a service are declared where that service lives.
 */
export interface ScenaGlobalState {
  /** Services of the screen framework, handed over by the start. */
  State: StateService;
  Timeout: TimeoutService;
  Progress: ProgressService;
  LocalStorage: StorageService;
  /** Each window has its own, and keeps it when it is loaded anew. */
  WindowStorage: StorageService;
  DiskStorage: DiskStorageService;
  SafeStorage: SafeStorageService;
  ModalDialog: ModalDialogService;
  Popover: PopoverService;
  scenaHistory: HistoryService;
  Handles: HandleService;
  BackButton: BackButtonService;
  DatePicker: (options: DatePickerOptions) => void;
  RootScope: ScreenScope;

  DevicePlatform: string | null;
  DevicePlatformVersion: string | null;
  DeviceManufacturer: string | null;
  DeviceModel: string | null;
  DeviceUDID: string | null;
  ApplicationVersion: string | null;
  ApplicationPackageName: string | null;
  UserGeoLocLatitude: number | string | null;
  UserGeoLocLongitude: number | string | null;
  UserPushNotificationRegId: string | null;
  isNetworkAvailable: boolean;
  IsUATBuild: boolean;
  UAT_URL: string;

  /** What a screen leaves for the next one: an order text, a scrip, a request kind. */
  // biome-ignore lint/suspicious/noExplicitAny: every opener puts its own kind of parameter here
  SharedObject: any;
  /** The screen to open once the login has completed. */
  RedirectState: string;
  LastVisitedMenu: string[];
  LastVisitedMenuData: fn_HashTable<unknown>;
  GuestUserLoginStatus: boolean;
  GuestUserId: string;
  ProductWiseGTDAllowed: fn_HashTable<string>;
  researchcallid?: string;
  researchcall_Price?: string;
}

export const ScenaGlobal = {
  DevicePlatform: null,
  DevicePlatformVersion: null,
  DeviceManufacturer: null,
  DeviceModel: null,
  DeviceUDID: null,
  ApplicationVersion: null,
  ApplicationPackageName: null,
  UserGeoLocLatitude: null,
  UserGeoLocLongitude: null,
  UserPushNotificationRegId: null,
  isNetworkAvailable: true,
  IsUATBuild: false,
  UAT_URL: '',
  SharedObject: null,
  RedirectState: '',
  LastVisitedMenu: [],
  LastVisitedMenuData: new fn_HashTable<unknown>(),
  GuestUserLoginStatus: false,
  GuestUserId: '',
  ProductWiseGTDAllowed: new fn_HashTable<string>(),
} as unknown as ScenaGlobalState;
