// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { decodeHTMLContent, HtmlToPlanText, headlineOf } from './newsText';
import { newsTime } from './newsTime';

test.each([
  ['&ldquo;R&amp;D&rdquo; &#38; more &#x20B9;5', '“R&D” & more ₹5'],
  ['\n<b>a</b> &lt;i&gt;</textarea><script>&quot;', '\n<b>a</b> <i></textarea><script>"'],
  ['a < b && c', 'a < b && c'],
])('The references of %j are read, and nothing else of it', (text, decoded) => {
  expect(decodeHTMLContent(text)).toBe(decoded);
});

test('A headline is read without markup, and shared as its vendor wrote it', () => {
  const written = '<b>Alpha</b> &amp; Co &lt;new&gt;';
  expect(headlineOf(written)).toEqual({ headline: 'Alpha & Co <new>', written });
  expect(headlineOf(25000)).toEqual({ headline: '25000', written: '25000' });
});

test.each([
  ['<p>Banks <b\n>lead</b></p> &amp; <>', 'Banks lead &amp; <>'],
  [undefined, ''],
])('%j is shared without its tags', (text, plain) => {
  expect(HtmlToPlanText(text)).toBe(plain);
});

test.each([
  ['2019-07-05T14:05:09', undefined, '14:05'],
  ['2019-07-05T00:00:00', '9:05:12', '09:05'],
  ['05-Jul-2019', '2:05 PM', '14:05'],
  ['05-Jul-2019', '12:05:00 am', '00:05'],
  ['2019-07-05T00:00:00', '2019-07-05T14:05:09', '14:05'],
])('News of %s and %s are told with their time', (date, timeOfDay, shown) => {
  expect(newsTime(date, timeOfDay)).toBe(`05 Jul 2019 ${shown}`);
});
