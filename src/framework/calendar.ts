import { defineCustomElement } from '@ionic/core/components/ion-datetime.js';

defineCustomElement();

/**
 * Its days are buttons, of which one is pressed, and the button above them shows the month: it says that one is
 * "selected", which no button can be, and hides the month from who listens.
 */
export function correctNames(calendar: Element): void {
  const root = calendar.shadowRoot!;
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
