import { expect, test } from 'vitest';
import { pageOf } from './links';

test.each([
  ['https://example.com/nse', 'https://example.com/nse'],
  ['www.example.com/nse?a=b:c', 'https://www.example.com/nse?a=b:c'],
  ['', ''],
])('The page of "%s" is "%s"', (written, address) => expect(pageOf(written)).toBe(address));
