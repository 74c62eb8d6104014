// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { passOverMoved } from './layers';

type Tap = [control: string, ms: number, x?: number, clicks?: number];

test.each<[string, Tap[], string[]]>([
  [
    'The same button, again and again',
    [
      ['more', 0],
      ['more', 120],
      ['more', 240],
    ],
    ['more', 'more', 'more'],
  ],
  [
    'What has moved under the finger',
    [
      ['market', 0],
      ['auction', 150],
      ['auction', 250],
    ],
    ['market'],
  ],
  [
    'The same place, later',
    [
      ['market', 0],
      ['auction', 400],
    ],
    ['market', 'auction'],
  ],
  [
    'Another place, at once',
    [
      ['market', 0],
      ['day', 150, 90],
    ],
    ['market', 'day'],
  ],
  [
    'A label and its field',
    [
      ['label', 0],
      ['field', 1],
    ],
    ['label', 'field'],
  ],
  [
    'Keys',
    [
      ['market', 0, 10, 0],
      ['day', 150, 10, 0],
    ],
    ['market', 'day'],
  ],
])('%s', (_case, taps, expected) => {
  const host = document.createElement('div');
  const heard: string[] = [];
  passOverMoved(host);
  host.addEventListener('click', ({ target }) => heard.push((target as Element).id));
  host.innerHTML = ['more', 'market', 'auction', 'day', 'label', 'field']
    .map((id) => `<button id="${id}"></button>`)
    .join('');
  for (const [control, ms, clientX = 10, detail = 1] of taps) {
    const tap = new MouseEvent('click', { bubbles: true, cancelable: true, clientX, detail });
    Object.defineProperty(tap, 'timeStamp', { value: 1000 + ms });
    host.querySelector(`#${control}`)!.dispatchEvent(tap);
  }
  expect(heard).toEqual(expected);
});
