import { readFileSync } from 'node:fs';
import { chromium } from 'playwright-core';
import { findChromium, installChromium, NO_CHROMIUM } from '../chromium.mjs';
import { root } from '../install.mjs';

const readText = (path) => readFileSync(root + path, 'utf8');

/** The ground of the icon, and the page in light and dark: a splash goes over into it unseen. */
export function readColours() {
  const [icon] = readText('public/icon.svg').match(/(?<=id="ground"[^>]*fill=")[^"]+/) ?? [];
  const [light, dark] = readText('src/theme/theme.css').match(/(?<=--page: )#\w{6}/g) ?? [];
  if (!icon || !dark)
    throw new Error('The colours of public/icon.svg or src/theme/theme.css were not found.');
  return { icon, light, dark };
}

/**
 * Draws PNG pictures of `public/icon.svg`. Platforms cut icons into a shape of their own: the shape with the id
 * "ground" is what they cut, and everything else is the mark on it.
 *
 * Each picture says its width, which is its height too, the part that it shows, the whole icon or its mark, and the
 * share of the width that this part takes. Without a ground behind it the picture is transparent.
 */
export async function drawPictures(pictures) {
  const executablePath = findChromium() ?? installChromium();
  if (!executablePath) throw new Error(NO_CHROMIUM);
  const args = ['--no-sandbox', '--force-color-profile=srgb'];
  const browser = await chromium.launch({ executablePath, args });
  try {
    const page = await browser.newPage();
    const drawn = [];
    for (const { width, part, share, ground } of pictures) {
      await page.setViewportSize({ width, height: width });
      await page.setContent(`<style>
        body { margin: 0; background: ${ground ?? 'transparent'} }
        svg { position: fixed; inset: 50% auto auto 50%; translate: -50% -50%; width: ${share * width}px }
        ${part === 'mark' ? '#ground { display: none }' : ''}
      </style>${readText('public/icon.svg')}`);
      // only a picture with a ground has no alpha channel: the store refuses an icon with one
      drawn.push(await page.screenshot({ omitBackground: !ground }));
    }
    return drawn;
  } finally {
    await browser.close();
  }
}
