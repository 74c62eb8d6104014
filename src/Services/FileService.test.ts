/*
 * Checks that FileService runs only JavaScript from the application's own folder. Stubs for the
 * page, the popup and fetch record which scripts were added and which alerts were shown.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { Global } from '../Common/Global';
import { FileService } from './FileService';

const PACKAGE = 'https://app.example/trading/index.html';
let ran: string[];
let alerts: unknown[];

beforeEach(() => {
  [ran, alerts] = [[], []];
  Global.Popup = { showAlert: (_: unknown, text: unknown) => alerts.push(text) } as never;
  vi.stubGlobal('document', {
    baseURI: PACKAGE,
    // A bare object will do, as the service only sets its src.
    createElement: () => ({}),
    head: { append: ({ src }: { src: string }) => ran.push(src) },
  });
  vi.stubGlobal('fetch', async (address: string) => {
    // Plays a server that answers a missing file with a web page and status 200.
    const type = address.endsWith('gone.js') ? 'text/html' : 'text/javascript';
    return new Response(`from ${address}`, { headers: { 'Content-Type': type } });
  });
});

test('A script of the application runs, and its text can be kept for later', async () => {
  const told = vi.fn();
  await FileService.loadFileContentFromServer('lib/studies.js', 'studies', told);
  const text = 'from https://app.example/trading/lib/studies.js';
  expect(told).toHaveBeenCalledWith('studies', text);
  FileService.loadFileContentFromStorage(text, 'studies', told);
  // This text was never read from the server, so it is handed back without running.
  FileService.loadFileContentFromStorage('steal()', 'other', told);
  expect(told).toHaveBeenLastCalledWith('other', 'steal()');
  expect(ran).toEqual(Array(2).fill('https://app.example/trading/lib/studies.js'));
});

// In turn: two foreign hosts, a path above the folder, a wrong ending and a wrong content type.
test.each(['https://other.example/x.js', '//other.example/x.js', '../x.js', 'x.html', 'gone.js'])(
  'Nothing else runs: %s',
  async (path) => {
    await FileService.loadFileContentFromServer(path, 'x');
    expect([ran, alerts]).toEqual([[], ['error']]);
  },
);
