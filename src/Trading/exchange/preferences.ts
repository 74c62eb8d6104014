import { guarded } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { fn_HashTable } from '../../Common/HashTable';
import type { ServiceResponse } from '../../Common/service';
import { tagValues } from '../../Common/text';
import type { PreferenceRow } from '../../Common/User';

/** Asks for what the client chose for orders and watch lists. Readers do without until it has come. */
export function fn_FillUserPreference(): void {
  const { UserCode, SITemplateId, QCToken } = Global.User;
  const fields = tagValues([
    [397, UserCode],
    [5015, SITemplateId],
  ]);
  Global.CommonMethods.AjaxCall(
    Global.URL_TESSVALWCF,
    'GetUserPreferencesForApp',
    `${fields}/${QCToken}`,
    fn_GetUserPreferencesForApp,
  );
}

/** One row for each market segment; the first one also names the watch list to open. */
export function fn_GetUserPreferencesForApp(reply: ServiceResponse): void {
  if (!reply.ResponseStatus) return;
  guarded('fn_GetUserPreferencesForApp()', 'tr_ExchManager', undefined, () => {
    const { Table: rows } = JSON.parse(reply.ResponseString) as { Table: PreferenceRow[] };
    const [first] = rows;
    if (!first) return;
    const bySegment = new fn_HashTable<PreferenceRow>();
    for (const row of rows) bySegment.Add(row['sExchangeName'], row);
    Global.User.OrderPrefDic = bySegment;
    Global.User.MarketWatchPerfDetails = [{ nDefaultProfileId: first['sDefaultWatchList'] }];
  });
}
