import { logFailure } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { device } from '../../device';
import { callNumber, openInOther } from '../../Services/outsideApps';

/** What the menu offers besides screens. A missing setting switches its action off. */
export interface MenuActions {
  /** "tel:" and the number of customer care, and of technical care. */
  PhoneNoCC: string;
  PhoneNoTEC: string;
  QuickVideo: string;
  /** By its entry: not every browser has an application that calls or writes. */
  contacts: Readonly<Record<string, string | undefined>>;
  openClickToCall(): void;
  ShowPhoneDialer(which: string): void;
  openQuickVideo(): void;
  ShareWithFriends(): void;
  RateThisApp(): void;
  SendFeedBack(): void;
}

/** Stands below `Main.ClickToCall`, where the broker has a number for it. */
export const TECHNICAL_CARE = 'Main.TechnicalCare';

const setting = (key: string) => Global.dConfigMaster[key] ?? '';
const phone = (number: string) => number && `tel:${number}`;
const callCare = (address: string) => callNumber(address.replace('tel:', ''), address);
const isAndroid = () => device.platform === 'Android';
const storePage = () => `${ScenaGlobal.ApplicationPackageName ?? ''}&utm_source=android`;

export function menuActions(): MenuActions {
  const actions: MenuActions = {
    PhoneNoCC: phone(setting('CLRA_CUSTOMER_CARE')),
    PhoneNoTEC: phone(setting('CLRA_TECHNICAL_CARE')),
    QuickVideo: setting('QUICK_VIDEO_LINK'),
    contacts: {
      'Main.ClickToCall': setting('CLRA_CUSTOMER_CARE'),
      [TECHNICAL_CARE]: setting('CLRA_TECHNICAL_CARE'),
      'Main.Feedback': setting('CLRA_FEEDBACK_MAIL'),
    },
    openClickToCall: () => void (actions.PhoneNoCC && callCare(actions.PhoneNoCC)),
    ShowPhoneDialer: (which) => void callCare(which === 'CC' ? actions.PhoneNoCC : actions.PhoneNoTEC),
    openQuickVideo: () =>
      void (actions.QuickVideo && device.pages.open(actions.QuickVideo, { addressBar: true })),
    ShareWithFriends: share,
    RateThisApp: openStore,
    SendFeedBack: writeFeedback,
  };
  return actions;
}

function share(): void {
  const product = setting('CLRA_PRODUCT_NAME');
  const text =
    `${product}. 'A complete market app'.Download for free Google App Store : ` +
    `${setting('MARKET_URL')}${storePage()} Apple App Store : '${setting('APP_STORE_LINK')}' `;
  device
    .share({ title: `${product} New Trading Application`, text })
    .catch((error) => logFailure('ShareWithFriends()', 'ctrl_Menu', error));
}

export function openStore(): void {
  void openInOther(
    isAndroid() ? `market://details?id=${storePage()}` : setting('APP_STORE_LINK'),
    `The store could not be opened. Look there for ${import.meta.env.VITE_APP_NAME}.`,
  );
}

function writeFeedback(): void {
  const { QCToken, UserId } = Global.User;
  const { GuestUserId, DevicePlatformVersion, ApplicationVersion } = ScenaGlobal;
  const user = QCToken ? UserId : GuestUserId ? `Guest: ${GuestUserId}` : 'Guest';
  const subject =
    `${setting('CLRA_PRODUCT_NAME')} - ${isAndroid() ? 'Android' : 'IOS'} version:${DevicePlatformVersion ?? ''}` +
    ` -App Version:${ApplicationVersion ?? ''} - Feedback - User:${user}`;
  const address = `mailto:${setting('CLRA_FEEDBACK_MAIL')}?subject=${encodeURIComponent(subject)}`;
  void openInOther(address, 'Error in opening FeedBack');
}
