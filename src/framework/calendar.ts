import { html, nothing, render } from 'lit-html';
import type { Layers } from './layers';
import { page } from './page';
import { POPUP_BACK } from './popups';
import { today } from './today';
import type { DatePickerOptions, StateService } from './types';

const pad = (value: number) => String(value).padStart(2, '0');
const dayText = (date: Date) => `${date.getFullYear()}-${pad(date.getMonth() + 1)}-${pad(date.getDate())}`;

/** The day at its start, in the time zone of the device. */
function dayOf(text: string): Date {
  const [year, month, day] = text.slice(0, 10).split('-').map(Number);
  return new Date(year!, month! - 1, day!);
}

/** Opens a calendar; it hands back a day after "Set" and nothing when it is closed otherwise. */
export function datePicker(layers: Layers, state: StateService) {
  return async (options: DatePickerOptions): Promise<void> => {
    // The calendar is the largest part of the framework and seldom needed.
    const calendar = await state.loadHere(() => import('./calendarRepairs'));
    if (calendar) calendar.complete(open(layers, options));
    else options.callback();
  };
}

function open(layers: Layers, options: DatePickerOptions): Element {
  const { title = 'Select a Date', setLabel = 'Set', from, to, callback } = options;
  const shown = options.date && !Number.isNaN(options.date.getTime()) ? options.date : today();
  const layer = document.createElement('div');
  layer.className = 'layer shade';
  let day = dayText(shown);
  const close = (chosen?: Date) => {
    endMoves();
    lower();
    callback(chosen);
  };
  const chosen = (event: CustomEvent<{ value: string }>) => {
    day = event.detail.value;
  };
  render(
    html`<div class="popup calendar" role="dialog" aria-modal="true" aria-label=${title}>
      <h2>${title}</h2>
      <ion-datetime
        presentation="date"
        locale="en-IN"
        first-day-of-week="0"
        value=${day}
        min=${from ? dayText(from) : nothing}
        max=${to ? dayText(to) : nothing}
        @ionChange=${chosen}
      ></ion-datetime>
      <div class="popup-buttons">
        <button type="button" @click=${() => close()}>Close</button>
        <button type="button" @click=${() => close(dayOf(day))}>${setLabel}</button>
      </div>
    </div>`,
    layer,
  );
  const lower = layers.raise(layer, POPUP_BACK, () => close());
  const endMoves = page().onChanged(() => close());
  return layer.querySelector('ion-datetime')!;
}
