import { Global } from './Global';

/**
 * The edge of an operation: what breaks inside is logged once, and the caller gets the fallback.
 * `source` names the module; the operation's name is what the broker's error log groups by.
 */
export function guarded<T>(operation: string, source: string, fallback: T, body: () => T): T {
  try {
    return body();
  } catch (error) {
    logFailure(operation, source, error);
    return fallback;
  }
}

/** The same edge for an operation that waits. */
export async function guardedAsync<T>(
  operation: string,
  source: string,
  fallback: T,
  body: () => Promise<T>,
): Promise<T> {
  try {
    return await body();
  } catch (error) {
    logFailure(operation, source, error);
    return fallback;
  }
}

export function logFailure(operation: string, source: string, error: unknown): void {
  const text = `Exception: ${error instanceof Error ? error.message : String(error)}`;
  if (Global.LogManager) Global.LogManager.WriteLog(text, operation, source, '');
  else console.error(`${source} ${operation}: ${text}`);
}
