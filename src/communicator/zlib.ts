import { deflateSync, Inflate } from 'fflate';

const HEADER = 2;
const CHECKSUM = 4;
/** A few bytes can unpack to a thousand times as many: they are unpacked piece by piece, up to a limit. */
const PIECE = 16_384;
const LONGEST = 16_000_000;

/** The zlib container of compressed frames, and of the chart and look-up data that the services return. */
export const Zlib = {
  compress(bytes: Uint8Array, level: 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9): Uint8Array {
    const deflated = deflateSync(bytes, { level });
    const container = new Uint8Array(HEADER + deflated.length + CHECKSUM);
    container.set([0x78, 0xda]);
    container.set(deflated, HEADER);
    new DataView(container.buffer).setUint32(HEADER + deflated.length, adler32(bytes));
    return container;
  },

  /** Throws when nothing can be read, or something else than was packed. */
  uncompress(bytes: Uint8Array): Uint8Array {
    if (bytes.length < HEADER + CHECKSUM) throw new Error('DataError: Not enough input');
    const end = bytes.length - CHECKSUM;
    const inflated = inflate(bytes.subarray(HEADER, end));
    if (inflated.length === 0 && end > HEADER) throw new Error('DataError: Unable to inflate the data');
    const checksum = new DataView(bytes.buffer, bytes.byteOffset).getInt32(end);
    // Some services write no checksum, or one that is not theirs, with its top bit set.
    if (checksum > 0 && checksum !== adler32(inflated)) throw new Error("DataError: Checksum don't match");
    return inflated;
  },
};

/** As much as can be decoded. */
function inflate(bytes: Uint8Array): Uint8Array {
  const parts: Uint8Array[] = [];
  let length = 0;
  const inflater = new Inflate((part) => {
    parts.push(part);
    length += part.length;
  });
  try {
    for (let start = 0; start < bytes.length && length <= LONGEST; start += PIECE)
      inflater.push(bytes.subarray(start, start + PIECE), false);
  } catch {
    // What came before the damage is in the parts; the checksum tells whether it is all.
  }
  if (length > LONGEST) throw new Error('DataError: Too much data');
  return parts.length === 1 ? parts[0]! : joined(parts);
}

export function joined(parts: readonly Uint8Array[]): Uint8Array {
  const whole = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let offset = 0;
  for (const part of parts) {
    whole.set(part, offset);
    offset += part.length;
  }
  return whole;
}

function adler32(bytes: Uint8Array): number {
  let a = 1;
  let b = 0;
  for (let position = 0; position < bytes.length; ) {
    // As many bytes as the sums hold without overflow.
    const stop = Math.min(position + 3800, bytes.length);
    while (position < stop) {
      a += bytes[position++]!;
      b += a;
    }
    a %= 65_521;
    b %= 65_521;
  }
  return (b << 16) | a;
}
