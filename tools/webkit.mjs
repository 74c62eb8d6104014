import { findProgram, installWithApt } from './apt.mjs';

const PROGRAMS = ['WebKitWebDriver', 'Xvfb'];

/** The engine of iPhones, as far as Linux has it: a driver for it, and a screen that nobody sees. */
export const hasWebKit = () => process.platform === 'linux' && PROGRAMS.every(findProgram);

export function installWebKit() {
  // with what its packages recommend: fonts, and what it draws with
  installWithApt('WebKit', ['webkit2gtk-driver xvfb'], hasWebKit, []);
  return hasWebKit();
}
