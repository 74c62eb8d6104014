import { Global } from './Global';
import { ScenaGlobal } from './ScenaGlobal';
import { callService, type KeyValue } from './service';

let versions: Promise<void> | undefined;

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

/**
 * A list of the server that the device keeps together with the server's version of it, so that the next
 * start need not fetch it again.
 */
export class StoredList<T> {
  constructor(
    private readonly key: string,
    private readonly module = key,
  ) {}

  /** The kept list, when it still is the server's. */
  async current(): Promise<T[] | undefined> {
    await loadModuleVersions();
    const version = ScenaGlobal.LocalStorage.get(this.versionKey);
    return version !== '' && version === Global.ModuleVersion[this.module] ? this.last : undefined;
  }

  /** The kept list, however old. */
  get last(): T[] | undefined {
    const list = ScenaGlobal.LocalStorage.getObject<unknown>(this.key, null);
    return Array.isArray(list) && list.length > 0 && list.every(isRecord) ? list : undefined;
  }

  /** What is not `usable` is fetched again at the next start. */
  keep(list: readonly T[], usable = true): void {
    // A full storage must not leave an older list under the new version.
    ScenaGlobal.LocalStorage.remove(this.versionKey);
    ScenaGlobal.LocalStorage.remove(this.key);
    ScenaGlobal.LocalStorage.setObject(this.key, list);
    ScenaGlobal.LocalStorage.set(this.versionKey, (usable && Global.ModuleVersion[this.module]) || '');
  }

  private get versionKey(): string {
    return `${this.key}VER`;
  }
}
