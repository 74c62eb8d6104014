// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { decodeHTMLContent, HtmlToPlanText, headlineOf } from './newsText';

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
});

test.each([
  ['<p>Banks <b\n>lead</b></p> &amp; <>', 'Banks lead &amp; <>'],
  [undefined, ''],
])('%j is shared without its tags', (text, plain) => {
  expect(HtmlToPlanText(text)).toBe(plain);
});
