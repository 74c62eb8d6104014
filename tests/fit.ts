/**
 * Text that nobody can read to its end, each with the element that it stands in: cut off by its box, beyond the
 * screen where nothing scrolls, or under other text. Runs in the page.
 */
export function findCutText(): string[] {
  // Kept inside the function like all else it uses, since `page.evaluate` sends only the
  // function's source. On a screen 390 wide, a right edge at 392 passes and one at 393 is a fault.
  const SPARE_PX = 2;
  // A set, as a text that wraps gives the same message for each of its lines.
  const faults = new Set<string>();
  // Climbs as the page is drawn: from slotted text to its slot, and out of a shadow root to its
  // host. At the document it gives null, which ends the climb.
  const parentOf = (node: Node) =>
    (node as Text).assignedSlot ?? node.parentElement ?? (node.getRootNode() as ShadowRoot).host ?? null;
  const label = (element: Element) => {
    const name = element.className && typeof element.className === 'string' ? `.${element.className}` : '';
    return `${element.localName}${name.trim().replace(/\s+/g, '.')}`;
  };

  /** What is wrong with the place of a text, or the part of it that is in view now. */
  function placeOf(box: DOMRect, text: Node): string | DOMRect {
    // Whether an overhang still counts in that direction. Once an ancestor scrolls, the client can
    // bring the text into view, so boxes further out no longer fault it.
    let [across, down] = [true, true];
    let { left, top, right, bottom } = box;
    for (let element = parentOf(text) as Element | null; element; element = parentOf(element)) {
      const style = getComputedStyle(element);
      const { clientLeft, clientTop, clientWidth, clientHeight } = element;
      // An empty box is neither a fault nor in view, so the caller passes over the text.
      if (style.clipPath !== 'none' || style.textOverflow === 'ellipsis') return new DOMRect();
      if (clientWidth === 0 || style.overflowX === 'visible') continue;
      const edge = element.getBoundingClientRect();
      // Overflow is cut inside the border, hence the border's width is added to the edge.
      const [x, y] = [edge.left + clientLeft, edge.top + clientTop];
      const scrolls = (overflow: string) => overflow === 'auto' || overflow === 'scroll';
      if (scrolls(style.overflowX)) across = false;
      else if (across && (box.left < x - SPARE_PX || box.right > x + clientWidth + SPARE_PX))
        return `cut at the side by ${label(element)}`;
      if (scrolls(style.overflowY)) down = false;
      else if (down && (box.top < y - SPARE_PX || box.bottom > y + clientHeight + SPARE_PX))
        return `cut in its height by ${label(element)}`;
      left = Math.max(left, x);
      top = Math.max(top, y);
      right = Math.min(right, x + clientWidth);
      bottom = Math.min(bottom, y + clientHeight);
    }
    if (across && (box.left < -SPARE_PX || box.right > document.documentElement.clientWidth + SPARE_PX))
      return 'beyond the screen';
    if (down && (box.top < -SPARE_PX || box.bottom > innerHeight + SPARE_PX)) return 'below the screen';
    // Text that is scrolled out altogether would give a negative size; as zero it stays out of the
    // search for overlaps.
    return new DOMRect(left, top, Math.max(0, right - left), Math.max(0, bottom - top));
  }

  /** Not what scrolls beneath a bar, a dialog or a button that stays. */
  function lieTogether(one: Element, other: Element, top: Element | null): boolean {
    // The nearest ancestor of both. Looking for what stays ends there, because a fixed dialog
    // around both moves them together.
    let both: Element | null = one;
    while (both && !both.contains(other)) both = both.parentElement;
    const stays = (element: Element | null): boolean =>
      element !== null &&
      element !== both &&
      (/sticky|fixed/.test(getComputedStyle(element).position) || stays(element.parentElement));
    // When something outside that ancestor is on top, it covers the spot and the two texts aren't
    // seen to collide.
    return both?.contains(top) === true && !stays(one) && !stays(other);
  }

  const shown: { text: string; box: DOMRect; element: Element }[] = [];
  // Doesn't enter shadow roots; text slotted into them is still met, as it belongs to the
  // document.
  const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    const text = node.textContent!.trim().replace(/\s+/g, ' ').slice(0, 40);
    const element = node.parentElement!;
    if (!text || element.closest('[inert], [aria-hidden="true"], svg, canvas, .leaflet-container')) continue;
    if (!element.checkVisibility({ opacityProperty: true, visibilityProperty: true })) continue;
    const range = document.createRange();
    range.selectNodeContents(node);
    // One box for each line, so a paragraph is judged line by line.
    for (const box of range.getClientRects()) {
      if (box.width === 0) continue;
      const place = placeOf(box, node);
      if (typeof place === 'string') faults.add(`"${text}" in ${label(element)} is ${place}`);
      else if (place.width > 0 && place.height > 0) shown.push({ text, box: place, element });
    }
  }
  for (const [at, { text, box, element }] of shown.entries())
    for (const other of shown.slice(at + 1)) {
      if (other.element === element) continue;
      const wide = Math.min(box.right, other.box.right) - Math.max(box.left, other.box.left);
      const high = Math.min(box.bottom, other.box.bottom) - Math.max(box.top, other.box.top);
      if (wide < 3 || high < Math.min(box.height, other.box.height) / 2) continue;
      const [x, y] = [
        Math.max(box.left, other.box.left) + wide / 2,
        Math.max(box.top, other.box.top) + high / 2,
      ];
      if (lieTogether(element, other.element, document.elementFromPoint(x, y)))
        faults.add(`"${text}" and "${other.text}" lie on each other`);
    }
  // What is typed into a field is no text node, so the walk above misses it.
  for (const field of document.querySelectorAll<HTMLInputElement>('input[inputmode]:not([inert] *)'))
    if (field.checkVisibility() && field.scrollWidth > field.clientWidth + SPARE_PX)
      faults.add(`"${field.value}" is cut off by its field ${label(field)}`);
  // strips that are meant to go sideways show no bar for it
  for (const scroller of document.querySelectorAll(':not([inert] *)'))
    if (scroller.scrollWidth > scroller.clientWidth + SPARE_PX && scroller.checkVisibility()) {
      const { overflowX, scrollbarWidth } = getComputedStyle(scroller);
      if (/auto|scroll/.test(overflowX) && scrollbarWidth !== 'none')
        faults.add(`${label(scroller)} scrolls sideways`);
    }
  // Without spare pixels: a single one already lets the whole page slide.
  if (document.documentElement.scrollWidth > document.documentElement.clientWidth)
    faults.add('The page scrolls sideways');
  return [...faults];
}
