import { tagValues } from '../Common/text';
import type { Id } from './scrip';
import { GetCurrentTime } from './times';

/** Stands in the length field until the message is complete. */
export const MaskMsgLength = '#PACKET_LENGTH#';

/** The four fields with which every socket message begins. */
export function CreateRequestMessageHeader(code: Id): string {
  const fields = tagValues([
    ['protocol', 'DX3.0'],
    ['message', code],
    ['length', MaskMsgLength],
    ['sentAt', GetCurrentTime()],
  ]);
  return `${fields}|`;
}

/** The length counts the whole message, its own digits included. */
export function CalculateMessageLength(message: string): string {
  const rest = message.length - MaskMsgLength.length;
  const digits = String(rest + String(rest).length).length;
  return message.replace(MaskMsgLength, String(rest + digits));
}

export function messageWithHeader(code: Id, body: string): string {
  return CalculateMessageLength(CreateRequestMessageHeader(code) + body);
}
