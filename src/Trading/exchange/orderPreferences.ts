import { atSessionEnd } from '../../Common/atSessionEnd';
import { ofClient } from '../../Common/clientFields';
import { guarded } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { fn_HashTable } from '../../Common/HashTable';
import { callService, replyOf, type ServiceResponse } from '../../Common/service';
import { tagValues } from '../../Common/text';
import type { fn_User, PreferenceRow } from '../../Common/User';
import { productName } from '../known/productNames';

const SOURCE = 'tr_ExchManager';

/** "untold": the service has answered without them, as it may where he has saved none. */
export type PreferencesAnswer = 'told' | 'untold' | 'lost';

let asked: Promise<PreferencesAnswer> | undefined;
let last: PreferencesAnswer | undefined;
atSessionEnd(() => {
  asked = last = undefined;
});
/** Whose choices are known: a renewed session goes on with his record. */
let knownOf: fn_User | undefined;

/** Asks for what the client chose for orders and watch lists. Readers do without until it has come. */
export function fn_FillUserPreference(): void {
  void ask();
}

function ask(): Promise<PreferencesAnswer> {
  const question = load();
  asked = question;
  void question.then((answer) => {
    if (asked !== question) return;
    asked = undefined;
    last = answer;
  });
  return question;
}

/** For whoever writes others in their place: what was not told may be told now. */
export const readPreferences = async (): Promise<PreferencesAnswer> =>
  knownOf === Global.User ? 'told' : (asked ?? ask());

/** For whoever does without what is not told; what was lost is asked for again. */
export async function awaitPreferences(): Promise<void> {
  if (!Global.User.MarketWatchPerfDetails && (last ?? 'lost') === 'lost') await (asked ?? ask());
}

async function load(): Promise<PreferencesAnswer> {
  const request = `${tagValues(ofClient('userCode', 'template'))}/${Global.User.QCToken}`;
  const reply = await replyOf(callService(Global.URL_TESSVALWCF, 'GetUserPreferencesForApp', request));
  if (!reply) return 'lost';
  if (!fn_GetUserPreferencesForApp(reply)) return 'untold';
  knownOf = Global.User;
  return 'told';
}

/** One row for each market segment; the first one also names the watch list to open. False where it tells none. */
export function fn_GetUserPreferencesForApp(reply: ServiceResponse): boolean {
  if (!reply.ResponseStatus) return false;
  return guarded('fn_GetUserPreferencesForApp()', SOURCE, false, () => {
    const { Table } = JSON.parse(reply.ResponseString) as { Table: PreferenceRow[] };
    const rows = Table.map((row): PreferenceRow => {
      return { ...row, sProductType: productName(String(row['sProductType'] ?? '')) };
    });
    const [first] = rows;
    // he has saved none
    if (!first) return true;
    Global.User.OrderPrefDic = bySegment(rows, 'sExchangeName');
    Global.User.MarketWatchPerfDetails = [{ nDefaultProfileId: first['sDefaultWatchList'] }];
    return true;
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
