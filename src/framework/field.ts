import { noChange } from 'lit-html';
import {
  Directive,
  type DirectiveResult,
  directive,
  type ElementPart,
  type PartInfo,
  PartType,
} from 'lit-html/directive.js';

export interface FieldOptions {
  /** Runs after the client changed the value; the value has been written before. */
  changed?: (value: never) => void;
  /** Runs when the client leaves the field. */
  left?: (value: never) => void;
  /** What may stand in the field: gets the text as typed and the text before it. */
  filter?: (text: string, before: string) => string;
  /** What the text says, where it can be written in several ways; nothing for what says nothing. */
  counts?: (text: string) => string | undefined;
}

type Control = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;
// biome-ignore lint/suspicious/noExplicitAny: a record of the screen's own kind
type Target = Record<string, any>;

const isChoice = (control: Control): control is HTMLInputElement =>
  control instanceof HTMLInputElement && (control.type === 'checkbox' || control.type === 'radio');

/** What the client is about to type then takes the place of the text, also when that has changed meanwhile. */
const isWhollySelected = (control: Control): control is HTMLInputElement | HTMLTextAreaElement =>
  !(control instanceof HTMLSelectElement) &&
  document.activeElement === control &&
  control.selectionStart === 0 &&
  control.selectionEnd === control.value.length;

class FieldDirective extends Directive {
  private control?: Control;
  private target!: Target;
  private member!: string;
  private options!: FieldOptions;
  private text = '';
  /** As it stood in the control after the last key. */
  private typed = '';
  /** Of a number, without the commas of its groups: they would cut its end off. */
  private mostDigits = Number.POSITIVE_INFINITY;
  private isComposing = false;
  private forgive?: () => void;

  constructor(part: PartInfo) {
    super(part);
    if (part.type !== PartType.ELEMENT) throw new Error('field stands inside the tag of an input');
  }

  render(_target: object, _member: string, _options?: FieldOptions): unknown {
    return noChange;
  }

  override update(part: ElementPart, [target, member, options]: [object, string, FieldOptions?]): unknown {
    this.target = target as Target;
    this.member = member;
    this.options = options ?? {};
    if (!this.control) this.listen(part.element as Control);
    // A select has its options only when the rest of the template has been drawn.
    if (this.control instanceof HTMLSelectElement) queueMicrotask(() => this.show());
    else this.show();
    return noChange;
  }

  private listen(control: Control): void {
    this.control = control;
    if (this.options.counts && control instanceof HTMLInputElement && control.maxLength > 0) {
      this.mostDigits = control.maxLength;
      control.removeAttribute('maxlength');
    }
    control.addEventListener(
      control instanceof HTMLSelectElement || isChoice(control) ? 'change' : 'input',
      () => this.take(),
    );
    control.addEventListener('compositionstart', () => {
      this.isComposing = true;
    });
    control.addEventListener('compositionend', () => {
      this.isComposing = false;
      this.allowed();
    });
    control.addEventListener('paste', (event) => this.paste(event as ClipboardEvent));
    control.addEventListener('blur', () => {
      this.decide();
      this.options.left?.(this.target[this.member] as never);
    });
  }

  private show(): void {
    const control = this.control!;
    if (this.isComposing && document.activeElement === control) return;
    const value = this.target[this.member];
    if (isChoice(control)) {
      const checked = control.type === 'radio' ? String(value) === control.value : !!value;
      if (control.checked !== checked) control.checked = checked;
      return;
    }
    const isTyped = document.activeElement === control;
    // "10." stays as it is typed while the record already holds the number 10.
    if (typeof value === 'number' && isTyped && Number(this.read(control.value)) === value) return;
    if (isTyped && control.value !== '' && this.read(control.value) === value) return;
    this.text = value === null || value === undefined ? '' : String(value);
    this.typed = this.text;
    if (control.value === this.text) return;
    const isChosen = isWhollySelected(control);
    control.value = this.text;
    this.forgive?.();
    if (isChosen) control.select();
  }

  private readonly read = (text: string) => this.options.counts?.(text) ?? text;

  /** The client has left the field, and sees what his text counts as, or why it counts as nothing. */
  private decide(): void {
    const { counts } = this.options;
    const control = this.control!;
    if (!counts || isChoice(control)) return;
    const text = counts(control.value);
    if (text === undefined) this.forgive = complain(control);
    else if (control.value !== text) control.value = text;
  }

  /** The client goes on typing where he is, not at the end: there a digit would make another number. */
  private correct(text: string): void {
    const control = this.control as HTMLInputElement;
    const { value, selectionEnd } = control;
    control.value = text;
    // An e-mail field has no position to tell.
    if (selectionEnd === null || selectionEnd === value.length) return;
    const position = this.options.filter!(value.slice(0, selectionEnd), this.text).length;
    control.setSelectionRange(position, position);
  }

  /** Part of a number would be another one. */
  private refuse(): string {
    const control = this.control as HTMLInputElement;
    const position = (control.selectionEnd ?? 0) - (control.value.length - this.typed.length);
    control.value = this.typed;
    control.setSelectionRange(position, position);
    return this.typed;
  }

  /** What surrounds a number goes first: a field that is too short for both would cut the number. */
  private paste(event: ClipboardEvent): void {
    const pasted = event.clipboardData?.getData('text') ?? '';
    const text = this.read(this.options.filter?.(pasted, '') ?? pasted);
    if (text === pasted) return;
    event.preventDefault();
    document.execCommand('insertText', false, text);
  }

  /** A keyboard that still composes a word would write it once more beside the corrected one. */
  private allowed(): string {
    const { value } = this.control!;
    const text = this.options.filter?.(value, this.text) ?? value;
    const isLonger = text.length > this.typed.length && text.replaceAll(',', '').length > this.mostDigits;
    if (isLonger && !this.isComposing) return this.refuse();
    if (text !== value && !this.isComposing) this.correct(text);
    this.typed = text;
    return text;
  }

  private take(): void {
    const control = this.control!;
    if (isChoice(control)) {
      if (control.type === 'radio' && !control.checked) return;
      this.target[this.member] = control.type === 'radio' ? control.value : control.checked;
    } else {
      this.text = this.read(this.allowed());
      this.target[this.member] = this.text;
    }
    this.options.changed?.(this.target[this.member] as never);
  }
}

const UNREADABLE = "This number can't be read. Write it without a comma.";

/** At the field, until it says something else. */
function complain(control: Element): (() => void) | undefined {
  const row = control.closest('.entry, .named, .amount');
  if (!row) return undefined;
  row.querySelector('.unreadable')?.remove();
  const problem = document.createElement('small');
  problem.className = 'wrong unreadable';
  problem.role = 'alert';
  problem.textContent = UNREADABLE;
  row.append(problem);
  control.ariaInvalid = 'true';
  const forgive = () => {
    problem.remove();
    control.ariaInvalid = 'false';
  };
  control.addEventListener('input', forgive, { once: true });
  return forgive;
}

const bind = directive(FieldDirective);

/** Binds an input, textarea or select both ways: `<input ${field(order, 'SelQty', { changed })}>`. */
export const field = <T extends object>(
  target: T,
  member: keyof T & string,
  options?: FieldOptions,
): DirectiveResult => bind(target, member, options);
