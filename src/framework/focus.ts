/** Puts the focus on an element, or on the button inside an Ionic one, without scrolling to it. */
export function focusOn(element: Element | null): void {
  const target = element?.shadowRoot?.querySelector('button') ?? element;
  if (target instanceof HTMLElement) target.focus({ preventScroll: true });
}

/** Leads who hears the page to a screen or dialog: its heading is what he hears first. */
export function leadTo(element: HTMLElement): void {
  const headings = Array.from(element.querySelectorAll('ion-title, h1, h2'), (heading) =>
    heading.textContent?.trim(),
  );
  element.ariaLabel = headings.find(Boolean) ?? element.ariaLabel;
  element.tabIndex = -1;
  focusOn(element);
}
