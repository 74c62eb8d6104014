import { defineCustomElement } from '@ionic/core/components/ion-datetime.js';

defineCustomElement();

/** The theme's own rule does not reach into it. */
const FOCUS = `button:focus-visible, ion-button::part(native):focus-visible {
  outline: 2px solid var(--accent);
  outline-offset: -2px;
}`;

/**
 * Its days are buttons, of which one is pressed, and the button above them shows the month: it says that one is
 * "selected", which no button can be, and hides the month from who listens.
 */
export function complete(calendar: Element): void {
  const root = calendar.shadowRoot!;
  const focus = document.createElement('style');
  focus.textContent = FOCUS;
  root.append(focus);
  const correct = () => {
    root.querySelector('.calendar-month-year-toggle[aria-label]')?.removeAttribute('aria-label');
    for (const day of root.querySelectorAll('.calendar-day[aria-selected]')) {
      day.removeAttribute('aria-selected');
      day.ariaPressed = 'true';
    }
    for (const day of root.querySelectorAll('.calendar-day[aria-pressed]:not(.calendar-day-active)'))
      day.ariaPressed = null;
  };
  const attributeFilter = ['class', 'aria-selected', 'aria-label'];
  new MutationObserver(correct).observe(root, { subtree: true, childList: true, attributeFilter });
}
