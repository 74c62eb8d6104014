import { alert } from '../../Common/alerts';
import { hideBusy, whileBusy } from '../../Common/busy';
import { Global } from '../../Common/Global';
import { numberOr } from '../../Common/numbers';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { fn_BestFiveResponse, fn_MultiTouchLineResponse } from '../../communicator/records';
import { ScripMap } from '../../communicator/scripMap';
import type { ScreenScope } from '../../framework/types';
import { askForScrip } from '../exchange/scripLookup';
import { multiplier } from '../order/estimatedCost';
import { type ListedScrip, openOrderOf } from '../order/openWithScrip';
import { fn_RecoHistoryViewModel } from '../recommendations/history';
import { FormatScripDisplayName } from '../scrips/descriptions';
import { type fn_Scrip, type fn_ScripKey, sameScrip } from '../scrips/scrip';
import { QuotedCompany } from './company';
import { type ContractKind, DerivativesPicker } from './contractPicker';
import { Counterparts } from './counterparts';
import { QuoteFigures } from './figures';
import { FollowedQuote } from './followed';
import { ScripInformation } from './information';

const hasSections = ({ InstrumentName, ExpiryDate }: fn_Scrip) =>
  InstrumentName.startsWith('OPT') ? ExpiryDate : '';

const REFRESH_MODE = 1;

/** The quote of one scrip, and of its neighbours in the list that the client comes from. */
export class fn_BestFiveModel {
  UIScripObject: ListedScrip;
  figures: QuoteFigures;
  /** What the client can swipe through, and where he is in it. */
  readonly MultiScrip: readonly fn_Scrip[];
  TabIndex: number;
  SpotPrice = '';
  /** Of the options on a share or its bond, once the client wants one. */
  private underlying: fn_ScripKey | undefined;
  /** What exchange and contracts know of the company; a swipe leads to another one. */
  Counterparts!: Counterparts;
  Picker!: DerivativesPicker;
  Company!: QuotedCompany;
  Information!: ScripInformation;
  /** What the broker's analysts advise; only clients are told. */
  readonly Research: fn_RecoHistoryViewModel | undefined;

  private readonly followed = new FollowedQuote();
  private readonly informed = new ScripMap<ScripInformation>();
  private readonly ArrSubTokens: string[];

  constructor(
    readonly Scope: ScreenScope,
    scrip: ListedScrip,
  ) {
    this.MultiScrip = scrip.MultiScrip ?? [scrip];
    this.TabIndex = scrip.SelectedIndex ?? 0;
    this.UIScripObject = scrip;
    this.figures = new QuoteFigures(scrip, scrip.LTP, scrip.ClosePrice);
    this.ArrSubTokens = [
      Global.pubsub.subscribe('B5RES', (_, depth) => this.HandleBestFiveResponse(depth)),
      Global.pubsub.subscribe('MTLRES', (_, quote) => this.ReceiveTouchlineResponse(quote)),
    ];
    if (Global.User.QCToken !== '') this.Research = new fn_RecoHistoryViewModel(Scope);
    this.openCompany();
  }

  /** All that belongs to a company is made anew with it: an answer for the one before reaches nobody. */
  private openCompany(): void {
    this.Counterparts = new Counterparts(() => this.Scope.refresh());
    this.informed.clear();
    this.follow();
    this.Picker = new DerivativesPicker(this.UIScripObject, () => this.Scope.refresh());
    this.Company = new QuotedCompany(this.UIScripObject, () => this.Scope.refresh());
  }

  /** What opens this quote again, with its list. */
  get opener(): ListedScrip {
    const { MultiScrip, TabIndex, UIScripObject, figures } = this;
    return Object.assign(UIScripObject, {
      isMultiScrip: MultiScrip.length > 1,
      MultiScrip,
      SelectedIndex: TabIndex,
      LTP: figures.ScripLTP,
      ClosePrice: figures.ClosePrice,
    });
  }

  /** Goes on to the next scrip of the list, or back to the one before. */
  move(by: 1 | -1): void {
    const scrip = this.MultiScrip[this.TabIndex + by];
    if (!scrip) return;
    this.TabIndex += by;
    this.Picker.forget();
    this.take(scrip);
    this.openCompany();
    this.Scope['OnScripChanged']();
  }

  private take(scrip: fn_Scrip): void {
    hideBusy();
    this.UIScripObject = { ...scrip };
    this.figures = new QuoteFigures(scrip);
    this.Research?.forget();
  }

  /** Another scrip of the same company. */
  private show(scrip: fn_Scrip): void {
    this.Picker.forget();
    this.take(scrip);
    this.follow();
    this.Picker.LoadExpiryAndStrikePrice();
    // an option has a section more
    if (hasSections(scrip) !== hasSections(this.Company.scrip))
      this.Company = new QuotedCompany(this.UIScripObject, () => this.Scope.refresh());
    this.Scope['OnScripChanged']();
  }

  async ToggleExchange(): Promise<void> {
    const { UIScripObject: scrip, Counterparts: sides, Information } = this;
    const other = await whileBusy(sides.other(scrip, Information.companyName));
    const hasGoneOn = scrip !== this.UIScripObject || sides !== this.Counterparts;
    if (hasGoneOn) return;
    if (other) this.show(other);
    else alert('Scrip not available.');
  }

  /** Options start near the price of the share, or of what lies under the contract that is shown. */
  chooseKind(kind: ContractKind): void {
    if (kind === 'options' && this.Information.isSecurityInfo && !this.underlying) void this.findUnderlying();
    this.Picker.choose(kind, this.priceForOptions);
  }

  private async findUnderlying(): Promise<void> {
    const { UIScripObject: scrip, followed } = this;
    const { ScripDet } = await this.Counterparts.underlying(scrip);
    if (scrip !== this.UIScripObject) return;
    this.underlying = ScripDet;
    if (!sameScrip(ScripDet, scrip.ScripDet)) followed.followSpot(ScripDet);
    this.Picker.takePrice(this.priceForOptions);
    this.Scope.refresh();
  }

  private get priceForOptions(): string {
    const { underlying, UIScripObject, figures, SpotPrice, Information } = this;
    if (!Information.isSecurityInfo) return SpotPrice;
    if (!underlying) return '';
    return sameScrip(underlying, UIScripObject.ScripDet) ? figures.ScripLTP : SpotPrice;
  }

  GetScripInfo(): void {
    this.Scope['closeModal']();
    this.Picker.GetScripInfo((contract) => this.show(contract));
  }

  /** What the whole company is worth, in rupees, by the close of the day before; 0 while that is not known. */
  get MCap(): number {
    return numberOr(this.Information.security?.IssuedCapital, 0) * numberOr(this.figures.ClosePrice, 0);
  }

  private follow(): void {
    const { UIScripObject: scrip } = this;
    if (!scrip.DisplaySymbol) FormatScripDisplayName(scrip);
    this.SpotPrice = '';
    this.underlying = undefined;
    this.followed.show(scrip);
    this.Counterparts.GetToggleExchangeData(scrip);
    this.Information = this.informationOf(scrip);
    this.GetEstimatedCostDetails();
  }

  /** Who goes back and forth between two exchanges reads what was told before; what was lost is asked for again. */
  private informationOf(scrip: fn_Scrip): ScripInformation {
    const known = this.informed.get(scrip.ScripDet);
    if (known?.state === 'failed') known.DisplayDetails();
    return (
      known ?? this.informed.add(scrip.ScripDet, new ScripInformation(scrip, () => this.Scope.refresh()))
    );
  }

  private HandleBestFiveResponse(depth: fn_BestFiveResponse): void {
    if (!depth.Scrip || !sameScrip(depth.Scrip.ScripDet, this.UIScripObject.ScripDet)) return;
    this.figures.ProcessBestFiveResponse(depth, Global.User.LoginMode === REFRESH_MODE);
    this.Picker.takePrice(this.priceForOptions);
    this.Scope.refreshSoon();
  }

  private ReceiveTouchlineResponse(quote: fn_MultiTouchLineResponse): void {
    const { Scrip: key } = quote;
    if (!key) return;
    const { SpotScripKey } = this.followed;
    const isOwn = Global.User.QCToken === '' && sameScrip(key, this.UIScripObject.ScripDet);
    const isSpot = SpotScripKey !== undefined && sameScrip(key, SpotScripKey);
    if (isOwn) this.figures.takeTouchline(quote);
    if (isSpot) this.SpotPrice = String(quote.LTP);
    this.Picker.takePrice(this.priceForOptions);
    if (isOwn || isSpot) this.Scope.refreshSoon();
  }

  /** Contracts trade in units of their own: the turnover needs their multipliers. */
  private GetEstimatedCostDetails(): void {
    const { UIScripObject: scrip, figures } = this;
    const fields = [
      ['segment', scrip.ScripDet.MktSegId],
      ['token', scrip.ScripDet.Token],
      ['instrument', scrip.InstrumentName],
      ['expiry', scrip.ExpiryDate],
      ['symbol', scrip.Symbol],
    ] as const;
    askForScrip('LoadScripDetailsForEstimatedCost', fields, ({ ResponseStatus, ResponseString }) => {
      if (!ResponseStatus || !ResponseString) return;
      const [, , ...factors] = ResponseString.split('|');
      figures.PriceNumerator = multiplier(factors[0]);
      figures.PriceDenominator = multiplier(factors[1]);
      figures.GenNumerator = multiplier(factors[2]);
      figures.GenDenominator = multiplier(factors[3]);
      this.Scope.refresh();
    });
  }

  /** Orders start from the best offer of the other side. A guest logs in first and comes back here. */
  PopulateOEFromB5(BuySell: 'BUY' | 'SELL'): void {
    const { UIScripObject: scrip, figures } = this;
    if (Global.User.QCToken === '') ScenaGlobal.RedirectState = 'Main.QuoteDetails';
    const [best] = figures.B5Data;
    const price = (text = '') => (text === '-' ? '' : text);
    void openOrderOf(scrip, {
      BuySell,
      SellPrice: price(best?.sAsk),
      BuyPrice: price(best?.sBid),
      PageSource: Global.Constants.C_V_BESTFIVE_PAGENO,
      LTP: figures.ScripLTP,
      BuyQty: '',
      SellQty: '',
    });
  }

  DestroyView(): void {
    hideBusy();
    this.Counterparts = new Counterparts();
    for (const token of this.ArrSubTokens) Global.pubsub.unsubscribe(token);
    this.followed.end();
    this.Picker.forget();
    this.Research?.DestroyView();
  }
}
