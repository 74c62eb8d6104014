import { Global } from '../Common/Global';

/** Where the shares of a client lie. */
export interface Beneficiary {
  BeneficiaryId: string;
  ClientBeneficiaryId: string;
}

/** Who asks, and for which account: all requests about it begin with it. */
export function holderOf(bank: string, account?: Beneficiary): string[] {
  const user = Global.User;
  const { UserId, GroupId, UserCode, GroupCode, QuarnUser, LoginThruQuarn, SITemplateId, ManagerVersion } =
    user;
  const client = [UserId, GroupId, UserCode, GroupCode, QuarnUser, LoginThruQuarn, SITemplateId];
  const fields = [...client, ManagerVersion, user.UserName, bank];
  return [...fields, account?.BeneficiaryId, account?.ClientBeneficiaryId].map((value) =>
    String(value ?? ''),
  );
}

/** One security of a request that holds shares or lets them go. */
export const sharesField = (...parts: readonly [name: unknown, isin: unknown, quantity: unknown]): string =>
  parts.map((part) => plain(part, /[|$#]/g)).join('$');

/** Escaped as a whole, a request may hold anything but what separates its own parts. `told`: what a server sent. */
export const escapedRequest = (fields: readonly unknown[], told = ''): string =>
  encodeURIComponent(fields.map((field) => plain(field, /\|/g)).join('|') + told);

const plain = (value: unknown, ends: RegExp): string =>
  String(value ?? '')
    .trim()
    .replace(ends, ' ');
