import { guarded } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ScreenScope } from '../../framework/types';
import { GetProductTypeValue } from '../known/orderCodes';
import type { NewsOfSeveral } from '../known/orderNews';
import { isAtExchange } from '../known/orderStatus';
import { ENDED_BY_CLOSE, isEndedByClose } from '../known/stillTrades';
import { ValidateOrder } from './checks';
import * as lookup from './contractPicker';
import { CheckAutoHoldQty } from './depositorySteps';
import { estimatedCost, GetEstimatedCostDetails } from './estimatedCost';
import { faultOf } from './faults';
import { type NoteOf, noteText } from './fieldNotes';
import { OrderFields } from './fields';
import * as events from './formEvents';
import * as dates from './gtdDates';
import * as instrument from './instrument';
import * as ranges from './legRanges';
import * as prices from './livePrices';
import { lacksMarketPrice } from './marketPrice';
import { RESULT } from './openResult';
import * as population from './population';
import { leftNote } from './renewal';
import * as secondLeg from './secondLeg';
import * as sending from './sending';
import { SOURCE } from './session';
import * as terms from './terms';

type Operation<Arguments extends unknown[]> = (this: fn_OrderEntryViewModel, ...values: Arguments) => void;

/** What a screen, a quote or a reply sets off: what breaks in it is logged, and the form stays usable. */
function edge<Arguments extends unknown[]>(
  name: string,
  operation: Operation<Arguments>,
): Operation<Arguments> {
  return function (...values) {
    guarded(name, SOURCE, undefined, () => operation.apply(this, values));
  };
}

const ON_ITS_WAY = 'Your order is on its way. See the order book for its status.';

/**
 * One order, from the screen that opens it to its outcome. Screens make one for each visit, with their scope;
 * orders that nobody looks at have none. Each capability is a module of its own.
 */
export class fn_OrderEntryViewModel extends OrderFields {
  ArrSubTokens: string[] = [];
  isGone = false;
  /** Whose order it is, whoever is logged in when it is checked once more. */
  readonly client = Global.User;
  private readonly session = Global.User.QCToken;
  /** Where it leaves together with others, and they have one result. */
  newsOfAll: NewsOfSeveral | undefined;
  private readonly marketStatus: string;
  private readonly orderNews: string;

  constructor(public ContextCtrl?: ScreenScope) {
    super();
    this.marketStatus = Global.pubsub.subscribe('GETMKTSTATUS', () => {
      if (this.SendMktReqFlag) this.PlaceOrder();
    });
    this.orderNews = Global.pubsub.subscribe('OLRES', (_topic, record) => this.HearNews(record));
  }

  // Filling
  PopulateOE = edge('PopulateOE()', population.PopulateOE);
  Reset = edge('Reset()', population.Reset);
  SetAuctionFields = edge('SetAuctionFields()', population.SetAuctionFields);
  takeRecommendedPrices = population.takeRecommendedPrices;

  // The instrument and its fields
  PopulateInstrument = edge('PopulateInstrument()', instrument.PopulateInstrument);
  GetDetailsForInst = edge('GetDetailsForInst()', instrument.GetDetailsForInst);

  // What the client does
  OnOperationChange = edge('OnOperationChange', events.OnOperationChange);
  OnExchangeChange = edge('SelExchange.subscribe()', events.OnExchangeChange);
  OnInstrumentChange = edge('OnInstrumentChange()', events.OnInstrumentChange);
  OnQtyChange = edge('OnQtyChange()', events.OnQtyChange);
  OnPriceChange = events.OnPriceChange;
  AddSubQty = edge('AddSubQty()', events.AddSubQty);
  AddSubPrice = edge('AddSubPrice()', events.AddSubPrice);
  SelPriceOnLostFocus = edge('SelPriceOnLostFocus()', events.SelPriceOnLostFocus);
  SelMPTriggerPriceOnLostFocus = edge('SelMPTriggerPriceOnLostFocus()', events.SelMPTriggerPriceOnLostFocus);
  FormatPriceFields = events.FormatPriceFields;
  FormatLegPrice = events.FormatLegPrice;
  ViewOrdEntDetails = events.ViewOrdEntDetails;
  fn_ResetFields = edge('ResetFields()', events.fn_ResetFields);
  takeBestPrice = events.takeBestPrice;
  takeOneAtLeast = events.takeOneAtLeast;

  OnOrderTypesChange = edge('SelOrderTypes.subscribe()', terms.OnOrderTypesChange);
  OnValidityChange = edge('SelValidity.subscribe()', terms.OnValidityChange);
  OnProductTypeChange = edge('SelProduct.subscribe()', terms.OnProductTypeChange);
  OnMPOrderType = edge('OnMPOrderType()', terms.OnMPOrderType);
  OnSelTrailingSLChange = terms.OnSelTrailingSLChange;
  AllowedGTDProducts = edge('AllowedGTDProducts()', terms.AllowedGTDProducts);
  FillGTDDays = edge('FillGTDDays()', dates.FillGTDDays);
  OpenDatePicker = edge('OpenDatePicker()', dates.OpenDatePicker);

  // A contract that is chosen by hand
  CreateScripSymbolsRequest = lookup.CreateScripSymbolsRequest;
  OnSymbolTyped = lookup.OnSymbolTyped;
  OnSelSymbolChange = edge('SelSymbol.subscribe()', lookup.OnSelSymbolChange);
  OnSymbolChange = edge('OnSymbolChange()', lookup.OnSymbolChange);
  OnSelSeriesChanges = edge('SelSeries.subscribe()', lookup.OnSelSeriesChanges);
  OnExpireChange = edge('SelExpire.subscribe()', lookup.OnExpireChange);
  OnOptionChange = edge('SelStrikePrice.subscribe()', lookup.OnOptionChange);
  _SetSeries = edge('_SetSeries()', lookup._SetSeries);
  _SetExpDateOptionType = edge('_SetExpDateOptionType()', lookup._SetExpDateOptionType);
  _SetStrikePrice = edge('_SetStrikePrice()', lookup._SetStrikePrice);
  GetScripInfoForSPOT = lookup.GetScripInfoForSPOT;
  fn_FillScripDetails = edge('fn_FillScripDetails()', lookup.fn_FillScripDetails);
  FollowContract = lookup.FollowContract;
  GetOTSCutOffParams = lookup.GetOTSCutOffParams;
  fn_GetOTSCutOffParams = edge('fn_GetOTSCutOffParams()', lookup.fn_GetOTSCutOffParams);
  OnSelCutOffChanges = lookup.OnSelCutOffChanges;
  BannedScriptRequest = lookup.BannedScriptRequest;
  whileContractIsShown = lookup.whileContractIsShown;
  GetEstimatedCostDetails = GetEstimatedCostDetails;

  // Margin-plus and bracket orders
  fn_OnProductTypeChange = secondLeg.fn_OnProductTypeChange;
  fn_CheckForMarginPlus = secondLeg.fn_CheckForMarginPlus;
  whileLegIsWanted = secondLeg.whileLegIsWanted;
  GetMarginPlusParamForOptions = secondLeg.GetMarginPlusParamForOptions;
  fn_SetMarginPlusParamForOptions = edge(
    'fn_SetMarginPlusParamForOptions()',
    secondLeg.fn_SetMarginPlusParamForOptions,
  );
  fn_ComputeMPOptionParams = edge('fn_ComputeMPOptionParams()', secondLeg.fn_ComputeMPOptionParams);
  FetchMarginPlusparams = secondLeg.FetchMarginPlusparams;
  fn_SetMarginPlusparams = edge('fn_SetMarginPlusparams()', secondLeg.fn_SetMarginPlusparams);
  fn_ShowMPError = secondLeg.fn_ShowMPError;
  fn_ComputeMPRange = ranges.fn_ComputeMPRange;
  fn_ComputeMPPriceRange = ranges.fn_ComputeMPPriceRange;
  takeRanges = ranges.takeRanges;
  fn_ValidateTrigPrMarginPlus = ranges.fn_ValidateTrigPrMarginPlus;
  fn_ValidateProfitOrderPrice = ranges.fn_ValidateProfitOrderPrice;

  // Live prices
  CreateAndSendMultiTouchLineRequest = prices.CreateAndSendMultiTouchLineRequest;
  releasePrices = prices.releasePrices;
  followUnderlying = prices.followUnderlying;
  releaseUnderlying = prices.releaseUnderlying;
  RegisterMWResponse = prices.RegisterMWResponse;
  UnRegisterMWResponse = prices.UnRegisterMWResponse;
  HearNews = edge('HearNews()', prices.HearNews);
  HandleMultiTouchResp = edge('HandleMultiTouchResp()', prices.HandleMultiTouchResp);

  // To the exchange
  SubmitOrder = sending.SubmitOrder;
  PlaceOrder = sending.PlaceOrder;
  ValidateOrder = ValidateOrder;
  faultOf = faultOf;
  CheckAutoHoldQty = CheckAutoHoldQty;
  ConfirmOrder = sending.ConfirmOrder;

  get EstimatedCost(): string {
    return estimatedCost(this, this);
  }

  get CheckedCost(): string {
    return estimatedCost(this, this.dcOrderDetails.items);
  }

  /** Nobody knows at what price the checked order may trade. */
  get isUnpriced(): boolean {
    return this.hasQty && lacksMarketPrice(this.dcOrderDetails.items);
  }

  /** What he reads of the order that he changes. One that waits for the opening has no number at its exchange. */
  get endedByClose(): string {
    const { Validity = '', ProductType = '' } = this.OEJSONData;
    const isEnded =
      this.ModifyFlag &&
      isAtExchange(this.ExchangeOrderNo) &&
      isEndedByClose(this.MarketSegmentId ?? '', Validity, GetProductTypeValue(ProductType));
    return isEnded ? ENDED_BY_CLOSE : '';
  }

  get leftNote(): string {
    return leftNote(this);
  }

  ShowNote(subject: NoteOf): void {
    Global.Popup.showAlert('', noteText(this, subject));
  }

  /** The end of every order, also of one that was only checked. Its result comes by itself. */
  DestroyView(next?: string): void {
    if (this.isGone) return;
    if (this.isOrderSend && !this.squareOffAll && next !== RESULT) {
      ScenaGlobal.Progress.hideLoader();
      // who goes back while it is sent has not taken it back; who has lost his session reads what became of it
      if (this.session === Global.User.QCToken) Global.ToastMessage.showToastMessage(ON_ITS_WAY);
    }
    this.isGone = true;
    // the way back keeps the order; its screen would stay in memory with it
    this.ContextCtrl = undefined;
    this.releasePrices();
    this.releaseUnderlying();
    this.UnRegisterMWResponse();
    Global.pubsub.unsubscribe(this.marketStatus);
    Global.pubsub.unsubscribe(this.orderNews);
  }
}
