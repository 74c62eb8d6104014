import { calendarOutline } from 'ionicons/icons';
import { html, type TemplateResult } from 'lit-html';
import { choice } from './choice';
import { named } from './entry';
import { addIcons } from './icon';
import { page } from './page';
import { today } from './today';

addIcons({ calendarOutline });

export interface DayOptions {
  label: string;
  /** The first and the last day that may be chosen. */
  earliest?: Date | undefined;
  latest?: Date | undefined;
  /** Runs after the client chose another day. */
  changed?: (day: Date) => void;
  disabled?: boolean;
}

/** "05 Jan 2027" */
export const shownDay = (day: Date): string =>
  `${String(day.getDate()).padStart(2, '0')} ${day.toLocaleDateString('en-US', { month: 'short' })} ${day.getFullYear()}`;

/** A day that is chosen in the calendar and written into `target[member]`. */
export function dayField<T extends object>(
  target: T,
  member: keyof T & string,
  { label, earliest, latest, changed, disabled = false }: DayOptions,
): TemplateResult {
  const day = target[member] as Date | undefined;
  const shown = day ? shownDay(day) : 'Choose a day';
  const open = () =>
    page().pickDay({
      date: day,
      title: label,
      from: earliest,
      to: latest,
      callback: (chosen) => {
        if (!chosen) return;
        (target as Record<string, unknown>)[member] = chosen;
        changed?.(chosen);
        page().redraw();
      },
    });
  return html`<button type="button" class="dropdown" aria-label="${label}: ${shown}" ?disabled=${disabled} @click=${open}>
    <span>${shown}</span><ion-icon name="calendar-outline" aria-hidden="true"></ion-icon>
  </button>`;
}

/** The days from `from` to `to`, both included. */
export interface Period {
  from: Date;
  to: Date;
}

export interface PeriodOptions {
  earliest?: Date | undefined;
  /** Today, unless there is something to see in days to come. */
  latest?: Date | undefined;
  /** What is listed is still to come: the usual periods reach ahead. */
  isAhead?: boolean;
  changed?: () => void;
}

const USUAL = ['7 days', 'This month', '3 months', 'This year'] as const;
export type UsualPeriod = (typeof USUAL)[number];

/** One of the usual periods. Each ends today, or begins today or before it and lies ahead. */
export function usualPeriod(name: UsualPeriod, isAhead = false): Period {
  if (isAhead) return periodAhead(name);
  const to = startOfDay(today());
  const from = new Date(to);
  if (name === '7 days') from.setDate(to.getDate() - 6);
  else if (name === 'This month') from.setDate(1);
  else if (name === 'This year') from.setMonth(0, 1);
  else {
    from.setMonth(to.getMonth() - 3);
    // three months before 31 May there is no 31st
    if (from.getDate() !== to.getDate()) from.setDate(0);
  }
  return { from, to };
}

function periodAhead(name: UsualPeriod): Period {
  const from = startOfDay(today());
  const [year, month, day] = [from.getFullYear(), from.getMonth(), from.getDate()];
  switch (name) {
    case '7 days':
      return { from, to: new Date(year, month, day + 6) };
    case 'This month':
      return { from: new Date(year, month, 1), to: new Date(year, month + 1, 0) };
    case 'This year':
      return { from: new Date(year, 0, 1), to: new Date(year, 11, 31) };
    default: {
      const last = new Date(year, month + 4, 0).getDate();
      return { from, to: new Date(year, month + 3, Math.min(day, last)) };
    }
  }
}

/** The one choice of dates of the application: four usual periods, and from and to with the calendar. */
export function period(target: Period, options: PeriodOptions = {}): TemplateResult {
  const isShown = (name: UsualPeriod) => {
    const { from, to } = usualPeriod(name, options.isAhead);
    return sameDay(from, target.from) && sameDay(to, target.to);
  };
  const choose = (name: UsualPeriod) => {
    const { from, to } = usualPeriod(name, options.isAhead);
    target.from = options.earliest && options.earliest > from ? options.earliest : from;
    target.to = to;
    options.changed?.();
  };
  const [from, to] = bothDays(target, options);
  return html`${choice({ label: 'Period', values: USUAL, chosen: USUAL.find(isShown), choose })}
    <div class="dates">${named('From', from)} ${named('To', to)}</div>`;
}

/** The same on one line above a list, where dates change often. */
export const narrowed = (target: Period, go: () => void, options: PeriodOptions = {}): TemplateResult =>
  html`<div class="narrowed">${bothDays(target, options)}<button type="button" class="quiet" @click=${go}>Go</button></div>`;

/** Neither day can stand on the wrong side of the other: it takes that one along. */
function bothDays(target: Period, { earliest, latest = today(), changed }: PeriodOptions): TemplateResult[] {
  const day = (member: keyof Period, label: string) =>
    dayField(target, member, {
      label,
      earliest,
      latest,
      changed: (chosen) => {
        if (target.from > target.to) target.from = target.to = chosen;
        changed?.();
      },
    });
  return [day('from', 'From'), day('to', 'To')];
}

function startOfDay(moment: Date): Date {
  return new Date(moment.getFullYear(), moment.getMonth(), moment.getDate());
}

const sameDay = (one: Date, other: Date) => one.toDateString() === other.toDateString();
