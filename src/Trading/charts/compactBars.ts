import { logFailure } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { Zlib } from '../../communicator/zlib';
import { SOURCE } from '../asking';

/** What the one-character symbols of the compact chart text stand for. */
const SYMBOLS: Readonly<Record<string, string>> = {
  ')': ',0,0,0,0,',
  '(': ',0,0,0,',
  '!': ',0,0,',
  '|': ',0,',
  ':': '0,',
  '{': ',+',
  '}': ',-',
  '%': '5,',
  '~': '10',
  '@': '20',
  '#': '30',
  $: '40',
  '^': '50',
  '&': '60',
  '*': '70',
  '<': '80',
  '>': '90',
  ';': '00',
  a: '0',
  b: '1',
  c: '2',
  d: '3',
  e: '4',
  f: '5',
  g: '6',
  h: '7',
  i: '8',
  j: '9',
};

/** By character code, so that the years of a daily chart expand in one quick pass. */
const EXPANSIONS = Array.from({ length: 128 }, (_, code) => SYMBOLS[String.fromCharCode(code)]);

/** Lines of "time=open,high,low,close,volume": prices scaled, high, low and close as distances. */
export function DecryptChartData(compact: string): string {
  let expanded = '';
  for (let position = 0; position < compact.length; position++)
    expanded += EXPANSIONS[compact.charCodeAt(position)] ?? compact[position];
  return expanded;
}

/** One character a byte, without a character set; nothing for what cannot be read. */
export function UnCompressData(bytes: ArrayLike<number>): string | undefined {
  try {
    return textOfBytes(Zlib.uncompress(Uint8Array.from(bytes)));
  } catch {
    return undefined;
  }
}

const CHUNK = 8192;
/** The decoder reads 27 of the bytes as typographic signs. */
const NO_BYTE = /[\u0100-\uffff]/;

/** A search brings hundreds of kilobytes: the decoder takes a fraction of the time, and joins no pieces. */
function textOfBytes(bytes: Uint8Array): string {
  const decoded = new TextDecoder('latin1').decode(bytes);
  if (!NO_BYTE.test(decoded)) return decoded;
  let text = '';
  for (let start = 0; start < bytes.length; start += CHUNK)
    text += Reflect.apply(String.fromCharCode, undefined, bytes.subarray(start, start + CHUNK));
  return text;
}

export function CompressData(text: string): Uint8Array | undefined {
  try {
    return Zlib.compress(
      Uint8Array.from(text, (character) => character.charCodeAt(0)),
      6,
    );
  } catch (error) {
    logFailure('CompressData', SOURCE, error);
    return undefined;
  }
}

export function IsAdvancedChartAllowed(): boolean {
  return (
    Global.dConfigMaster['ADVANCE_CHART'] === 'Y' && Global.CommonMethods.IsAllowedClientFacility('ADVCHARTS')
  );
}
