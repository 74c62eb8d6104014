import { Global } from './Global';
import { ScenaGlobal } from './ScenaGlobal';
import { callService, type KeyValue, type ServiceResponse } from './service';
import { settings } from './settings';
import { fill, StoredList } from './storedList';

const configuration = new StoredList<KeyValue>('APPINFO');
const messages = new StoredList<KeyValue[]>('MSGINFO');

/** Manager versions whose funds view shows deposits and collaterals apart. */
const DETAILED_MANAGERS = ['10.0.0.4', '10.0.0.5'];

const SERVICES = ['URL_TESSVALWCF', 'URL_TRADINGWCF', 'URL_PGDPWCF', 'URL_EQSIPWCF'] as const;

/** Once a run: puts the base address in front of every service. */
export function fn_SetWCFURL(): void {
  const base = ScenaGlobal.UAT_URL || settings.baseUrl.replace(/\/?$/, '/');
  Global.VirtualDirectory = base;
  for (const service of SERVICES) Global[service] = base + Global[service];
  const address = new URL(base, globalThis.location?.href);
  Global.SecurePort.Protocol = address.protocol === 'https:' ? 'wss' : 'ws';
  for (const version of DETAILED_MANAGERS) Global.MANAGER_VERSION_10XPLUSCRP_LIST.Add(version, version);
}

/** False when the server did not give it. */
export async function LoadApplicationConfiguration(): Promise<boolean> {
  const known = await configuration.current();
  if (known) {
    fill(Global.dConfigMaster, known);
    return true;
  }
  const reply = await ask('LoadApplicationConfigurationForApps');
  if (!reply) return false;
  fill(Global.dConfigMaster, reply.ResponseDictionary ?? readEntries(reply.ResponseString));
  configuration.keep(reply.ResponseDictionary ?? []);
  return true;
}

export async function LoadMessageMaster(): Promise<boolean> {
  const known = await messages.current();
  if (known && takeMessages(known)) return true;
  const reply = await ask('LoadMessageMasterForApps');
  if (!reply) return false;
  const taken = takeMessages(
    reply.ResponseDictList ?? (reply.ResponseString ?? '').split('$').map(readEntries),
  );
  messages.keep(reply.ResponseDictList ?? [], taken);
  return true;
}

async function ask(method: string): Promise<ServiceResponse | undefined> {
  const result = await callService(Global.URL_TESSVALWCF, method);
  return result.outcome === 'reply' && result.reply.ResponseStatus === true ? result.reply : undefined;
}

/** The texts, and which of them are shown; one without the other is no master. */
function takeMessages(lists: readonly KeyValue[][]): boolean {
  const [texts, displays] = lists;
  if (!Array.isArray(texts) || !Array.isArray(displays)) return false;
  fill(Global.dMsgMaster, texts);
  fill(Global.dMsgMasterDisplay, displays);
  return true;
}

/** "key=value|key=value"; values may hold "=" themselves, as addresses do. */
function readEntries(text: string | null | undefined): KeyValue[] {
  if (!text) return [];
  return text.split('|').map((entry) => {
    const end = entry.indexOf('=');
    return end < 0 ? { Key: entry, Value: '' } : { Key: entry.slice(0, end), Value: entry.slice(end + 1) };
  });
}
