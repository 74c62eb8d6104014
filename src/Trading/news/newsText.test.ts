// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { decodeHTMLContent, HtmlToPlanText } from './newsText';

test.each([
  ['&ldquo;R&amp;D&rdquo; &#38; more &#x20B9;5', '“R&D” & more ₹5'],
  ['\n<b>a</b> &lt;i&gt;</textarea><script>&quot;', '\n<b>a</b> <i></textarea><script>"'],
  ['a < b && c', 'a < b && c'],
])('The references of %j are read, and nothing else of it', (text, decoded) => {
  expect(decodeHTMLContent(text)).toBe(decoded);
});

test.each([
  ['<p>Banks <b\n>lead</b></p> &amp; <>', 'Banks lead &amp; <>'],
  [undefined, ''],
])('%j is shared without its tags', (text, plain) => {
  expect(HtmlToPlanText(text)).toBe(plain);
});
