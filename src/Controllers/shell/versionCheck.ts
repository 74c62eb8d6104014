import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { device } from '../../device';
import { sentenceCase } from '../../framework/sentenceCase';
import type { OpenPopup, ScreenScope } from '../../framework/types';
import { openStore } from './menuActions';

export interface VersionScope extends ScreenScope {
  /** "1" when the client has to update. */
  UpdateForceMode: '0' | '1';
  /** The application's version without its dots. */
  currentver?: number;
  VersionUpdateLater(): void;
  VersionUpdateNow(): void;
}

/** Ranks above the closing of popups: the prompt is answered, not dismissed. */
const PROMPT_BACK = 401;
const NEWEST = { Android: 'CLRA_ANDROID_APPVERSION', iOS: 'CLRA_IOS_APPVERSION', browser: '' };

/** Offers a newer version, or insists on it. */
export function VersionNoCheck(scope: VersionScope): void {
  scope.UpdateForceMode = '0';
  const version = ScenaGlobal.ApplicationVersion ?? '';
  scope.currentver = Number.parseInt(version.replaceAll('.', ''), 10) || undefined;
  const newest = Global.dConfigMaster[NEWEST[device.platform]] ?? '';
  if (!scope.currentver || !isOlder(version, newest)) return;
  if (Global.dConfigMaster['CLRA_APPVERSION_FORCEMODE'] === '1') scope.UpdateForceMode = '1';

  let prompt: OpenPopup | undefined;
  scope.VersionUpdateLater = () => prompt?.close();
  scope.VersionUpdateNow = openStore;
  // the next start asks again when the prompt cannot be loaded
  void import('../../templates/shell/VersionUpdate').then(
    ({ VersionUpdate: template }) => {
      const closed = ScenaGlobal.BackButton.register(PROMPT_BACK, () => {});
      prompt = Global.Popup.show({ title: sentenceCase('Version Update'), template, scope, closed });
    },
    () => {},
  );
}

/** "1.2.10" is older than "1.3.0" and "1.3"; a text that is no version is older than nothing. */
export function isOlder(version: string, newest: string): boolean {
  if (![version, newest].every((text) => /^\d+(\.\d+)*$/.test(text))) return false;
  const [own, other] = [version, newest].map((text) => text.split('.').map(Number)) as [number[], number[]];
  for (let part = 0; part < Math.max(own.length, other.length); part++) {
    const difference = (own[part] ?? 0) - (other[part] ?? 0);
    if (difference !== 0) return difference < 0;
  }
  return false;
}
