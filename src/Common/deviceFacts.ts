import { ScenaGlobal } from './ScenaGlobal';

/** Where and on what device the client is, by the tags of the requests that tell it. */
export const deviceFacts = (): [tag: number, fact: unknown][] => [
  [672, ScenaGlobal.UserGeoLocLongitude],
  [673, ScenaGlobal.UserGeoLocLatitude],
  [674, ScenaGlobal.DeviceUDID],
  [675, ScenaGlobal.DevicePlatform],
  [676, ScenaGlobal.DevicePlatformVersion],
  [677, ScenaGlobal.DeviceManufacturer],
  [678, ScenaGlobal.DeviceModel],
];
