import { Global } from '../Global';
import { leadingInteger } from '../numbers';
import { settings } from '../settings';

export const SHORTEST_PASSWORD = 6;
/** What the server's key can encrypt. */
const LONGEST_POSSIBLE = 22;

export function longestPassword(): number {
  const configured = leadingInteger(Global.dConfigMaster['PASSWORD_LENGTH']) ?? 0;
  return configured < SHORTEST_PASSWORD || configured > LONGEST_POSSIBLE ? LONGEST_POSSIBLE : configured;
}

/** Any visible characters, with a letter or a digit among them. */
export function isPassword(text: string): boolean {
  return hasPasswordLength(text) && /[A-Za-z0-9]/.test(text);
}

/** Neither digits alone nor letters alone. */
export function isMixedPassword(text: string): boolean {
  return hasPasswordLength(text) && !/^(\d+|[A-Za-z]+)$/.test(text);
}

/** What the login takes. */
export const isGoodPassword = (text: string): boolean => isPassword(text) && isMixedPassword(text);

/** The same for clients who choose one. */
export const passwordRule = (): string =>
  `${SHORTEST_PASSWORD} to ${longestPassword()} characters without blanks, not only letters, not only digits`;

function hasPasswordLength(text: string): boolean {
  return /^[!-~]+$/.test(text) && text.length >= SHORTEST_PASSWORD && text.length <= longestPassword();
}

/** The password that the server gives out by itself may not be chosen. */
export function isDefaultPassword(text: string): boolean {
  const given = settings.defaultServerPassword;
  return text !== '' && [given, given.toLowerCase(), given.toUpperCase()].includes(text);
}

/** "2 error(s) as follows:- " and the numbered messages, each in a line of its own. */
export function numberedErrors(messages: readonly string[]): string {
  const lines = messages.map((message, index) => `<br>${index + 1}.${message}.`);
  return `${messages.length} error(s) as follows:- <br>${lines.join('')}`;
}
