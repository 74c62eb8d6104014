/*
 * Sends a title and a text to the channel that the user picked. Mail, Twitter and WhatsApp get
 * them inside an address that another application opens, Facebook by way of the clipboard, and the
 * rest through the device's sharing. A failure that reaches send's promise ends in one popup.
 */
import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { device } from '../device';
import { openInOther } from './outsideApps';

declare module '../Common/ScenaGlobal' {
  interface ScenaGlobalState {
    SocialSharing: typeof SocialSharingService;
  }
}

/** Mail, Facebook, Twitter, Instagram, WhatsApp or the device's own sheet. */
export type ShareChannel = 'gm' | 'fb' | 'tw' | 'ig' | 'wa' | 'sh';

export const SocialSharingService = {
  share(channel: ShareChannel, title: string, body: string): void {
    send(channel, title, body).catch((error: Error) => Global.Popup.showAlert('App Error', error.message));
  },
};

/** On the system's own sheet, which joins the two without a break. */
export const shareText = (title: string, text: string): void =>
  SocialSharingService.share('sh', title, `\n${text}`);

async function send(channel: ShareChannel, title: string, body: string): Promise<void> {
  const footer = storeLinks();
  // The short ending, without store links, for Twitter and Facebook.
  const product = `\n\nShared via - ${setting('CLRA_PRODUCT_NAME')}`;
  switch (channel) {
    case 'gm':
      // Encoding keeps an & or a line break in the text from cutting the address short.
      return open(`mailto:?subject=${encodeURIComponent(title)}&body=${encodeURIComponent(body + footer)}`);
    case 'tw':
      return open(`https://twitter.com/intent/tweet?text=${encodeURIComponent(title + product)}`);
    case 'wa':
      return open(`https://wa.me/?text=${encodeURIComponent(`${title}\n${body}${footer}`)}`);
    case 'fb':
      // Facebook takes no text from other applications.
      await navigator.clipboard.writeText(`${title}\n${body}${product}`);
      Global.ToastMessage.showToastMessage('You need to paste the message');
      return open('https://www.facebook.com/');
    case 'ig':
      return device.share({ title, text: `${title}\n${body}${footer}` });
    case 'sh':
      // Title and body are joined directly, so a caller who wants a break between them puts it in
      // the body, as shareText does.
      return shareOrCopy(title, `${title}${body}${footer}`);
  }
}

/**
 * Copies only when the device cannot share and a clipboard exists; otherwise the device's sharing
 * is tried, and its failure goes back to the caller.
 */
async function shareOrCopy(title: string, text: string): Promise<void> {
  // a page without https has neither
  if (device.canShare || !navigator.clipboard) return device.share({ title, text });
  await navigator.clipboard.writeText(text);
  Global.ToastMessage.showToastMessage('Copied. You can paste it anywhere.');
}

const setting = (key: string) => Global.dConfigMaster[key] ?? '';

function open(address: string): void {
  void openInOther(address, 'No application here can share this.');
}

/** Where the reader finds the application; nothing in a browser, which has no store. */
function storeLinks(): string {
  // The package name completes the store address, so without one the whole ending is left out.
  const store = ScenaGlobal.ApplicationPackageName;
  if (!store) return '';
  return (
    `\n\nShared via - ${setting('CLRA_PRODUCT_NAME')}. 'A complete market app'.Download for free Google App Store : ` +
    `${setting('MARKET_URL')}${store}&utm_source=android Apple App Store : '${setting('APP_STORE_LINK')}' `
  );
}
