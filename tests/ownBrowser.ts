/*
 * Starts Chromium as a separate process on the given folder, learns its debugging address from
 * what it prints, and connects over CDP. The caller gets its first page and a function that ends
 * it.
 */
import { spawn } from 'node:child_process';
import { chromium, type Page } from 'playwright-core';
import { findChromium } from '../tools/chromium.mjs';

/** A browser with a disk of its own, which can be killed. */
export async function startBrowser(folder: string): Promise<{ page: Page; kill: () => Promise<void> }> {
  const program = spawn(
    findChromium()!,
    [
      '--headless=new',
      '--no-sandbox',
      '--remote-debugging-port=0',
      `--user-data-dir=${folder}`,
      'about:blank',
    ],
    { stdio: ['ignore', 'ignore', 'pipe'], detached: true },
  );
  // Port 0 lets the system choose, so the address is known only from stderr. The output may come
  // in pieces and is therefore gathered before the search.
  const address = await new Promise<string>((found) => {
    let told = '';
    program.stderr.on('data', (text) => {
      told += text;
      const [, socket] = /listening on (ws:\S+)/.exec(told) ?? [];
      if (socket) found(socket);
    });
  });
  const [context] = (await chromium.connectOverCDP(address)).contexts();
  // Runs before the page's own scripts at each later navigation.
  await context!.addInitScript(() => {
    localStorage.setItem('GuestRegister', '1');
    localStorage.setItem('Walkthrough', '1');
  });
  // Listens for the exit before it kills, so the event can't be missed. The negative pid reaches
  // the whole process group that `detached` made.
  const kill = async () => {
    const gone = new Promise((ended) => program.once('exit', ended));
    // with those that still hold its disk
    process.kill(-program.pid!, 'SIGKILL');
    await gone;
    await new Promise((freed) => setTimeout(freed, 300));
  };
  return { page: context!.pages()[0]!, kill };
}
