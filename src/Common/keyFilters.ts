// No screen uses this yet: fields in which certain characters may not be typed.
/**
 * Filters for a field's `keypress`: a character that may not stand there is never typed. On-screen keyboards
 * report no key presses; where a phone must not get past a filter, give `field` one of its own as well.
 */
export function fn_GetKeyCode(event: KeyboardEvent): number {
  return event.charCode || event.keyCode;
}

export function fn_NumericOnly(event: KeyboardEvent): boolean {
  return answer(event, isDigit(fn_GetKeyCode(event)));
}

export function fn_Text_NumAlphaKeyPress(event: KeyboardEvent): boolean {
  return answer(event, isPlain(fn_GetKeyCode(event)));
}

/** For the names of lists, which may also hold "-" and, except in the field of a new template, "&". */
export function fn_Text_NumAlphaKeyPressForProfile(event: KeyboardEvent): boolean {
  const code = fn_GetKeyCode(event);
  const ampersand = code === 38 && (event.target as Element | null)?.id !== 'AddNewTemplate';
  return answer(event, isPlain(code) || code === 45 || ampersand);
}

function answer(event: KeyboardEvent, accepted: boolean): boolean {
  if (!accepted) event.preventDefault();
  return accepted;
}

const isDigit = (code: number) => code >= 48 && code <= 57;
const isLetter = (code: number) => (code >= 65 && code <= 90) || (code >= 97 && code <= 122);
const isPlain = (code: number) => code < 32 || isDigit(code) || isLetter(code);
