import { ofClient } from '../../Common/clientFields';
import { Global } from '../../Common/Global';
import { callService, replyOf } from '../../Common/service';
import { tagValues } from '../../Common/text';

/** What a client can trade with. The amount is the server's own text. */
export interface Limit {
  period: string;
  amount: string;
}

const SUMMARY = -24;

/** Nothing when no answer came, or one for somebody else. */
export async function askFundsSummary(): Promise<Limit[] | undefined> {
  const user = Global.User;
  const request = tagValues([
    ['message', SUMMARY],
    ...ofClient('userId', 'groupId', 'userCode', 'groupCode', 'manager', 'template'),
  ]);
  const reply = await replyOf(
    callService(Global.URL_TRADINGWCF, 'GetUserFundsSummary', `${request}/${user.QCToken}`),
  );
  if (!reply?.ResponseStatus) return undefined;
  return reply.ResponseString.split('$')
    .map((record) => record.split('|'))
    .flatMap(([period = '', amount]) => (amount ? [{ period, amount }] : []));
}
