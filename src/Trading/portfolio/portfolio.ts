import { ofClient } from '../../Common/clientFields';
import { Global } from '../../Common/Global';
import { readNumber } from '../../Common/numbers';
import { PagedList } from '../../Common/pagedList';
import { callService, replyOf } from '../../Common/service';
import { tagValues } from '../../Common/text';
import type { ScreenScope } from '../../framework/types';
import { EXPIRY } from '../known/readPositions';
import { afterNewsAndAlerts } from '../known/tradeNews';
import { ALL, fn_NetPosModel } from '../positions/netPositions';
import { fn_HoldingViewViewModel } from './holdings';
import { type TopPositions, topPositions } from './topPositions';

const FIGURES = [
  'PortfolioValue',
  'TotalGainLoss',
  'TotatalGainLossPct',
  'DaysGainLoss',
  'DaysGainLossPct',
  'Stocks',
  'FundsAvailable',
  'Margin',
  'TotalOrders',
  'ExecutedOrders',
  'PendinOrders',
  'CancelledOrders',
  'TotalAlerts',
  'ActiveAlerts',
  'CancelledAlerts',
  'TriggeredAlerts',
] as const;

/** As the trading service counts and spells them; money in rupees. What it leaves out is not known, and no 0. */
export type PortfolioFigures = Readonly<Record<(typeof FIGURES)[number], number | undefined>>;

/** What the shares are worth and have earned. The percentages are of yesterday's value, and of the cost. */
export interface Worth {
  Stocks: number | undefined;
  DaysGainLoss: number | undefined;
  DaysGainLossPercentage: number | undefined;
  TotalGainLoss: number | undefined;
  TotalGainLossPercentage: number | undefined;
}

/** The client's money, shares and positions together. Made at each visit. */
export class fn_MyPortfolioModel {
  readonly Summary: PagedList<PortfolioFigures>;
  readonly NetPoss: fn_NetPosModel;
  readonly DPHVModel: fn_HoldingViewViewModel;
  private readonly endNews: () => void;

  constructor(scope: ScreenScope) {
    this.Summary = new PagedList({ name: 'GetMyPortfolio', load: GetMyPortfolio, read: readFigures }, () =>
      scope.refresh(),
    );
    this.NetPoss = new fn_NetPosModel(scope);
    this.NetPoss.selectedPostype = EXPIRY;
    // exchange by exchange, as its buttons close them
    this.NetPoss.SelSegment = ALL;
    this.DPHVModel = new fn_HoldingViewViewModel(scope);
    // it counts orders and alerts, and an order that only waits keeps money back
    this.endNews = afterNewsAndAlerts(() => void this.renewSummary());
  }

  Load(): void {
    void this.Summary.more();
    void this.NetPoss.Load();
    void this.DPHVModel.Initialize();
  }

  async ReloadPortFolio(): Promise<void> {
    await Promise.all([
      this.renewSummary(),
      this.NetPoss.ResfreshNetPosition(),
      this.DPHVModel.RefreshMyHoldingData(),
    ]);
  }

  private renewSummary(): Promise<void> {
    return this.Summary.renew();
  }

  /** Nothing before the service has answered. */
  get Figures(): PortfolioFigures | undefined {
    return this.Summary.rows[0];
  }

  /** The sums of the holdings; until these have come, those of the service. */
  get Worth(): Worth | undefined {
    const { DPHVModel, Figures } = this;
    if (DPHVModel.isKnown) {
      const totals = DPHVModel.Totals;
      const { TotaltodaysGL: today, yesterday, TotalMTM: gain, TotalPurchaseValue: cost } = totals;
      return {
        Stocks: totals.TotalMarketValue,
        DaysGainLoss: today,
        DaysGainLossPercentage: yesterday && (today / yesterday) * 100,
        TotalGainLoss: gain,
        TotalGainLossPercentage: cost && (gain / cost) * 100,
      };
    }
    return (
      Figures && {
        ...Figures,
        DaysGainLossPercentage: Figures.DaysGainLossPct,
        TotalGainLossPercentage: Figures.TotatalGainLossPct,
      }
    );
  }

  /** Shares and funds; without the funds nobody knows it. */
  get PortfolioValue(): number | undefined {
    const { Figures, DPHVModel } = this;
    if (!Figures || !DPHVModel.isKnown) return Figures?.PortfolioValue;
    const { FundsAvailable: funds } = Figures;
    return funds === undefined ? undefined : DPHVModel.Totals.TotalMarketValue + funds;
  }

  get TopPositions(): TopPositions {
    return topPositions(this.NetPoss.NpsList);
  }

  fn_DestroyView(): void {
    this.endNews();
    this.Summary.forget();
    this.NetPoss.DestroyView();
    this.DPHVModel.DestroyView();
  }
}

async function GetMyPortfolio() {
  const user = Global.User;
  const request = tagValues(ofClient('userId', 'groupId', 'userCode', 'template'));
  const reply = await replyOf(
    callService(Global.URL_TRADINGWCF, 'GetMyPortfolio', `${request}/${user.QCToken}`),
  );
  if (!reply?.ResponseStatus) return undefined;
  const { PortfolioData } = JSON.parse(reply.ResponseString) as { PortfolioData: object[] };
  return { records: PortfolioData.slice(0, 1), isLast: true };
}

const readFigures = (record: Readonly<Record<string, unknown>>): PortfolioFigures =>
  Object.fromEntries(FIGURES.map((name) => [name, readNumber(record[name])])) as PortfolioFigures;
