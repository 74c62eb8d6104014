import { Global } from './Global';
import { ScenaGlobal } from './ScenaGlobal';
import { callForDevice, type KeyValue, type ServiceResponse } from './service';
import { settings } from './settings';
import { fill, isMaster, StoredList } from './storedList';

const configuration = new StoredList<KeyValue>(
  'APPINFO',
  async () => {
    const reply = await ask('LoadApplicationConfigurationForApps');
    if (!reply) return undefined;
    const isText = !Array.isArray(reply.ResponseDictionary);
    const entries = isText ? readEntries(reply.ResponseString) : reply.ResponseDictionary!;
    // words in the place of the settings are no answer
    if (entries.length > 0 && !isMaster(entries)) return undefined;
    const list = withoutSecrets(entries);
    return { list, kept: isText ? [] : list };
  },
  isMaster,
);

/** Entries of the configuration that stand in no storage of the device. */
const SECRETS = ['MFINVESTWELL_MEMBER_PASSWORD'];
const secrets = new Map<string, string>();

function withoutSecrets(entries: readonly KeyValue[]): KeyValue[] {
  const known = entries.filter((entry) => entry);
  for (const { Key, Value } of known) if (SECRETS.includes(Key)) secrets.set(Key, Value);
  return known.filter(({ Key }) => !SECRETS.includes(Key));
}

/** After a new start the server is asked again. */
export async function secretSetting(name: string): Promise<string> {
  if (!secrets.has(name)) await configuration.renew();
  return secrets.get(name) ?? '';
}

const messages = new StoredList<KeyValue[]>(
  'MSGINFO',
  async () => {
    const reply = await ask('LoadMessageMasterForApps');
    if (!reply) return undefined;
    const lists = reply.ResponseDictList;
    if (Array.isArray(lists)) return { list: lists };
    return { list: (reply.ResponseString ?? '').split('$').map(readEntries), kept: [] };
  },
  // texts without their display flags are no master
  ([texts, flags]) => isMaster(texts) && Array.isArray(flags),
);

/** Manager versions whose funds view shows deposits and collaterals apart. */
const DETAILED_MANAGERS = ['10.0.0.4', '10.0.0.5'];

const SERVICES = ['URL_TESSVALWCF', 'URL_TRADINGWCF', 'URL_PGDPWCF', 'URL_EQSIPWCF'] as const;

/** The last part of a service's address is its name; what stands before it is where it was found until now. */
const nameOf = (address: string) => address.replace(/^.*\/(?=[^/]+\/$)/, '');

/** Puts the base address in front of every service, in the place of the one before. */
export function fn_SetWCFURL(): void {
  const base = ScenaGlobal.UAT_URL || settings.baseUrl.replace(/\/?$/, '/');
  Global.VirtualDirectory = base;
  for (const service of SERVICES) Global[service] = base + nameOf(Global[service]);
  const address = new URL(base, globalThis.location?.href);
  Global.SecurePort.Protocol = address.protocol === 'https:' ? 'wss' : 'ws';
  for (const version of DETAILED_MANAGERS) Global.MANAGER_VERSION_10XPLUSCRP_LIST.Add(version, version);
}

/** False when it cannot be had. */
export async function LoadApplicationConfiguration(): Promise<boolean> {
  const entries = await configuration.load();
  fill(Global.dConfigMaster, entries);
  return entries !== undefined;
}

/** The texts, and which of them are shown. */
export async function LoadMessageMaster(): Promise<boolean> {
  const lists = await messages.load();
  fill(Global.dMsgMaster, lists?.[0]);
  fill(Global.dMsgMasterDisplay, lists?.[1]);
  return lists !== undefined;
}

async function ask(method: string): Promise<ServiceResponse | undefined> {
  const result = await callForDevice(Global.URL_TESSVALWCF, method);
  return result.outcome === 'reply' && result.reply.ResponseStatus === true ? result.reply : undefined;
}

/** "key=value|key=value"; values may hold "=" themselves, as addresses do. */
function readEntries(text: string | null | undefined): KeyValue[] {
  if (!text) return [];
  return text.split('|').map((entry) => {
    const end = entry.indexOf('=');
    return end < 0 ? { Key: entry, Value: '' } : { Key: entry.slice(0, end), Value: entry.slice(end + 1) };
  });
}
