import { ScenaGlobal } from './ScenaGlobal';

/** Later than this, the books and funds of the client have it. */
const UNHEARD_MS = 24 * 3600_000;

/**
 * What moves a client's money while nobody knows what becomes of it, kept on the device. Who loads the page anew in the
 * wait, or whose phone ends the application, has heard nothing of it: he is asked before it moves a second time.
 */
export function unheardOf<What extends object>(client: string, kind: string) {
  const { SafeStorage } = ScenaGlobal;
  const key = `${client}_${kind}`;
  return {
    read(): (What & { at: number }) | undefined {
      const kept = SafeStorage.getObject<(What & { at: number }) | null>(key, null);
      return kept && Date.now() - kept.at < UNHEARD_MS ? kept : undefined;
    },
    keep: (what: What, at = Date.now()): void => SafeStorage.setObject(key, { ...what, at }),
    forget: (): void => SafeStorage.remove(key),
    /** For the end of what has taken the place of the one `before`: a refusal says nothing of that. */
    hear(isRefused: boolean, before?: What & { at: number }): void {
      if (isRefused && before) this.keep(before, before.at);
      else this.forget();
    },
  };
}
