import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

const LIST = 'made-files.txt';

/** Changes a text of the platform's template. One that has another shape than expected is never half filled. */
export function edit(path, ...changes) {
  let text = readFileSync(path, 'utf8');
  for (const [old, now] of changes) {
    if (!text.includes(old))
      throw new Error(`${path} holds no "${old}" any more: tools/phone has to follow.`);
    text = text.replaceAll(old, () => now);
  }
  writeFileSync(path, text);
}

/** Writes texts, and pictures that `draw` makes of what is said of them. */
export async function writeFiles(folder, files, draw) {
  const pictures = Object.values(files).filter((content) => typeof content !== 'string');
  const drawn = await draw(pictures);
  for (const [name, content] of Object.entries(files)) {
    const path = join(folder, name);
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, typeof content === 'string' ? content : drawn[pictures.indexOf(content)]);
  }
}

/**
 * Puts a project that was made anew into the place of the earlier one. What the earlier one held and nobody made,
 * such as keys, Firebase files and the platform tool's own, stays.
 */
export function takePlace(made, place) {
  const files = readdirSync(made, { recursive: true, withFileTypes: true })
    .filter((entry) => !entry.isDirectory())
    .map((entry) => join(entry.parentPath, entry.name).slice(made.length + 1));
  const list = join(place, LIST);
  const earlier = existsSync(list) ? readFileSync(list, 'utf8').split('\n') : [];
  if (earlier.length === 0 && files.some((file) => existsSync(join(place, file))))
    throw new Error(`${place} was not made by this command. Move it away, and run the command again.`);
  for (const file of earlier.filter((name) => !files.includes(name))) removeWithFolders(place, file);
  writeFileSync(join(made, LIST), files.join('\n'));
  cpSync(made, place, { recursive: true });
  rmSync(made, { recursive: true });
}

function removeWithFolders(place, file) {
  rmSync(join(place, file), { force: true });
  for (let folder = dirname(file); folder !== '.'; folder = dirname(folder)) {
    const path = join(place, folder);
    if (existsSync(path) && readdirSync(path).length > 0) return;
    rmSync(path, { recursive: true, force: true });
  }
}
