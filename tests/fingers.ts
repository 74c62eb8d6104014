import type { Locator, Page } from 'playwright-core';
import { giveAim } from './aim';

/**
 * Taps and waits as a client does. The browser's driver asks the page some twenty times for one tap, and half a second
 * apart for what is not there yet; here the page is asked once, and answers when it has come so far.
 */

type Place = { x: number; y: number };
/** Nothing when the page has changed: what is meant may be another element by now. */
type Answer<Value> = Value | 'several' | 'framed' | undefined;

interface Finger {
  /** Where a finger would tap, when what it aims at stands still on the screen with nothing over it. */
  placeOn(elements: Element[], waitedMs: number): Promise<Answer<Place>>;
  sees(elements: Element[]): Promise<Answer<true>>;
  lastTapAt: number;
}

declare global {
  interface Window {
    finger: Finger;
  }
}

function giveFinger(): void {
  /** Longer than what the application takes for a double tap, whose second half it passes over. */
  const APART_MS = 320;
  const NEAR_PX = 30;
  const LOOK_MS = 300;
  const SIDES = ['nearest', 'end', 'center', 'start'] as const;

  let last = { x: -100, y: -100, at: 0 };
  const note = ({ clientX: x, clientY: y }: MouseEvent) => {
    last = { x, y, at: performance.now() };
    window.finger.lastTapAt = last.at;
  };
  window.addEventListener('click', note, { capture: true });

  const pause = (ms: number) => new Promise((end) => setTimeout(end, ms));
  // a page behind another one draws nothing
  const nextFrame = () => new Promise((drawn) => void [requestAnimationFrame(drawn), setTimeout(drawn, 100)]);
  const change = () =>
    new Promise<void>((changed) => {
      const end = () => {
        observer.disconnect();
        changed();
      };
      const observer = new MutationObserver(end);
      observer.observe(document, { subtree: true, childList: true, attributes: true, characterData: true });
      setTimeout(end, 100);
    });

  const isVisible = (element: Element) => {
    const { width, height } = element.getBoundingClientRect();
    return width > 0 && height > 0 && element.checkVisibility({ visibilityProperty: true });
  };
  /** What hears a tap on its text. */
  const buttonOf = (element: Element) => element.closest('button, [role=button], a, [role=link]') ?? element;
  const OFF = ':disabled, [aria-disabled="true"], [aria-disabled="true"] *, [inert], [inert] *';
  const isOff = (element: Element) =>
    !isVisible(element) ||
    [buttonOf(element), element.closest('label')?.control].some((each) => each?.matches(OFF));

  /** The buttons of a title bar stand in roots of their own. */
  const holds = (outer: Element, element: Element): boolean => {
    const root = element.getRootNode();
    return outer.contains(element) || (root instanceof ShadowRoot && holds(outer, root.host));
  };

  const isMoving = async (element: Element) => {
    const place = () => {
      const { left, top, width, height } = element.getBoundingClientRect();
      return [left, top, width, height].join();
    };
    const before = place();
    await nextFrame();
    return (
      before !== place() ||
      document.getAnimations().some(({ effect, playState }) => {
        const { target } = effect as KeyframeEffect;
        const ends = effect?.getTiming().iterations !== Infinity;
        return playState === 'running' && ends && target !== null && holds(target, element);
      })
    );
  };

  const middleOf = (element: Element) => {
    const { left, right, top, bottom } = element.getClientRects()[0]!;
    return {
      x: (Math.max(left, 0) + Math.min(right, innerWidth)) / 2,
      y: (Math.max(top, 0) + Math.min(bottom, innerHeight)) / 2,
      isOutside: right <= 0 || left >= innerWidth || bottom <= 0 || top >= innerHeight,
    };
  };

  const isFree = (element: Element, { x, y }: Place) => {
    const hit = (element.getRootNode() as Document | ShadowRoot).elementFromPoint(x, y);
    return buttonOf(element).contains(hit);
  };

  window.finger = {
    lastTapAt: 0,
    async placeOn([element, ...others], waitedMs) {
      // its places are its own
      if (window !== window.top) return 'framed';
      if (others.length > 0) return 'several';
      if (!element) await change();
      const begin = performance.now();
      for (let turn = 0; element?.isConnected && performance.now() < begin + LOOK_MS; ) {
        if (isOff(element)) {
          await change();
          continue;
        }
        if (await isMoving(element)) continue;
        const { isOutside, ...place } = middleOf(element);
        const waited = waitedMs + performance.now() - begin;
        if (isOutside || !isFree(element, place)) {
          // pages side by side come by themselves
          const { left, right } = element.getBoundingClientRect();
          const comes = (right <= 0 || left >= innerWidth) && waited < 1000;
          if (!comes && (isOutside || waited > 200))
            element.scrollIntoView({
              block: SIDES[turn++ % SIDES.length]!,
              inline: 'nearest',
              behavior: 'instant',
            });
          await nextFrame();
          continue;
        }
        const isNear = Math.hypot(place.x - last.x, place.y - last.y) < NEAR_PX;
        const restMs = isNear ? last.at + APART_MS - performance.now() : 0;
        if (restMs > 0) {
          await pause(restMs);
          continue;
        }
        window.aim.at(buttonOf(element));
        return place;
      }
      return undefined;
    },
    async sees([element, ...others]) {
      if (others.length > 0) return 'several';
      if (element && isVisible(element)) return true;
      await change();
      return undefined;
    },
  };
}

const PATIENCE_MS = 30_000;
/** What leaves the screen stands beside what comes for that long. */
const LEAVES_MS = 1000;

/** A window that closes itself under the finger was hit. */
const CLOSED = /page, context or browser has been closed/;

/** Asks until there is an answer; nothing when the driver had better try for itself, and say what is wrong. */
async function ask<Value>(
  locator: Locator,
  question: (elements: Element[], waitedMs: number) => Promise<Answer<Value>>,
): Promise<Value | undefined> {
  const begin = Date.now();
  for (let waited = 0; waited < PATIENCE_MS; waited = Date.now() - begin) {
    // the page may be loaded anew meanwhile
    const answer = await locator.evaluateAll(question, waited).catch(() => 'several' as const);
    if (answer === 'framed' || (answer === 'several' && waited > LEAVES_MS)) return undefined;
    if (answer && answer !== 'several') return answer;
    if (answer) await new Promise((next) => setTimeout(next, 20));
  }
  return undefined;
}

/** For all pages of this context. `page.touchscreen`, `dblclick` and whatever is given options do as they are told. */
export async function tapLikeFingers(page: Page): Promise<void> {
  for (const give of [giveAim, giveFinger]) await page.context().addInitScript(give);
  const locators = Object.getPrototypeOf(page.locator('html')) as Locator & { isCalm?: true };
  if (locators.isCalm) return;
  locators.isCalm = true;
  const { tap, click, waitFor } = locators;
  const aimed = (byDriver: typeof tap, act: (on: Page, place: Place) => Promise<void>): typeof tap =>
    async function (this: Locator, options) {
      for (let tries = 0; !options && tries < 5; tries++) {
        const place = await ask(this, (elements, waitedMs) => window.finger.placeOn(elements, waitedMs));
        if (!place) break;
        await act(this.page(), place).catch((error: Error) => {
          if (!CLOSED.test(error.message)) throw error;
        });
        const hasHit = this.page().evaluate(() => window.aim.hasHit());
        // a page that has left with the tap was hit
        if (await hasHit.catch(() => true)) return;
      }
      return byDriver.call(this, options);
    };
  locators.tap = aimed(tap, (page, { x, y }) => page.touchscreen.tap(x, y));
  locators.click = aimed(click, (page, { x, y }) => page.mouse.click(x, y));
  locators.waitFor = async function (this: Locator, options) {
    const isSeen = !options && (await ask(this, (elements) => window.finger.sees(elements)));
    if (!isSeen) await waitFor.call(this, options);
  };
}
