import { deflateSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { writeFrame } from '../../practice/frames';
import { takeFailures } from '../../tests/setup';
import { AddHTTPHeader, FrameReader, messagesOf } from './frames';
import { Zlib } from './zlib';

const bytes = (text: string) => Uint8Array.from(text, (character) => character.charCodeAt(0));

test('A request goes out as one frame', () => {
  expect(AddHTTPHeader('ABC', false, true)).toEqual(bytes('\x0200003ABC'));
  expect(AddHTTPHeader('ABC', false, false)).toEqual(bytes('\x0200007ABC\0\0\0\0'));
  expect(AddHTTPHeader('₹', false, true)).toEqual(bytes('\x0200001\xb9'));
  const packed = AddHTTPHeader('ABC', true, false)!;
  expect(packed[0]).toBe(5);
  expect(new FrameReader().DefragPacket(packed).map(messagesOf)).toEqual([['ABC']]);
  expect(AddHTTPHeader('x'.repeat(100_000), false, true)).toBeUndefined();
  expect(takeFailures()).toHaveLength(1);
});

const stream = Buffer.concat([
  writeFrame(['63=DX3.0|64=209|8=1', '63=DX3.0|64=209|8=2'], false),
  writeFrame(['63=DX3.0|64=122|31=Caf\xe9'], true),
  writeFrame(['63=DX3.0|64=350'], false),
]);

function read(reader: FrameReader, pieces: Uint8Array[]): string[] {
  return pieces.flatMap((piece) => reader.DefragPacket(piece).flatMap(messagesOf));
}

test('A stream cut at any place gives the same messages', () => {
  const whole = read(new FrameReader(), [stream]);
  expect(whole).toEqual([
    '63=DX3.0|64=209|8=1',
    '63=DX3.0|64=209|8=2',
    '63=DX3.0|64=122|31=Caf\xe9',
    '63=DX3.0|64=350',
  ]);
  for (let first = 0; first <= stream.length; first++) {
    const second = Math.floor((first + stream.length) / 2);
    const pieces = [stream.subarray(0, first), stream.subarray(first, second), stream.subarray(second)];
    expect(read(new FrameReader(), pieces)).toEqual(whole);
  }
  expect(
    read(
      new FrameReader(),
      Array.from(stream, (byte) => Uint8Array.of(byte)),
    ),
  ).toEqual(whole);
});

test('A damaged frame costs that frame only', () => {
  const damaged = Buffer.from(writeFrame(['63=DX3.0|64=209|8=3'], true));
  damaged.fill(0xff, 10, 20);
  const reader = new FrameReader();
  const next = writeFrame(['next'], false);
  const received = Buffer.concat([stream, damaged, stream, next.subarray(0, 3)]);
  expect(read(reader, [received, next.subarray(3)])).toHaveLength(9);
  expect(takeFailures()).toHaveLength(1);
});

test('A frame that unpacks without end is given up', () => {
  const flood = deflateSync(Buffer.alloc(20_000_000));
  const header = `\x05${String(flood.length).padStart(5, '0')}`;
  const received = Buffer.concat([Buffer.from(header), flood, writeFrame(['next'], false)]);
  expect(read(new FrameReader(), [received])).toEqual(['next']);
  expect(takeFailures()).toHaveLength(1);
});

test('After a bad length the next message is read anew', () => {
  const reader = new FrameReader();
  const good = writeFrame(['good'], false);
  for (const bad of ['\x0200000', '\x02AB123xyz'])
    expect(read(reader, [Buffer.concat([good, bytes(bad)]), good])).toEqual(['good', 'good']);
});

test('A frame that is shorter than it says swallows nothing of what comes after it', () => {
  const reader = new FrameReader();
  const [short, next] = [Buffer.from(writeFrame(['short'], false)), writeFrame(['next'], true)];
  short.write('09999', 1);
  expect(read(reader, [short, next.subarray(0, 9), next.subarray(9)])).toEqual(['next']);
  expect(takeFailures()).toHaveLength(1);
});

test('A body ends at its first zero byte', () => {
  expect(messagesOf(bytes('\x02A\x02B\0CD'))).toEqual(['A', 'B']);
});

test('The zlib container', () => {
  const text = bytes('quotes '.repeat(2000));
  const packed = Zlib.compress(text, 6);
  expect([...packed.subarray(0, 2)]).toEqual([0x78, 0xda]);
  expect(packed.subarray(-4)).toEqual(new Uint8Array(deflateSync(text)).subarray(-4));
  expect(Zlib.uncompress(packed)).toEqual(text);
  expect(Zlib.uncompress(deflateSync(text))).toEqual(text);

  const withChecksum = (...checksum: number[]) => Uint8Array.from([...packed.subarray(0, -4), ...checksum]);
  expect(Zlib.uncompress(withChecksum(0, 0, 0, 0))).toEqual(text);
  expect(Zlib.uncompress(withChecksum(0x80, 1, 2, 3))).toEqual(text);
  expect(() => Zlib.uncompress(withChecksum(1, 2, 3, 4))).toThrow("DataError: Checksum don't match");
  expect(() => Zlib.uncompress(packed.subarray(0, 5))).toThrow('DataError: Not enough input');
  expect(() => Zlib.uncompress(bytes('\x78\xda\xff\xff\xff\xff\xff\xff'))).toThrow('DataError: Unable');
});
