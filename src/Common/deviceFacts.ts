import type { FieldName } from './requestFields';
import { ScenaGlobal } from './ScenaGlobal';

/** Where and on what device the client is, by the tags of the requests that tell it. */
export const deviceFacts = (): [name: FieldName, fact: unknown][] => [
  ['longitude', ScenaGlobal.UserGeoLocLongitude],
  ['latitude', ScenaGlobal.UserGeoLocLatitude],
  ['deviceId', ScenaGlobal.DeviceUDID],
  ['phone', ScenaGlobal.DevicePlatform],
  ['systemVersion', ScenaGlobal.DevicePlatformVersion],
  ['maker', ScenaGlobal.DeviceManufacturer],
  ['model', ScenaGlobal.DeviceModel],
];
