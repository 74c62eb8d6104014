import { Global } from '../../Common/Global';
import type { ScreenScope } from '../../framework/types';
import { fn_NewsModel } from '../news/marketNews';
import type { fn_MWData } from '../watchlist/priceRows';
import { DashboardCards } from './cards';
import { fn_MyHoldingModel } from './holdingsCard';
import { fn_DefaultIndicesModel } from './indexStrip';
import { fn_IndicesModel } from './indices';
import { fn_LastVisted } from './lastVisited';
import { fn_MASModel } from './mostActive';
import { fn_TGLModel } from './topGainers';

/** What stands on a slide: active while the slide is shown. */
interface Part {
  Activate(): void;
  Deactivate(): void;
}

/** The market at a glance, on three slides. Only what is on the shown one follows prices and asks for lists. */
export class fn_MarketMainModel {
  readonly Cards: DashboardCards;
  readonly DefIndiceM: fn_DefaultIndicesModel;
  readonly MyHoldModel: fn_MyHoldingModel;
  readonly LVModel: fn_LastVisted;
  readonly IndicesModel: fn_IndicesModel;
  readonly TPGModel: fn_TGLModel;
  readonly MASVModel: fn_MASModel;
  readonly NewsModel: fn_NewsModel;

  private readonly slides: readonly (readonly Part[])[];
  /** None while another screen is shown. */
  private slide: number | undefined;
  private wasShown = false;

  constructor(readonly Scope: ScreenScope) {
    this.Cards = new DashboardCards(Scope);
    this.DefIndiceM = new fn_DefaultIndicesModel(Scope);
    this.MyHoldModel = new fn_MyHoldingModel(Scope);
    this.LVModel = new fn_LastVisted(Scope);
    this.IndicesModel = new fn_IndicesModel(Scope);
    this.TPGModel = new fn_TGLModel(Scope);
    this.MASVModel = new fn_MASModel(Scope);
    this.NewsModel = new fn_NewsModel(Scope);
    this.slides = [
      [this.DefIndiceM, this.MyHoldModel, this.LVModel],
      [this.TPGModel, this.MASVModel, this.IndicesModel],
      [this.NewsModel],
    ];
  }

  /** The screen is entered, on its first slide. The client's cards come when he returns to it. */
  Activate(slide = 0): void {
    if (this.wasShown && Global.User.QCToken !== '') void this.Cards.load();
    this.Cards.follow();
    this.show(slide);
    this.wasShown = true;
    // each request takes time from the first prices
    this.Scope.afterDraw(() => void this.Scope.after(0, () => this.getReady()));
  }

  /** What stands on the second slide is there when the client gets to it. */
  private getReady(): void {
    if (this.slide === undefined) return;
    this.TPGModel.getReady();
    this.MASVModel.getReady();
    void this.IndicesModel.GetIndexDetails();
  }

  onSlideMove(slide: number): void {
    if (this.slide !== undefined) this.show(slide);
  }

  Deactivate(): void {
    this.Cards.leave();
    this.show(undefined);
  }

  DestroyView(): void {
    this.Deactivate();
    this.TPGModel.DestroyView();
    this.MASVModel.DestroyView();
    this.MyHoldModel.DestroyView();
    this.NewsModel.DestroyView();
  }

  private show(slide: number | undefined): void {
    if (slide === this.slide) return;
    if (this.slide !== undefined) for (const part of this.slides[this.slide] ?? []) part.Deactivate();
    this.slide = slide;
    if (slide !== undefined) for (const part of this.slides[slide] ?? []) part.Activate();
  }

  /** Somebody has logged in or out: what is shown was for somebody else. */
  ResetRights(): void {
    const { slide } = this;
    this.Deactivate();
    this.Cards.clear();
    this.MyHoldModel.Clear();
    this.DefIndiceM.List.expire();
    this.IndicesModel.List.expire();
    this.TPGModel.forget();
    this.MASVModel.forget();
    if (slide !== undefined) this.Activate(slide);
  }

  /** Opens or closes what can be done with a row; no other row of the dashboard stays open. */
  hideShowButton(row: fn_MWData): void {
    for (const list of [this.TPGModel, this.MASVModel, this.LVModel, this.MyHoldModel])
      list.hideShowButton(row);
  }
}
