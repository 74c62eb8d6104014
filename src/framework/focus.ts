/** What the client used last. A keyboard that closes and a button that is switched off lose the focus. */
let last: Element | null = null;

export function followFocus(): void {
  const follow = ({ target }: Event) => {
    last = (target as Element).closest('button, ion-button, a, input, select, textarea, [tabindex]') ?? last;
  };
  document.addEventListener('focusin', follow);
  // not every phone gives the focus to a button that is tapped
  document.addEventListener('click', follow, { capture: true });
}

/** Where the client is, or was until the focus got lost. */
export function focused(): Element | null {
  const { activeElement, body } = document;
  return activeElement && activeElement !== body ? activeElement : last;
}

/** Puts the focus on an element, or on the button inside an Ionic one, without scrolling to it. */
export function focusOn(element: Element | null): void {
  const target = element?.shadowRoot?.querySelector('button') ?? element;
  if (target instanceof HTMLElement) target.focus({ preventScroll: true });
}

/** Arrow keys lead from one entry of a strip or a list to the next, and around its end. */
export function stepAlong(event: KeyboardEvent): void {
  const list = event.currentTarget as HTMLElement;
  const entries = Array.from(list.children) as HTMLElement[];
  const now = entries.findIndex((entry) => entry.contains(event.target as Node));
  const [before, after] = [Math.max(now, 0) - 1, (now + 1) % entries.length];
  const places: Record<string, number> = {
    ArrowLeft: before,
    ArrowUp: before,
    ArrowRight: after,
    ArrowDown: after,
    Home: 0,
    End: -1,
  };
  const place = places[event.key];
  if (place === undefined) return;
  event.preventDefault();
  entries.at(place)?.focus();
}

/** Back to where the client was before; where that has gone, or stays switched off, to the top of what he sees. */
export function returnTo(before: Element | null): void {
  focusOn(before);
  const { activeElement } = document;
  if (before !== null && activeElement === before) return;
  // the form with its button is drawn anew first
  requestAnimationFrame(() =>
    requestAnimationFrame(() => {
      if (document.activeElement !== activeElement) return;
      focusOn(before);
      if (document.activeElement === activeElement) leadToTopmost();
    }),
  );
}

function leadToTopmost(): void {
  const dialog = document.querySelector<HTMLElement>(
    '.layers > [role]:last-child, .layers > :last-child [role]',
  );
  const screen = document.querySelector<HTMLElement>('.screen:not([hidden], [inert])');
  if (dialog) leadTo(dialog);
  else if (screen) void leadToScreen(screen);
}

/** What names a screen or dialog: how something ended, before the title of its bar. */
function headingOf(element: Element): HTMLElement | undefined {
  const headings = ['h1', 'ion-title', 'h2'].map((tag) => element.getElementsByTagName(tag)[0]);
  return headings.find((heading) => heading?.textContent?.trim()) as HTMLElement | undefined;
}

/** A field may stand in the place of a title. */
export const nameOf = (element: Element): string =>
  headingOf(element)?.textContent?.replace(/\s+/g, ' ').trim() ??
  element.querySelector('ion-title [aria-label]')?.ariaLabel ??
  '';

/** Leads who hears the page to a dialog: its name is what he hears first. */
export function leadTo(dialog: HTMLElement): void {
  dialog.ariaLabel = nameOf(dialog) || dialog.ariaLabel;
  dialog.tabIndex = -1;
  focusOn(dialog);
  if (visualViewport && visualViewport.scale > 1) void bringIntoSight(dialog, visualViewport);
}

/** A page that was enlarged with two fingers shows only a part of itself: of a dialog that is larger, its beginning. */
async function bringIntoSight(dialog: HTMLElement, { height }: VisualViewport): Promise<void> {
  await Promise.allSettled(dialog.getAnimations().map(({ finished }) => finished));
  const place = dialog.offsetHeight > height ? 'start' : 'center';
  dialog.scrollIntoView({ block: place, inline: place });
}

/** To the heading of the screen that an element stands on, when that has been drawn with other content. */
export function leadAnew(element: Element): void {
  requestAnimationFrame(() => {
    const screen = element.closest<HTMLElement>('.screen');
    if (!screen || screen.inert) return;
    (document.activeElement as HTMLElement | null)?.blur();
    void leadToScreen(screen);
  });
}

const FRAMES = 5;

/**
 * To a screen: it is no landmark itself, so he starts at its heading, which can take the focus some frames after a
 * new screen has been drawn. Whoever has the focus in there meanwhile keeps it.
 */
export async function leadToScreen(screen: HTMLElement): Promise<void> {
  for (let frame = 0; frame < FRAMES && !screen.contains(document.activeElement); frame++) {
    if (frame > 0) await new Promise(requestAnimationFrame);
    if (screen.inert || screen.contains(document.activeElement)) return;
    const start = headingOf(screen) ?? screen;
    start.tabIndex = -1;
    focusOn(start);
  }
}
