import { html, type TemplateResult } from 'lit-html';
import type { Entry } from './dropdown';
import { type FieldOptions, field } from './field';
import { chosen } from './scrolling';

export interface ChoiceOptions<Value> {
  /** What is chosen: read out before the values. */
  label: string;
  /** Words that stand for themselves, or entries with a name each. */
  values: readonly (Value & string)[] | readonly Entry<Value>[];
  /** A list where several may be pressed at once. */
  chosen: Value | readonly Value[] | undefined;
  /** Runs with every tap, also on what is chosen already. */
  choose: (value: Value) => void;
  disabled?: boolean;
}

/** For a choice that does nothing else: `choice({ label, values, ...chosenIn(filter, 'status') })`. */
export const chosenIn = <T extends object, Member extends keyof T>(
  target: T,
  member: Member,
): Pick<ChoiceOptions<T[Member]>, 'choose'> & { chosen: T[Member] } => ({
  chosen: target[member],
  choose: (value) => {
    target[member] = value;
  },
});

/** Two to four values side by side. */
export const choice = <Value>(options: ChoiceOptions<Value>): TemplateResult =>
  html`<div class="choice" role="group" aria-label=${options.label}>${buttons(options)}</div>`;

/** More values, known by heart, in a strip that scrolls sideways and keeps the chosen one in sight. */
export const pills = <Value>(options: ChoiceOptions<Value>): TemplateResult =>
  html`<div class="pills" role="group" aria-label=${options.label}>${buttons(options)}</div>`;

function buttons<Value>({ values, chosen: now, choose, disabled = false }: ChoiceOptions<Value>) {
  const isChosen = (value: Value) => (Array.isArray(now) ? now.includes(value) : value === now);
  return (values as readonly (string | Entry<Value>)[]).map((each) => {
    const { Name, Value } = typeof each === 'string' ? { Name: each, Value: each as Value } : each;
    const isPressed = isChosen(Value);
    return html`<button
      type="button"
      aria-pressed=${isPressed}
      ?disabled=${disabled}
      ${chosen(isPressed, Name)}
      @click=${() => choose(Value)}
    >${Name}</button>`;
  });
}

export interface SwitchOptions extends Pick<FieldOptions, 'changed'> {
  label: unknown;
  /** While the server has not answered, and where the client has no say. */
  disabled?: boolean;
}

/**
 * A row that is on or off, at work at once. It shows what the record says: when the server refuses, set the member
 * back.
 */
export const onOff = <T extends object>(
  target: T,
  member: keyof T & string,
  { label, changed, disabled = false }: SwitchOptions,
): TemplateResult => html`<label class="entry">
  <span>${label}</span>
  <input class="switch" type="checkbox" role="switch" ?disabled=${disabled} ${field(target, member, { changed })} />
</label>`;
