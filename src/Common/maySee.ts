import { Global } from './Global';

/** The broker says what a guest may see; a client sees all. */
export const maySee = (guestSwitch: string): boolean =>
  Global.User.QCToken !== '' || Global.dConfigMaster[guestSwitch] === 'ON';
