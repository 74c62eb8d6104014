import { html, type TemplateResult } from 'lit-html';
import { DrawnElement, define } from './element';
import { stepAlong } from './focus';
import { page } from './page';
import { openBeside } from './popover';
import { sameValue } from './scope';

export interface Entry<Value = unknown> {
  Name: string;
  Value: Value;
}

export interface DropdownOptions {
  data: readonly Entry[] | null | undefined;
  /** Runs after the selection was written, in one step with it: the next tap may be waiting already. */
  changed?: (value: never) => void;
  disabled?: boolean;
  /** Read out with the chosen name, and before the choices. */
  label: string;
}

interface Bound extends DropdownOptions {
  target: Record<string, unknown>;
  member: string;
}

/** Longer lists scroll inside a panel of a fixed height. */
const NATURAL_LENGTH = 7;

/** The text "1" chooses the entry with the number 1; whole rows are found again after their list was reloaded. */
const chooses = (entry: Entry, value: unknown): boolean =>
  typeof value === 'object' || typeof entry.Value === 'object'
    ? sameValue(entry.Value, value, 2)
    : String(entry.Value) === String(value);

class DropdownElement extends DrawnElement<Bound> {
  private text = '';
  private close?: () => void;
  private list?: HTMLElement;

  override disconnectedCallback(): void {
    super.disconnectedCallback();
    this.close?.();
  }

  protected template(): unknown {
    const { data, disabled, label } = this.options;
    // A selection that matches no entry leaves the shown text as it was.
    this.text = this.chosen?.Name ?? (this.text || data?.[0]?.Name || '');
    this.fill();
    return html`<button
      type="button"
      class="dropdown"
      aria-haspopup="listbox"
      aria-label=${`${label}: ${this.text}`}
      ?disabled=${disabled}
      @click=${this.open}
    ><span>${this.text}</span><ion-icon name="chevron-down" aria-hidden="true"></ion-icon></button>`;
  }

  private get chosen(): Entry | undefined {
    const { target, member, data } = this.options;
    const value = target[member];
    if (value === undefined || value === null) return undefined;
    return data?.find((entry) => chooses(entry, value));
  }

  private readonly open = () => {
    const data = this.options.data;
    if (!data || data.length === 0 || this.close) return;
    const list = document.createElement('div');
    list.className = 'choices';
    list.role = 'listbox';
    list.ariaLabel = this.options.label;
    list.addEventListener('keydown', stepAlong);
    list.style.width = `${this.offsetWidth}px`;
    this.list = list;
    this.fill();
    this.close = openBeside(this, list, () => {
      this.close = undefined;
      this.list = undefined;
    });
    list.querySelector<HTMLElement>('[aria-selected="true"]')?.focus();
  };

  /** Also with what comes while it is open. */
  private fill(): void {
    const { list, chosen } = this;
    const data = this.options.data ?? [];
    const names = Array.from(list?.children ?? [], ({ textContent }) => textContent);
    if (!list || (names.length === data.length && data.every(({ Name }, at) => Name === names[at]))) return;
    list.classList.toggle('long', data.length > NATURAL_LENGTH);
    const choices = data.map((entry, at) => {
      const choice = document.createElement('button');
      choice.type = 'button';
      choice.textContent = entry.Name;
      choice.role = 'option';
      choice.ariaSelected = String(entry === chosen);
      choice.addEventListener('click', () => {
        // the same names may have come anew, with other values
        this.choose(this.options.data![at]!);
      });
      return choice;
    });
    const isUsed = list.contains(document.activeElement);
    list.replaceChildren(...choices);
    if (isUsed) (choices.find(({ ariaSelected }) => ariaSelected === 'true') ?? choices[0])?.focus();
  }

  private choose(entry: Entry): void {
    const { target, member, changed } = this.options;
    target[member] = entry.Value;
    this.draw();
    this.close?.();
    changed?.(entry.Value as never);
    page().redraw();
  }
}

define('drop-down', DropdownElement);

/** A choice box over a list of { Name, Value }; the choice is written into `target[member]`. */
export const dropdown = <T extends object>(
  target: T,
  member: keyof T & string,
  options: DropdownOptions,
): TemplateResult => html`<drop-down .view=${{ ...options, target, member }}></drop-down>`;
