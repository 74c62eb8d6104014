import type { News, ToastService } from './types';

const SHOWN_MS = 5000;
/** More would cover what the client is doing. */
const MOST_SHOWN = 2;
/** Of more news than these he reads how many there are. */
const MOST_NEWS = 3;
/** For so long he can use what lay under a notice that he has taken away, though its order trades on. */
const PUT_OFF_MS = 5000;
/** A finger that comes so soon after a notice has come or gone was on its way to what was there before. */
const ON_ITS_WAY_MS = 400;

interface Notice {
  text: string;
  ms: number;
  news?: News | undefined;
  isLetter?: boolean;
  /** Those that it sums up. */
  parts?: readonly Notice[];
}

interface Standing extends Notice {
  place: HTMLElement;
  timer: ReturnType<typeof setTimeout>;
  since: number;
  /** It was read, or whoever it was meant for has gone: it never comes again. */
  isLast?: boolean;
}

/**
 * Short notices at the bottom of the screen, two at a time; none is lost, and none stands while nobody looks. One that
 * comes again while it stands takes its own place. News wait for everything else, and one place is never a letter's.
 * While a dialog is open whoever decides there reads only what cannot wait, and news where it fills the screen. A tap
 * takes one away, and for a while more of the same.
 */
export class ToastMessage implements ToastService {
  private waiting: Notice[] = [];
  private standing: Standing[] = [];
  private putOff: News[] = [];
  private lastGone = Number.NEGATIVE_INFINITY;
  private readonly below = new ResizeObserver(() => this.keepAbove());
  /** Pages side by side have buttons of their own. */
  private readonly moves = new MutationObserver(() => this.keepAbove());

  constructor(private readonly place: HTMLElement) {
    place.role = 'status';
    // one that still stands is not read out again with the next
    place.ariaAtomic = 'false';
    document.addEventListener('visibilitychange', () => {
      if (!document.hidden) return this.showNext();
      for (const notice of this.standing) notice.isLast ||= isRead(notice);
      this.takeBack(this.standing);
    });
    // a keyboard opens or closes, or he goes on to the next field: by the next frame it stands where it is seen
    const follow = () => void requestAnimationFrame(() => this.keepAbove());
    document.addEventListener('focusin', follow);
    addEventListener('resize', follow);
  }

  showToastMessage(text: string, ms = SHOWN_MS, kind?: News | 'letter'): void {
    const isLetter = kind === 'letter';
    const news = kind === 'letter' ? undefined : kind;
    const notice = { text, ms, news, isLetter };
    const isSame = (other: Notice) => (news ? isMore(news, other.news) : other.text === text);
    // how it has ended, or gone on, is not read before what led there
    if (news) this.putOff = this.putOff.filter(({ about, sum }) => about !== news.about || sum === news.sum);
    const standing = this.standing.find(isSame);
    const waiting = this.waiting.find(isSame);
    if (standing && news) this.goOn(standing, notice);
    else if (standing) {
      this.remove(standing);
      this.show(notice);
    } else if (waiting) Object.assign(waiting, notice);
    else {
      this.waiting.push(notice);
      if (!news && !isLetter && this.standing.length === MOST_SHOWN)
        this.takeBack(this.standing.filter((other) => other.news).slice(0, 1));
      this.showNext();
    }
  }

  /** Whoever they were meant for has gone. What is short ends before anybody else is there. */
  forget(): void {
    this.waiting = [];
    for (const notice of this.standing) {
      notice.isLast = true;
      if (notice.isLetter) this.end(notice);
    }
  }

  private takeBack(notices: readonly Standing[]): void {
    const hasLater = ({ news }: Notice) => news && this.waiting.some((other) => isMore(news, other.news));
    this.waiting.unshift(
      ...notices
        .filter(({ isLast }) => !isLast)
        .flatMap(({ text, ms, news, isLetter, parts }) => parts ?? { text, ms, news, isLetter })
        .filter((notice) => !hasLater(notice)),
    );
    for (const notice of notices) this.remove(notice);
  }

  /** A dialog has opened or closed. */
  giveWay(): void {
    this.takeBack(this.standing.filter(hasToWait()));
    this.makeRoom();
    this.showNext();
  }

  private showNext(): void {
    while (!document.hidden && this.standing.length < MOST_SHOWN) {
      const next = this.takeNext();
      if (!next) return;
      this.show(next);
    }
  }

  private takeNext(): Notice | undefined {
    const hasLetter = this.standing.some(({ isLetter }) => isLetter);
    const waits = hasToWait();
    const isPutOff = ({ news }: Notice) => this.putOff.some((other) => isMore(other, news));
    const ready = this.waiting.filter((notice) => !waits(notice) && !isPutOff(notice));
    const next =
      ready.find((notice) => !canWait(notice)) ??
      ready.find(({ isLetter }) => isLetter && !hasLetter) ??
      ready.find(({ news }) => news);
    const sum = next?.news?.sum;
    const ofKind = ({ news }: Notice) => news !== undefined && news.sum === sum;
    // "more" than the one that he is reading
    const isMany = ready.filter(({ news }) => news).length > MOST_NEWS && this.standing.some(ofKind);
    const parts = ready.filter((notice) => notice === next || (isMany && ofKind(notice)));
    this.waiting = this.waiting.filter((notice) => !parts.includes(notice));
    if (!sum || parts.length === 1) return next;
    return { text: sum(parts.length), ms: SHOWN_MS, news: { about: parts, sum }, parts };
  }

  private show(notice: Notice): void {
    const place = document.createElement('div');
    place.className = 'toast';
    place.textContent = notice.text;
    const timer = setTimeout(() => this.end(standing), notice.ms);
    const standing: Standing = { ...notice, place, timer, since: performance.now() };
    const { since } = standing;
    place.addEventListener('click', () => {
      if (performance.now() - since >= ON_ITS_WAY_MS) this.takeAway(standing);
    });
    // the field in which he types keeps its keyboard
    place.addEventListener('mousedown', (event) => event.preventDefault());
    this.place.append(place);
    this.standing.push(standing);
    // the rest of a long one is read by key as well
    if (place.scrollHeight > place.clientHeight) place.tabIndex = 0;
    this.makeRoom();
  }

  /** With the latest of what it is about, for its whole time. */
  private goOn(standing: Standing, notice: Notice): void {
    clearTimeout(standing.timer);
    const timer = setTimeout(() => this.end(standing), notice.ms);
    Object.assign(standing, notice, { timer, since: performance.now() });
    standing.place.textContent = notice.text;
    this.keepAbove();
  }

  /** More of the same would lie under his next tap. */
  private takeAway(notice: Standing): void {
    const told = (notice.parts ?? [notice]).flatMap(({ news }) => news ?? []);
    this.putOff.push(...told);
    setTimeout(() => {
      this.putOff = this.putOff.filter((news) => !told.includes(news));
      this.showNext();
    }, PUT_OFF_MS);
    this.end(notice);
  }

  /** Whether a tap may have been meant for a notice that is there no more. */
  get hasJustGone(): boolean {
    return performance.now() - this.lastGone < ON_ITS_WAY_MS;
  }

  private end(notice: Standing): void {
    this.lastGone = performance.now();
    this.remove(notice);
    this.makeRoom();
    this.showNext();
  }

  private remove(notice: Standing): void {
    clearTimeout(notice.timer);
    notice.place.remove();
    this.standing = this.standing.filter((other) => other !== notice);
  }

  /** The buttons at the bottom stay in sight, also those of a screen or a dialog that comes under the notice. */
  makeRoom(): void {
    this.below.disconnect();
    this.moves.disconnect();
    const shown = shownLayer();
    if (!shown) return;
    if (this.place.childElementCount === 0) {
      shown.style.removeProperty('--told');
      return;
    }
    // what has just come has no height yet, and what is still awaited no buttons
    for (const part of shown.querySelectorAll(':scope > *, .slide > .placeholder')) this.below.observe(part);
    this.moves.observe(shown, { subtree: true, attributeFilter: ['inert'] });
    this.keepAbove();
  }

  private keepAbove(): void {
    if (this.standing.length === 0) return;
    const { top, bottom } = freeRoom(wholeHeight(this.place));
    this.place.style.setProperty('--top', `${top}px`);
    this.place.style.setProperty('--free', `${window.innerHeight - bottom}px`);
    const reading = document.querySelector<HTMLElement>('.layers > .only-shows:last-child');
    reading?.style.setProperty('--told', `${window.innerHeight - this.place.offsetTop}px`);
  }
}

/** What was refused, and what the broker has written, he has to have read to the end. */
const isRead = ({ news, since, ms }: Standing) => news !== undefined && performance.now() - since >= ms / 2;

const isMore = (news: News, other?: News) => other?.about === news.about && other?.sum === news.sum;

const canWait = ({ news, isLetter }: Notice) => news !== undefined || isLetter === true;

/**
 * Over a dialog that fills the screen there is room above its foot: who decides there may do so because of what has just
 * traded. A letter would lie on the price. An article has no buttons at its foot, and may be read for minutes, as may a
 * popup that only shows something.
 */
function hasToWait(): (notice: Notice) => boolean {
  const isOpen = (dialog: string) => document.querySelector(`.layers > ${dialog}`) !== null;
  const hasPopup = isOpen(':not(.modal, .only-shows)');
  const hasDialog = hasPopup || isOpen(':has(> ion-footer)');
  return ({ news, isLetter }) => (isLetter ? hasDialog : news !== undefined && hasPopup);
}

const shownLayer = () =>
  document.querySelector<HTMLElement>('.layers > :is(.modal, .shade):last-child') ??
  document.querySelector<HTMLElement>('.screen:not([hidden], [inert])');

/**
 * Buttons at the foot of what scrolls, and the line that says with one that rows are not the latest. A popup that only
 * shows something makes room itself.
 */
const FEET = ':is(.in-reach, .aged, .popup-buttons, .popup .actions):not([inert] *, .only-shows *)';

/** As `.toasts` stands at least, and above what it must not cover. */
const [LEAST_PX, GAP_PX] = [40, 8];

/** Also where there is no room for all of it now: by that it would come and go. */
const wholeHeight = ({ children }: HTMLElement): number =>
  Array.from(children).reduce(
    (height, { scrollHeight }) => height + GAP_PX + Math.min(scrollHeight, window.innerHeight / 2),
    -GAP_PX,
  );

/**
 * Above the buttons at the bottom. A keyboard brings the field in which he types down to the notices: then they stand
 * above that, too, or between the two where there is more room. A dialog may leave room for them below its own.
 */
function freeRoom(height: number): { top: number; bottom: number } {
  const shown = shownLayer();
  if (!shown) return { top: 0, bottom: window.innerHeight };
  const footer = shown.querySelector<HTMLElement>(':scope > ion-footer');
  const end = footer ? topOf(footer) : topOf(shown) + shown.offsetHeight;
  const above = (from: number, { top, bottom }: DOMRect) => {
    const begin = Math.min(window.innerHeight - LEAST_PX, from - GAP_PX) - height;
    return bottom > begin - GAP_PX ? Math.min(from, top) : from;
  };
  const bottom = Array.from(shown.querySelectorAll(FEET), (foot) => foot.getBoundingClientRect())
    .sort((one, other) => other.bottom - one.bottom)
    .reduce(above, end);
  const { activeElement: used } = document;
  if (!used?.matches('input, textarea') || !shown.contains(used)) return { top: 0, bottom };
  const field = used.getBoundingClientRect();
  return field.top < bottom - field.bottom
    ? { top: field.bottom, bottom }
    : { top: 0, bottom: above(bottom, field) };
}

/** Where it will be when it has stopped moving. */
function topOf(element: HTMLElement): number {
  const { offsetTop, offsetParent } = element;
  return offsetTop + (offsetParent instanceof HTMLElement ? topOf(offsetParent) : 0);
}
