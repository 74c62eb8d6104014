import { deflateSync, inflateSync } from 'node:zlib';

/**
 * The wire form of both sockets: a type byte, five digits of length, the body. A body holds one or more
 * messages of one byte a character, each after a byte 2; a byte 0 ends it.
 */
const PLAIN = 2;
const COMPRESSED = 5;
const HEADER_BYTES = 6;
const LONGEST_BODY = 99_999;

export function writeFrame(messages: string[], compressed: boolean): Buffer {
  const text = Buffer.from(messages.map((message) => `\x02${message}`).join(''), 'latin1');
  const body = compressed ? deflateSync(text, { level: 9 }) : text;
  if (body.length > LONGEST_BODY) throw new Error(`A frame of ${body.length} bytes`);
  const header = Buffer.from(`\x00${String(body.length).padStart(5, '0')}`, 'latin1');
  header[0] = compressed ? COMPRESSED : PLAIN;
  return Buffer.concat([header, body]);
}

/** Reads the one frame of a client's WebSocket message. */
export function readFrame(data: Buffer): string {
  const length = Number(data.toString('latin1', 1, HEADER_BYTES));
  const body = data.subarray(HEADER_BYTES);
  if (length !== body.length) throw new Error(`A frame of ${body.length} bytes says ${length}`);
  // feed-handler clients close the body with four zero bytes, also behind a compressed one
  const text = data[0] === COMPRESSED ? inflateSync(body) : body;
  const end = text.indexOf(0);
  return text.toString('latin1', 0, end < 0 ? text.length : end);
}
