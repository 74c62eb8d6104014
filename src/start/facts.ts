import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { device } from '../device';

const PHONE_WIDTH = 720;
const PHONE_HEIGHT = 1300;

/** Phone or tablet, by the sides of the window in whichever way it is held. */
export function classifyDevice(width: number, height: number): void {
  const isPhone = Math.min(width, height) <= PHONE_WIDTH && Math.max(width, height) <= PHONE_HEIGHT;
  Global.applicationType = isPhone ? Global.MOBILE : Global.TABLET;
  Global.DeviceType = isPhone ? 'MOBILE' : 'TABLET';
}

export async function GetDeviceInfo(): Promise<void> {
  const facts = await device.facts();
  if (!facts) return;
  ScenaGlobal.DevicePlatform = device.platform === 'browser' ? 'BROWSER' : device.platform;
  // Servers want three parts in the version of an Android device.
  const isShort = device.platform === 'Android' && facts.version.length === 3;
  ScenaGlobal.DevicePlatformVersion = isShort ? `${facts.version}.0` : facts.version;
  ScenaGlobal.DeviceManufacturer = facts.manufacturer;
  ScenaGlobal.DeviceModel = facts.model;
  ScenaGlobal.DeviceUDID = facts.id;
}

export async function GetApplicationInfo(): Promise<void> {
  const application = await device.application();
  if (!application) return;
  ScenaGlobal.ApplicationVersion = application.version;
  ScenaGlobal.ApplicationPackageName = application.packageId;
}

export async function GetGeoLocation(): Promise<void> {
  const position = await device.position();
  ScenaGlobal.UserGeoLocLatitude = position?.latitude ?? '';
  ScenaGlobal.UserGeoLocLongitude = position?.longitude ?? '';
}

/** Sizes of the window, which scrolling areas of some screens are measured by. */
export function calculateDimensions(width: number, height: number): void {
  const root = ScenaGlobal.RootScope;
  root['dev_width'] = `${width}px`;
  root['dev_height_actual'] = `${height}px`;
  root['dev_height'] = `${Math.floor((height * contentShare(height)) / 100)}px`;
}

function contentShare(height: number): number {
  const isApple = device.platform === 'iOS';
  if (height >= 1000) return 90;
  if (height >= 800) return 70;
  if (height >= 700) return isApple ? 75 : 70;
  if (height >= 600) return isApple ? 78 : 68;
  if (height > 500) return isApple ? 80 : 68;
  if (height === 500) return isApple ? 80 : 60;
  return isApple ? 85 : 60;
}
