import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { clientId } from '../../communicator/orderNumbers';

/** Later than this, the book of his plans has it. */
const UNHEARD_MS = 24 * 3600_000;

interface Unheard {
  name: string;
  at: number;
}

/**
 * A new plan while it is being saved. Who loads the page anew in the wait has heard nothing of it, and a second one
 * would buy every month, too.
 */
export function unheardPlan(client = clientId()) {
  const { SafeStorage } = ScenaGlobal;
  const key = `${client}_UnheardPlan`;
  return {
    get name(): string | undefined {
      const kept = SafeStorage.getObject<Unheard | null>(key, null);
      return kept && Date.now() - kept.at < UNHEARD_MS ? kept.name : undefined;
    },
    keep: (name: string): void => SafeStorage.setObject(key, { name, at: Date.now() } satisfies Unheard),
    forget: (): void => SafeStorage.remove(key),
  };
}
