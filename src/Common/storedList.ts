import { Global } from './Global';
import { ScenaGlobal } from './ScenaGlobal';
import { callService, type KeyValue } from './service';

/** The first screen comes before all that only the next start needs. */
const COMPARED_AFTER_MS = 500;

let versions: Promise<void> | undefined;
/** When the server told its date: not always at the start. */
export let dateToldAt = new Date();

/**
 * Asks for the versions of the server's lists, once. Without them everything comes from the server; who
 * then fails and tries again asks for them again.
 */
export function loadModuleVersions(): Promise<void> {
  versions ??= callService(Global.URL_TESSVALWCF, 'GetModuleVersionInfoForApps').then((result) => {
    if (result.outcome !== 'reply') versions = undefined;
    else if (result.reply.ResponseStatus === true) {
      fill(Global.ModuleVersion, result.reply.ResponseDictionary);
      Global.IBTServerTime = Global.ModuleVersion['SERVERTIME'];
      dateToldAt = new Date();
    }
  });
  return versions;
}

export function fill(
  master: Record<string, string | undefined>,
  entries: readonly KeyValue[] | null | undefined,
): void {
  for (const entry of entries ?? []) if (entry) master[entry.Key] = entry.Value;
}

const isRecord = (entry: unknown): boolean => typeof entry === 'object' && entry !== null;

/** What the server sent. What is kept otherwise, or is not `usable`, is fetched again at the next start. */
interface Fetched<T> {
  list: readonly T[];
  kept?: readonly T[];
  usable?: boolean;
}

/**
 * A list of the server that the device keeps together with the server's version of it. What the device has serves
 * at once: the start waits for no comparison, and a newer list holds from the next one.
 */
export class StoredList<T> {
  constructor(
    private readonly key: string,
    private readonly fetch: () => Promise<Fetched<T> | undefined>,
    private readonly module = key,
  ) {}

  /** Nothing when the device has none, and the server gives none. */
  async load(): Promise<readonly T[] | undefined> {
    const kept = ScenaGlobal.LocalStorage.get(this.versionKey) === '' ? undefined : this.last;
    if (!kept) return this.renew();
    setTimeout(() => void this.compare(), COMPARED_AFTER_MS);
    return kept;
  }

  /** The kept list, however old. */
  get last(): T[] | undefined {
    const list = ScenaGlobal.LocalStorage.getObject<unknown>(this.key, null);
    return Array.isArray(list) && list.length > 0 && list.every(isRecord) ? list : undefined;
  }

  private async compare(): Promise<void> {
    await loadModuleVersions();
    const newest = Global.ModuleVersion[this.module];
    if (newest && newest !== ScenaGlobal.LocalStorage.get(this.versionKey)) await this.renew();
  }

  /** As the server has it now. */
  async renew(): Promise<readonly T[] | undefined> {
    await loadModuleVersions();
    const fetched = await this.fetch();
    if (fetched) this.keep(fetched);
    return fetched?.list;
  }

  private keep({ list, kept = list, usable = true }: Fetched<T>): void {
    const { LocalStorage } = ScenaGlobal;
    // A full storage must not leave an older list under the new version.
    LocalStorage.remove(this.versionKey);
    LocalStorage.remove(this.key);
    LocalStorage.setObject(this.key, kept);
    LocalStorage.set(this.versionKey, (usable && Global.ModuleVersion[this.module]) || '');
  }

  private get versionKey(): string {
    return `${this.key}VER`;
  }
}
