// No screen uses this yet: web pages over the application.
import { device } from '../device';

/** Opens a web page over the application, on phones. */
export const inAppBrowserFactory = {
  show(address: string): void {
    if (device.platform !== 'browser') device.pages.open(address, { addressBar: true });
  },

  openURL(address: string, title: string): void {
    if (device.platform !== 'browser') device.pages.open(address, { addressBar: true, title });
  },
};
