import { readNumber } from '../../Common/numbers';

/** What a form asks of one of its numbers, with the words for each way to miss it. */
export interface FieldCheck<Form> {
  member: keyof Form & string;
  /** For a text that spells no number. */
  invalid: string;
  from?: number;
  to: number;
  outside: string;
  /** A price of 0 is none. */
  notZero?: boolean;
}

export interface WrongField<Form> {
  member: keyof Form & string;
  text: string;
}

/** The first field that cannot be used. */
export function firstWrong<Member extends string>(
  form: Record<Member, string>,
  checks: readonly FieldCheck<Record<Member, string>>[],
): WrongField<Record<Member, string>> | undefined {
  for (const { member, invalid, from = 0, to, outside, notZero = false } of checks) {
    const number = readNumber(form[member]);
    if (number === undefined || (notZero && number === 0)) return { member, text: invalid };
    if (number < from || number > to) return { member, text: outside };
  }
  return undefined;
}
