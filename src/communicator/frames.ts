import { logFailure } from '../Common/failures';
import { isSendable } from '../Common/text';
import { joined, Zlib } from './zlib';

/**
 * The sockets carry a stream of frames: a type byte, five digits that give the length of the rest, the body.
 * A WebSocket message may hold several frames or any piece of one.
 */
const HEADER = 6;
const PLAIN = 0x02;
const COMPRESSED = 0x05;
const LAST_TYPE = 0x07;
const LONGEST = 99_999;
/** Every server but the interactive one expects these behind the body, and counts them. */
const TRAILER = 4;

/** Nothing for a text that does not fit into a frame, or holds a value that would change it. */
export function AddHTTPHeader(
  text: string,
  compressed: boolean,
  isInteractive: boolean,
): Uint8Array<ArrayBuffer> | undefined {
  if (!isSendable(text)) {
    logFailure('AddHTTPHeader', 'SocketCom', 'A value holds what separates the fields of the message');
    return undefined;
  }
  const bytes = HandleConvertToByteArray(text);
  const body = compressed ? Zlib.compress(bytes, 6) : bytes;
  const length = body.length + (isInteractive ? 0 : TRAILER);
  if (length > LONGEST) {
    logFailure('AddHTTPHeader', 'SocketCom', `A message of ${length} bytes is too long`);
    return undefined;
  }
  const frame = new Uint8Array(HEADER + length);
  frame[0] = compressed ? COMPRESSED : PLAIN;
  frame.set(HandleConvertToByteArray(String(length).padStart(5, '0')), 1);
  frame.set(body, HEADER);
  return frame;
}

/** One byte for each character: the servers read no UTF-8. */
export function HandleConvertToByteArray(text: string): Uint8Array<ArrayBuffer> {
  return Uint8Array.from(text, (character) => character.charCodeAt(0));
}

/** Cuts what one socket receives back into frames, wherever it was cut on its way. */
export class FrameReader {
  private pending: Uint8Array | undefined;

  /** The bodies that are complete now. A damaged frame costs that frame only. */
  DefragPacket(received: Uint8Array): Uint8Array[] {
    const bodies: Uint8Array[] = [];
    if (received.length === 0) return bodies;
    if (this.pending && beginsFrame(received)) {
      logFailure('OnSocketDataReceive', 'SocketCom', 'A frame is shorter than it says');
      this.pending = undefined;
    }
    const bytes = this.pending ? joined([this.pending, received]) : received;
    this.pending = undefined;
    let start = 0;
    while (start < bytes.length) {
      if (bytes.length - start < HEADER) break;
      const length = lengthField(bytes, start);
      // Without a length the next frame cannot be found: a fresh message begins with a fresh one.
      if (!(length > 0)) return bodies;
      const end = start + HEADER + length;
      if (end > bytes.length) break;
      const body = bytes.subarray(start + HEADER, end);
      try {
        bodies.push(bytes[start] === COMPRESSED ? Zlib.uncompress(body) : body);
      } catch (error) {
        logFailure('OnSocketDataReceive', 'SocketCom', error);
      }
      start = end;
    }
    if (start < bytes.length) this.pending = bytes.slice(start);
    return bodies;
  }

  /** What is left of a lost connection does not belong to the next one. */
  clear(): void {
    this.pending = undefined;
  }
}

/**
 * No rest of a frame does. One that says to be longer than it is would swallow all that comes, on a quiet day the news of
 * orders for hours.
 */
const beginsFrame = (bytes: Uint8Array): boolean =>
  bytes[0]! >= PLAIN &&
  bytes[0]! <= LAST_TYPE &&
  /^\d{5}$/.test(String.fromCharCode(...bytes.subarray(1, HEADER)));

function lengthField(bytes: Uint8Array, start: number): number {
  return Number.parseInt(String.fromCharCode(...bytes.subarray(start + 1, start + HEADER)), 10);
}

const END = '\u0000';
const NEXT_MESSAGE = '\u0002';

/** The messages of one frame, in their order. */
export function messagesOf(body: Uint8Array): string[] {
  const text = textOf(body);
  const end = text.indexOf(END);
  const messages = end < 0 ? text : text.slice(0, end);
  return messages.split(NEXT_MESSAGE).filter((message) => message !== '');
}

const decoder = new TextDecoder('latin1');
const BEYOND_ASCII = /[\u0080-\uffff]/;

/** One character for each byte, which the platform's decoder gives for ASCII only. */
function textOf(bytes: Uint8Array): string {
  const text = decoder.decode(bytes);
  return BEYOND_ASCII.test(text) ? Array.from(bytes, (byte) => String.fromCharCode(byte)).join('') : text;
}
