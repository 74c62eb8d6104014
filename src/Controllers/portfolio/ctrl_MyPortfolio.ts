import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { fn_MyPortfolioModel } from '../../Trading/portfolio/portfolio';
import type { Closed } from '../../Trading/positions/closeAll';
import type { HoldingsScope } from '../../templates/portfolio/holdings';
import { squareOffAll } from '../positions/squareOffAll';

export interface MyPortfolioScope extends HoldingsScope {
  PortfolioData: fn_MyPortfolioModel;
  showsPositions: boolean;
  closePositions(which: Closed): void;
  ReloadPortFolio(): Promise<void>;
  FundTransfer(): void;
  WithdrawCash(): void;
  GoFundsView(): void;
  OrderBook(): void;
  RedirectAlert(): void;
  openLookUp(): void;
}

export function MyPortfolio(scope: MyPortfolioScope): void {
  const { State } = ScenaGlobal;
  const opens = (name: string) => () => void State.go(name);
  const transfers = (request: 'FundTransfer' | 'WithdrawCash') => () => {
    Global.CheckRequest = request;
    void State.go('Main.TransferFunds');
  };
  scope.FundTransfer = transfers('FundTransfer');
  scope.WithdrawCash = transfers('WithdrawCash');
  scope.GoFundsView = opens('Main.FundsView');
  scope.OrderBook = opens('Main.MOrderBook');
  scope.RedirectAlert = opens('Main.Alerts');
  scope.openLookUp = opens('Main.SymbolLookUp');
  scope.ReloadPortFolio = () => scope.PortfolioData.ReloadPortFolio();
  scope.closePositions = (which) =>
    void squareOffAll(scope, scope.PortfolioData.NetPoss, which, () => void scope.ReloadPortFolio());

  scope.on('ScreenBeforeEnter', () => {
    const model = new fn_MyPortfolioModel(scope);
    scope.PortfolioData = model;
    scope.DPHVModel = model.DPHVModel;
    model.Load();
  });
  scope.on('ScreenBeforeLeave', () => scope.PortfolioData.fn_DestroyView());
}
