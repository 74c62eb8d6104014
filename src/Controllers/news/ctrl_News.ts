import type { ScreenScope } from '../../framework/types';
import { forThisVisit } from '../../Services/thisVisit';
import { Commentary, type CommentaryRow } from '../../Trading/news/commentary';

export interface NewsScope extends ScreenScope {
  Commentary: Commentary;
  opened: CommentaryRow | undefined;
}

/** The name of the screen says which kind of news it shows. */
export function NewsCtrl(scope: NewsScope): void {
  scope.Commentary = new Commentary(scope);
  let left: { page: number };
  scope.on('ScreenBeforeEnter', ({ to }) => {
    left = forThisVisit({ page: 1 });
    scope.Commentary.NewsUrlPageCount = left.page;
    scope.Commentary.open(to);
  });
  scope.on('ScreenBeforeLeave', () => {
    left.page = scope.Commentary.NewsUrlPageCount;
    scope.Commentary.List.forget();
  });
}
