import { logFailure } from '../../Common/failures';
import type { ListState } from '../../Common/pagedList';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ScreenScope } from '../../framework/types';
import { type NewsItem, newsVendor } from '../../Services/content/news';
import { shareText } from '../../Services/SocialSharingService';
import { HtmlToPlanText } from '../../Trading/news/newsText';
import { NewsDetails } from '../../templates/news/NewsDetails';

export interface NewsDetailsScope extends ScreenScope {
  item: NewsItem;
  state: ListState;
  load(): Promise<void>;
  share(): void;
  closeModal(): void;
}

/** What a headline leads to, over the whole screen. */
export function ShowNews(item: NewsItem): void {
  const scope = ScenaGlobal.RootScope.child<NewsDetailsScope>({ item, state: 'shown' });
  const dialog = ScenaGlobal.ModalDialog.create({ template: NewsDetails, scope, hidden: () => scope.end() });
  // a renewed session builds the screen below anew
  scope.on('ScreenChangeStart', ({ from, to }) => from === to || dialog.hide());
  scope.closeModal = dialog.hide;
  scope.load = async () => {
    scope.state = 'loading';
    try {
      item.text = await (await newsVendor()).textOf(item);
      scope.state = item.text ? 'shown' : 'empty';
    } catch (error) {
      logFailure('GetNewsDetails', 'NewsDetails', error);
      scope.state = 'failed';
    }
    scope.refresh();
  };
  scope.share = () => shareText(HtmlToPlanText(item.written), HtmlToPlanText(item.text));
  if (!item.text) void scope.load();
  dialog.show();
}
