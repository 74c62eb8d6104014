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

/**
 * One record that makes no sense hides none of the others. Nothing when that is true of all: it was no list, but the
 * words of a server that refuses.
 */
export function readEach<Row>(
  operation: string,
  source: string,
  records: readonly string[],
  read: (record: string) => Row,
): Row[] | undefined {
  const rows = records.flatMap((record) => guarded<Row[]>(operation, source, [], () => [read(record)]));
  return rows.length > 0 || records.length === 0 ? rows : undefined;
}

export function logFailure(operation: string, source: string, error: unknown): void {
  const text = `Exception: ${error instanceof Error ? error.message : String(error)}`;
  if (Global.LogManager) Global.LogManager.WriteLog(text, operation, source, '');
  else console.error(`${source} ${operation}: ${text}`);
}
