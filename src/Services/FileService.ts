// No screen uses this yet: scripts of the application that are loaded when they are wanted.
import { alert } from '../Common/alerts';
import { fetchWithin } from '../device/fetchWithin';

type FileCallback = (key: string, text: string) => void;

const ANSWER_MS = 45_000;

/** Where each script stands whose text was read. */
const scripts = new Map<string, string>();

/** Scripts that ship with the application. Nothing from anywhere else is run. */
export const FileService = {
  async loadFileContentFromServer(path: string, key: string, callback?: FileCallback): Promise<void> {
    const address = addressInPackage(path);
    const text = address && (await read(address));
    if (!address || text === undefined) return alert('error');
    scripts.set(text, address);
    run(address);
    callback?.(key, text);
  },

  /** For a text that the caller kept; one that was not read here only comes back. */
  loadFileContentFromStorage(text: string, key: string, callback?: FileCallback): void {
    const address = scripts.get(text);
    if (address) run(address);
    callback?.(key, text);
  },
};

function addressInPackage(path: string): string | undefined {
  const folder = new URL('.', document.baseURI).href;
  const { href, pathname } = new URL(path, folder);
  return href.startsWith(folder) && pathname.endsWith('.js') ? href : undefined;
}

const read = (address: string): Promise<string | undefined> =>
  fetchWithin(address, ANSWER_MS, {}, async (answer) => {
    // a server may answer with its start page where there is no file
    const isScript = answer.ok && answer.headers.get('Content-Type')?.includes('javascript');
    return isScript ? answer.text() : undefined;
  }).catch(() => undefined);

/** By its address: the page runs no text that is put into it. */
function run(address: string): void {
  const script = document.createElement('script');
  script.src = address;
  document.head.append(script);
}
