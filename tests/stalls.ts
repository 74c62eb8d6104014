import { readdirSync, readFileSync } from 'node:fs';

const TURN_MS = 50;
const LOOK_MS = 2000;
const SHORTEST_MS = 100;
const LONGEST_MS = 1600;

/** Browsers with their parts, and the workers with their brokers. */
function descendants(): number[] {
  const children = new Map<number, number[]>();
  for (const name of readdirSync('/proc').filter((each) => /^\d+$/.test(each))) {
    let stat = '';
    try {
      stat = readFileSync(`/proc/${name}/stat`, 'utf8');
    } catch {
      continue;
    }
    const parent = Number(stat.slice(stat.lastIndexOf(')')).split(' ')[2]);
    children.set(parent, [...(children.get(parent) ?? []), Number(name)]);
  }
  const below = (id: number): number[] =>
    (children.get(id) ?? []).flatMap((child) => [child, ...below(child)]);
  return below(process.pid);
}

function signal(id: number, name: 'SIGSTOP' | 'SIGCONT'): void {
  try {
    process.kill(id, name);
  } catch {
    // it has ended
  }
}

/** This worker's browser, with all that it has begun. */
export async function standStillDuring(task: () => Promise<unknown>): Promise<void> {
  const all = descendants();
  for (const id of all) signal(id, 'SIGSTOP');
  try {
    await task();
  } finally {
    for (const id of all) signal(id, 'SIGCONT');
  }
}

/**
 * As on a machine that does much else, each process stands still now and then, mostly for a moment: what a road takes for
 * sure happens in another order. The result ends that.
 */
export function standStill(secondsBetween: number): () => void {
  const stopped = new Set<number>();
  let all: number[] = [];
  const looks = setInterval(() => {
    all = descendants();
  }, LOOK_MS);
  const turns = setInterval(() => {
    for (const id of all) {
      if (stopped.has(id) || Math.random() > TURN_MS / 1000 / secondsBetween) continue;
      stopped.add(id);
      signal(id, 'SIGSTOP');
      const goOn = () => {
        signal(id, 'SIGCONT');
        stopped.delete(id);
      };
      setTimeout(goOn, SHORTEST_MS + Math.random() ** 2 * (LONGEST_MS - SHORTEST_MS));
    }
  }, TURN_MS);
  return () => {
    clearInterval(looks);
    clearInterval(turns);
    for (const id of stopped) signal(id, 'SIGCONT');
  };
}
