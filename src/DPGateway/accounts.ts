import { Constants } from '../Common/constants';
import { guarded } from '../Common/failures';
import { Global } from '../Common/Global';
import { readNumber } from '../Common/numbers';
import type { ServiceResponse } from '../Common/service';
import type { fn_User } from '../Common/User';
import { type DepositoryAccount, GetDPDetailsForEDIS } from './edis';

const loads = new WeakMap<fn_User, Promise<Accounts | undefined>>();

/**
 * Where the client's shares lie, asked once a session; the first one counts. Nothing when nobody can say: then he
 * may well have to authorise a delivery, and no order may go out as if he had not.
 */
export async function depositoryAccounts(): Promise<Accounts | undefined> {
  const user = Global.User;
  if (user.DPDetails) return user.DPDetails as unknown as Accounts;
  const load = loads.get(user) ?? loadAccounts(user);
  loads.set(user, load);
  const accounts = await load;
  loads.delete(user);
  return accounts;
}

type Accounts = readonly DepositoryAccount[];

/** Nothing can be authorised without its depository, the page there and the id of the account. */
export const isUsable = ({ Depository, URL, ClientBenfId }: DepositoryAccount): boolean =>
  Boolean(Depository && URL && ClientBenfId);

/** A refusal holds for the question alone: the next one may find the accounts. */
function loadAccounts(user: fn_User): Promise<Accounts | undefined> {
  return new Promise((settle) => {
    const replied = (reply: ServiceResponse) => {
      const accounts = reply.ResponseStatus
        ? guarded('getDPDetailsForEDIS', 'DPGateway', undefined, () => accountsIn(reply.ResponseString))
        : undefined;
      if (accounts) user.DPDetails = accounts.map((account) => ({ ...account }));
      // what the client may authorise has an entry there
      Global.pubsub.publish('userBasedAddRemoveMenu');
      settle(accounts);
    };
    GetDPDetailsForEDIS(replied, () => settle(undefined));
  });
}

interface AccountRow {
  nPriority: number | string;
  BeneficiaryId: string;
  sDepository: string;
  sDPBankId: string;
}

/** The account with the lowest priority number; of equals the later one. None: the client has no account. */
function accountsIn(text: string): DepositoryAccount[] {
  const rows: AccountRow[] = (text && JSON.parse(text).Table1) || [];
  const priority = ({ nPriority }: AccountRow) => readNumber(nPriority) ?? Number.POSITIVE_INFINITY;
  const [first] = rows.reverse().sort((one, other) => priority(one) - priority(other));
  if (!first) return [];
  return [
    {
      ClientBenfId: first.BeneficiaryId,
      Depository: first.sDepository,
      ISIN: '',
      QuantityToHold: '',
      SecurityDescription: '',
      URL: Global.dConfigMaster[Constants.C_S_EDIS_URL_KEY] ?? '',
      DPBankId: first.sDPBankId,
    },
  ];
}
