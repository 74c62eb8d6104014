import type { ScreenScope } from '../../framework/types';
import { fn_NotificationModel, type NotificationRow } from '../../Trading/recommendations/notifications';

export interface NotificationScope extends ScreenScope {
  NotifyObj: fn_NotificationModel;
  openNotification: NotificationRow | undefined;
  /** Id of the recommendation whose legs are shown. */
  openRecommendation: string | undefined;
}

export function CtrlNotification(scope: NotificationScope): void {
  scope.on('ScreenEnter', () => {
    scope.NotifyObj = new fn_NotificationModel(scope);
    void scope.NotifyObj.GetNotification();
    void scope.NotifyObj.GetRecommedation();
  });
  scope.on('ScreenBeforeLeave', () => scope.NotifyObj.drop());
}
