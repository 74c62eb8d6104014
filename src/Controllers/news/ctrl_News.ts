import type { ScreenScope } from '../../framework/types';
import { Commentary, type CommentaryRow } from '../../Trading/news/commentary';

export interface NewsScope extends ScreenScope {
  Commentary: Commentary;
  opened: CommentaryRow | undefined;
}

/** The name of the screen says which kind of news it shows. */
export function NewsCtrl(scope: NewsScope): void {
  scope.Commentary = new Commentary(scope);
  scope.on('ScreenBeforeEnter', ({ to }) => scope.Commentary.open(to));
  scope.on('ScreenBeforeLeave', () => scope.Commentary.List.forget());
}
