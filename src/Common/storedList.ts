import { Global } from './Global';
import { ScenaGlobal } from './ScenaGlobal';
import { callForDevice, type KeyValue } from './service';

/** The first screen comes before all that only the next start needs. */
const COMPARED_AFTER_MS = 500;
/** Versions only label what the device keeps: a list is not held up for them. */
const VERSIONS_AWAITED_MS = 3000;

let versions: Promise<void> | undefined;
let awaited: Promise<unknown> | undefined;
/** When the server told its date: not always at the start. */
export let dateToldAt = new Date();

/**
 * Asks for the versions of the server's lists, once. Without them everything comes from the server; who
 * then fails and tries again asks for them again.
 */
export function loadModuleVersions(): Promise<void> {
  if (versions) return versions;
  versions = callForDevice(Global.URL_TESSVALWCF, 'GetModuleVersionInfoForApps').then((result) => {
    if (result.outcome !== 'reply') versions = undefined;
    else if (result.reply.ResponseStatus === true) {
      fill(Global.ModuleVersion, result.reply.ResponseDictionary);
      Global.IBTServerTime = Global.ModuleVersion['SERVERTIME'];
      dateToldAt = new Date();
    }
  });
  awaited = Promise.race([versions, new Promise((end) => setTimeout(end, VERSIONS_AWAITED_MS))]);
  return versions;
}

export function fill(master: Record<string, string | undefined>, entries: unknown): void {
  if (Array.isArray(entries)) for (const entry of entries) if (entry) master[entry.Key] = entry.Value;
}

/** Whether a server's answer, or what the device has kept, is a master that says anything. */
export const isMaster = (entries: unknown): entries is KeyValue[] =>
  Array.isArray(entries) && entries.some((entry) => typeof entry?.Key === 'string' && entry.Value);

const isRecord = (entry: unknown): boolean => typeof entry === 'object' && entry !== null;

/** What the server sent. What is `kept` otherwise is fetched again at the next start. */
interface Fetched<T> {
  list: readonly T[];
  kept?: readonly T[];
}

/**
 * A list of the server that the device keeps together with the server's version of it. What the device has serves
 * at once: the start waits for no comparison, and a newer list holds from the next one. Only a list that `serves`,
 * with all that the application needs of it, takes the place of the one before.
 */
export class StoredList<T> {
  constructor(
    private readonly key: string,
    private readonly fetch: () => Promise<Fetched<T> | undefined>,
    private readonly serves: (list: readonly T[]) => boolean,
    private readonly module = key,
  ) {}

  /** Nothing when the device has none, and the server gives none; empty when the server says that it has none. */
  async load(): Promise<readonly T[] | undefined> {
    const kept = ScenaGlobal.LocalStorage.get(this.versionKey) === '' ? undefined : this.last;
    if (!kept) {
      const newest = await this.renew();
      return newest?.length ? newest : (this.last ?? newest);
    }
    setTimeout(() => void this.compare(), COMPARED_AFTER_MS);
    return kept;
  }

  /** The kept list, however old. */
  get last(): T[] | undefined {
    const list = ScenaGlobal.LocalStorage.getObject<unknown>(this.key, null);
    return Array.isArray(list) && list.every(isRecord) && this.serves(list) ? list : undefined;
  }

  /** A list of which the server tells no version may be another one each time. */
  private async compare(): Promise<void> {
    await loadModuleVersions();
    const newest = Global.ModuleVersion[this.module];
    if (!newest || newest !== ScenaGlobal.LocalStorage.get(this.versionKey)) await this.renew();
  }

  /** As the server has it now; empty when what it gives does not serve. */
  async renew(): Promise<readonly T[] | undefined> {
    void loadModuleVersions();
    await awaited;
    // a version that comes later may be that of a newer list
    const version = Global.ModuleVersion[this.module];
    const fetched = await this.fetch();
    if (!fetched || !this.serves(fetched.list)) return fetched && [];
    this.keep(fetched, version);
    return fetched.list;
  }

  private keep({ list, kept = list }: Fetched<T>, told: string | undefined): void {
    const { LocalStorage } = ScenaGlobal;
    // without any the next start would wait for the server
    const version = told || LocalStorage.get(this.versionKey);
    // A full storage must not leave an older list under the new version.
    LocalStorage.remove(this.versionKey);
    LocalStorage.remove(this.key);
    LocalStorage.setObject(this.key, kept);
    LocalStorage.set(this.versionKey, version);
  }

  private get versionKey(): string {
    return `${this.key}VER`;
  }
}
