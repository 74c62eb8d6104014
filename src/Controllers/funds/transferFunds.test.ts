import { expect, test, vi } from 'vitest';
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { fn_User } from '../../Common/User';
import { createRootScope } from '../../framework/scope';
import { TFCtrl, type TransferFundsScope } from './ctrl_TF';

test.each<[typeof Global.CheckRequest, string, string[]]>([
  ['FundsView', 'OFF', ['in', 'out']],
  ['FundsView', 'ON', ['in']],
  ['FundTransfer', 'ON', ['in']],
  ['WithdrawCash', 'OFF', ['out']],
  [undefined, 'OFF', ['out']],
  [undefined, 'ON', []],
])('Who comes from %s, South Indian Bank %s, sees %j', (request, SIBMapped, tabs) => {
  vi.stubGlobal('fetch', () => new Promise(() => {}));
  Global.User = Object.assign(new fn_User(), { SIBMapped });
  Global.CheckRequest = request;
  ScenaGlobal.State = { current: {} } as typeof ScenaGlobal.State;
  const scope = createRootScope((_operation, error) => {
    throw error;
  }) as TransferFundsScope;
  let enter = () => {};
  scope.on = (event, handler) => {
    if (event === 'ScreenBeforeEnter') enter = handler as () => void;
    return () => {};
  };
  TFCtrl(scope);
  enter();
  expect([scope.tabs, scope.tab]).toEqual([tabs, tabs[0]]);
});
