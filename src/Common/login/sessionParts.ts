/**
 * What a client's session has beyond the login: its owners stand above this folder, so they hand it in.
 * The order in which the parts start and end is that of `afterLogin.ts` and `sessionEnd.ts`.
 */
export interface SessionParts {
  /** Guests get their prices by polling; a client does not. */
  stopGuestPrices(): void;
  /** Asks for the client's price alerts and the log of their hits. */
  loadAlerts(): void;
  /** Live channel, exchange manager, preferences. */
  startTrading(): void;
  /** Where his shares lie: the menu and his first sale depend on it. */
  depositoryAccounts(): Promise<unknown>;
  /** A trade has changed them. */
  forgetHoldings(): void;

  /** Before a login takes the place of an expired session; the screens stay, and what they follow. */
  closeChannel(): void;
}

let load = async (): Promise<Partial<SessionParts>> => ({});
let loading: Promise<Partial<SessionParts>> | undefined;

/** Without members until the first login has loaded them: nothing of a session is there to end before. */
export let sessionParts: Partial<SessionParts> = {};

/** Code for trading comes with the first login, not with the start of the application. */
export function handInSessionParts(loader: () => Promise<Partial<SessionParts>>): void {
  load = loader;
  loading = undefined;
  sessionParts = {};
}

export async function loadSessionParts(): Promise<void> {
  loading ??= load();
  try {
    sessionParts = await loading;
  } catch (error) {
    loading = undefined;
    throw error;
  }
}

/** While the client types, or the server answers. What cannot be had now is loaded when trading starts. */
export function prepareSessionParts(): void {
  loadSessionParts().catch(() => {});
}
