import { Global } from '../Common/Global';
import { secretSetting } from '../Common/masters';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { settings } from '../Common/settings';
import { device } from '../device';

const LIMIT_MS = 45_000;

/** An answer of the partner: "True" in its status, else a message says why. */
export type PartnerReply = Readonly<Record<string, unknown>>;

/** Rejects when the partner gives no answer that can be read. */
async function ask(path: string, body?: string): Promise<PartnerReply> {
  const base = Global.MFBOReportsURL;
  if (!base) throw new Error('The fund reports have no address');
  // the partner's own form of a request without a body
  const answer = await device.askJson(`${base}${path}${body === undefined ? '?{}' : ''}`, LIMIT_MS, body);
  if (answer?.status !== 200 || typeof answer.content !== 'object' || answer.content === null)
    throw new Error('The fund reports give no answer');
  return answer.content as PartnerReply;
}

const portfolio = (method: string) => (passkey: string, bid: string, cid: string) =>
  ask(`Portfolio.svc/${method}/${[passkey, bid, cid].map(encodeURIComponent).join('/')}`);

/** The service that keeps what clients have in mutual funds. */
export const MFInvestwellservice = {
  /** For the broker's own account there. */
  async getGeneratedPasskey(bid: string): Promise<PartnerReply> {
    const Username = Global.dConfigMaster['MFINVESTWELL_MEMBER_USERNAME'] || settings.mutualFundMemberName;
    const Password =
      (await secretSetting('MFINVESTWELL_MEMBER_PASSWORD')) || settings.mutualFundMemberPassword;
    const { DeviceUDID, DeviceModel } = ScenaGlobal;
    const IMEINO = String(DeviceUDID);
    const Phonename = String(DeviceModel);
    return ask(
      'Investwell.svc/GeneratePasskeyV2',
      JSON.stringify({ Username, Password, Bid: bid, IMEINO, Phonename }),
    );
  },
  getLoginAuthentication: (passkey: string, bid: string, userId: string) =>
    ask(`Investwell.svc/LoginAuthenticationV3/${[passkey, bid, userId].map(encodeURIComponent).join('/')}`),
  getSnapshot: portfolio('dbSnapshotV2'),
  getPortfolioDetails: portfolio('MFTransactionV2'),
  getPortfolioAllocation: portfolio('PAllocationV2'),
  getPortfolioAllocationByCategory: portfolio('AllocationByCategoryV2'),
};
