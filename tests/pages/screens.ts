import '../../src/app';
import { Global } from '../../src/Common/Global';
import { Logout } from '../../src/Common/login/sessionEnd';
import { ScenaGlobal } from '../../src/Common/ScenaGlobal';
import type { Closed } from '../../src/Trading/positions/closeAll';

declare global {
  interface Window {
    /** As a screen offers it that shows no positions of its own. */
    closeAll(which: Closed): Promise<void>;
    /** No screen holds or releases shares at a bank yet. */
    atBank(change: 'hold' | 'release', quantity: string): Promise<void>;
    openScreen(name: string, parameter?: unknown): Promise<boolean>;
    marketStatus(segment: number): string | undefined;
    /** Nothing for a guest. */
    client(): string;
    /** As the menu does. */
    logOut(): void;
  }
}

/** The whole application; screens can be opened as others open them, with what they hand over. */
window.openScreen = (name, parameter) => ScenaGlobal.State.openWith(name, parameter);
window.marketStatus = (segment) => Global.ExchManager?.GetMktStatus(segment);

window.logOut = Logout;
window.client = () => (Global.IsGuestUser ? '' : Global.User.UserId);

window.closeAll = async (which) => {
  const scope = ScenaGlobal.RootScope.child();
  const { fn_NetPosModel } = await import('../../src/Trading/positions/netPositions');
  const { squareOffAll } = await import('../../src/Controllers/positions/squareOffAll');
  const model = new fn_NetPosModel(scope);
  await model.Load();
  while (model.NpsList.some(({ MTM }) => MTM === undefined))
    await new Promise((next) => setTimeout(next, 20));
  await squareOffAll(scope, model, which);
};

window.atBank = async (change, quantity) => {
  const { DepositoryBanks } = await import('../../src/DPGateway/bankShares');
  const banks = new DepositoryBanks(() => {});
  await banks.HoldingViewList.more();
  banks.HoldingViewList.rows[0]!.Quantity = quantity;
  await (change === 'hold' ? banks.SubmitHoldRequest() : banks.SubmitReleaseRequest());
};
