import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ScreenScope } from '../../framework/types';

export interface WalkThroughScope extends ScreenScope {
  slideIndex: number;
  slideEnd: number;
  /** Of the button that leaves the tour. */
  btnTitle: 'Skip Intro' | 'Got It';
  /** Whether there is a slide to go back to. */
  _showHide: 'hidden' | 'visible';
  next(): void;
  previous(): void;
  slideChanged(index: number): void;
  SwipeRight(start: { x: number }): void;
  startApp(): void;
}

/** Handle of the slides in the template. */
export const TOUR = 'quickTour';
const LAST_SLIDE = 6;
const EDGE = 60;

/** What a device shows once, before its first look at the market. */
export function WalkThroughCtrl(scope: WalkThroughScope): void {
  const { Handles, State, scenaHistory } = ScenaGlobal;
  scope.slideEnd = LAST_SLIDE;
  scope.slideChanged = (index) => {
    scope.slideIndex = index;
    scope._showHide = index === 0 ? 'hidden' : 'visible';
    scope.btnTitle = index === LAST_SLIDE ? 'Got It' : 'Skip Intro';
  };
  scope.slideChanged(0);
  scope.next = () => Handles.slides(TOUR)?.next();
  scope.previous = () => Handles.slides(TOUR)?.previous();
  scope.SwipeRight = ({ x }) => {
    if (scope.slideIndex === 0 && x <= EDGE) Handles.drawer('menu')?.toggle();
  };
  scope.startApp = () => {
    const isKnown = Global.User.QCToken !== '' || ScenaGlobal.GuestUserLoginStatus;
    // nobody goes back to the tour
    scenaHistory.nextViewOptions({ historyRoot: true });
    void State.go(isKnown ? 'Main.MarketMain' : 'Main.Login');
  };
}
