/** What is left of a pause when the phone falls asleep passes when it has woken: no new connection may be quicker. */
const PAUSE_MS = 50;
const CODE = `setInterval(() => postMessage(0), ${PAUSE_MS})`;

const tasks = new Set<() => void>();
let timer: ReturnType<typeof setInterval> | undefined;
let worker: Worker | undefined;

/** Runs it again and again until what it gives is called. */
export function often(task: () => void): () => void {
  tasks.add(task);
  timer ??= setInterval(runAll, PAUSE_MS);
  goOnUnseen();
  return () => {
    tasks.delete(task);
    if (tasks.size > 0) return;
    clearInterval(timer);
    worker?.terminate();
    timer = worker = undefined;
  };
}

function runAll(): void {
  for (const task of tasks) task();
}

/** Browsers let the timers of a page that nobody sees run once a second, but not those of its workers. */
function goOnUnseen(): void {
  if (worker || tasks.size === 0 || !globalThis.document?.hidden) return;
  // no file: that would have to come over a line that may be dead
  const address = URL.createObjectURL(new Blob([CODE], { type: 'text/javascript' }));
  try {
    worker = new Worker(address);
    worker.onmessage = runAll;
  } catch {
    // a server's own policy may forbid it: once a second is better than nothing
  }
  URL.revokeObjectURL(address);
}

globalThis.document?.addEventListener('visibilitychange', goOnUnseen);
