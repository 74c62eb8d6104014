import { afterEach, beforeEach, vi } from 'vitest';
import { Global } from '../src/Common/Global';
import { fn_LogManager } from '../src/Common/LogManager';

export interface LoggedFailure {
  message: string;
  operation: string;
  source: string;
}

/** As patient as `expect.poll`: the second that it waits by itself is too short on a busy machine. */
const { waitFor, waitUntil } = vi;
type Patience = Parameters<typeof waitFor>[1];
const patient = (options: Patience) => ({
  timeout: 20_000,
  ...(typeof options === 'number' ? { timeout: options } : options),
});
vi.waitFor = (check, options) => waitFor(check, patient(options));
vi.waitUntil = (check, options) => waitUntil(check, patient(options));

const failures: LoggedFailure[] = [];

class RecordingLog extends fn_LogManager {
  override WriteLog(message: unknown, operation: string, source: string): void {
    failures.push({ message: String(message), operation, source });
  }
  override WriteCMOTLog(): void {}
  override WriteBQAPILog(): void {}
}

/** Takes the error lines written so far. A test that expects a failure takes its lines; what is left fails it. */
export function takeFailures(): LoggedFailure[] {
  return failures.splice(0);
}

beforeEach(() => {
  failures.length = 0;
  Global.LogManager = new RecordingLog();
});

afterEach(() => {
  const unexpected = takeFailures();
  if (unexpected.length > 0) {
    const lines = unexpected.map((line) => `${line.source} ${line.operation}: ${line.message}`);
    throw new Error(`Unexpected error lines:\n${lines.join('\n')}`);
  }
});
