import { guarded } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { callService } from '../../Common/service';
import { scripField, tagValues } from '../../Common/text';
import type { fn_Scrip, fn_ScripKey } from './scrip';
import { ConvertScripDetailStringToObj } from './scripText';
import { GetMappedMarketSegmentId, GetMarketSegmentID } from './segments';

/**
 * The contracts behind scrips of which only the key is known. Those that have expired are left out; nothing
 * without an answer.
 */
export async function loadContracts(
  keys: readonly Pick<fn_ScripKey, 'MktSegId' | 'Token'>[],
  /** By which the server is asked, and names the segments in its answer. */
  ids: 'market' | 'mapped' = 'market',
): Promise<fn_Scrip[] | undefined> {
  if (keys.length === 0) return [];
  const fields = keys.map(({ MktSegId, Token }) =>
    scripField(ids === 'mapped' ? GetMappedMarketSegmentId(Number(MktSegId)) : MktSegId, Token),
  );
  const request = `${tagValues([['template', Global.User.SITemplateId], ...fields])}|`;
  const result = await callService(Global.URL_TRADINGWCF, 'LoadScripDetailsForApp', request);
  if (result.outcome !== 'reply') return undefined;
  if (!result.reply.ResponseStatus) return [];
  return result.reply.ResponseString.split('|')
    .filter((record) => record !== '')
    .flatMap((record) =>
      guarded('LoadScripDetailsForApp', 'Contracts', [], () => {
        const scrip = ConvertScripDetailStringToObj(
          record,
          ids === 'mapped' ? GetMarketSegmentID : undefined,
        );
        return scrip ? [scrip] : [];
      }),
    );
}
