import { fn_AddendumNoticeDisplayModel } from '../../Common/login/AddendumNotice';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { AddendumNotice, type AddendumNoticeScope } from '../../templates/login/AddendumNotice';

let scope: AddendumNoticeScope | undefined;

/** One dialog for the whole run; the end of a session closes it. */
export async function showAddendumNotices(): Promise<void> {
  const { RootScope } = ScenaGlobal;
  if (!scope) {
    scope = RootScope.child<AddendumNoticeScope>();
    scope.model = new fn_AddendumNoticeDisplayModel(scope, AddendumNotice);
    RootScope['AddendumNotice'] = scope.model;
  }
  await scope.model.GenerateAddendumNotice();
}
