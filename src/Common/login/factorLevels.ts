import { Global } from '../Global';
import type { fn_User } from '../User';

/** Where the client must enter a second factor: at login, before transactions, before single functions. */
export function takeFactorLevels(user: fn_User, fields: string[]): void {
  const isOn = (position: number) => fields[position] === '1';
  const isCipher = user.AuthVendorId === Global.Constants.C_S_VENDOR_ECIPHER;
  const everyTime = Global.dConfigMaster['CONST_SECONDLEVEL_EVERYTIME_AUTH_STATUS'] === 'ON';
  user.IsLoginLevel ||= isOn(0);
  user.IsTransLevel ||= isOn(1) && (isCipher || everyTime);
  if (!isCipher || fields.length <= 2) return;
  user.ECipherTransLevel = {
    FundTransfer: isOn(2),
    DPGateway: isOn(3),
    FundWithdrawal: isOn(4),
    FundWithdrawalNCancel: isOn(5),
    PositionConv: isOn(6),
  };
  user.IsCipherEnabled = isOn(7);
  user.CipherValidity = Number(fields[8]) || 0;
}
