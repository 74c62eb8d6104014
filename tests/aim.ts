/** Something else may come under a finger before it is down. A tap that has missed does nothing, and can be made again. */
interface Aim {
  at(element: Element): void;
  /** Whether the last tap has come to what it was aimed at. */
  hasHit(): boolean;
}

declare global {
  interface Window {
    aim: Aim;
  }
}

/** Runs in the page. */
export function giveAim(): void {
  const DOWN_AND_UP = 'pointerdown touchstart mousedown pointerup touchend mouseup click'.split(' ');
  let tap: { hasHit?: boolean; end: AbortController } | undefined;

  window.aim ??= {
    at(element) {
      tap?.end.abort();
      const end = new AbortController();
      const now: typeof tap = { end };
      tap = now;
      const follow = (event: Event) => {
        now.hasHit ??= event.composedPath().includes(element);
        if (now.hasHit) return;
        event.preventDefault();
        event.stopImmediatePropagation();
      };
      for (const type of DOWN_AND_UP)
        window.addEventListener(type, follow, { capture: true, passive: false, signal: end.signal });
    },
    hasHit() {
      tap?.end.abort();
      return tap?.hasHit !== false;
    },
  };
}
