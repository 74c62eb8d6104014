import { atSessionEnd } from '../../Common/atSessionEnd';
import { ofClient } from '../../Common/clientFields';
import { guarded } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { fn_HashTable } from '../../Common/HashTable';
import { callService, replyOf, type ServiceResponse } from '../../Common/service';
import { tagValues } from '../../Common/text';
import type { PreferenceRow } from '../../Common/User';
import { productName } from '../known/productNames';

const SOURCE = 'tr_ExchManager';

let answered: Promise<boolean> | undefined;
atSessionEnd(() => {
  answered = undefined;
});

/** Asks for what the client chose for orders and watch lists. Readers do without until it has come. */
export function fn_FillUserPreference(): void {
  answered = load();
}

/** For whoever cannot do without; what was lost is asked for again. */
export async function awaitPreferences(): Promise<boolean> {
  if (Global.User.MarketWatchPerfDetails || (await answered)) return true;
  fn_FillUserPreference();
  return answered ?? false;
}

async function load(): Promise<boolean> {
  const request = `${tagValues(ofClient('userCode', 'template'))}/${Global.User.QCToken}`;
  const reply = await replyOf(callService(Global.URL_TESSVALWCF, 'GetUserPreferencesForApp', request));
  if (reply) fn_GetUserPreferencesForApp(reply);
  return reply !== undefined;
}

/** One row for each market segment; the first one also names the watch list to open. */
export function fn_GetUserPreferencesForApp(reply: ServiceResponse): void {
  if (!reply.ResponseStatus) return;
  guarded('fn_GetUserPreferencesForApp()', SOURCE, undefined, () => {
    const { Table } = JSON.parse(reply.ResponseString) as { Table: PreferenceRow[] };
    const rows = Table.map((row): PreferenceRow => {
      return { ...row, sProductType: productName(String(row['sProductType'] ?? '')) };
    });
    const [first] = rows;
    if (!first) return;
    Global.User.OrderPrefDic = bySegment(rows, 'sExchangeName');
    Global.User.MarketWatchPerfDetails = [{ nDefaultProfileId: first['sDefaultWatchList'] }];
  });
}

/** The fuller form of the same reply, with a table for each kind of preference. */
export function fn_DisplayPreference(reply: ServiceResponse): void {
  guarded('fn_DisplayPreference()', SOURCE, undefined, () => {
    const { User } = Global;
    const tables = JSON.parse(reply.ResponseString) as Record<string, PreferenceRow[] | undefined>;
    if (!reply.ResponseStatus) return;
    User.GeneralPrefDetails = tables['Table'];
    User.OrderPrefDetails = tables['Table2'];
    User.ODPrefDetails = tables['Table3'];
    User.PivotPrefDetails = tables['Table4'];
    User.OrderPrefDic = bySegment(tables['Table2'] ?? [], 'nMktSegmentId');
  });
}

function bySegment(rows: readonly PreferenceRow[], segment: string): fn_HashTable<PreferenceRow> {
  const table = new fn_HashTable<PreferenceRow>();
  for (const row of rows) table.Add(row[segment], row);
  return table;
}
