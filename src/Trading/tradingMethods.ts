import { guarded } from '../Common/failures';
import { Global } from '../Common/Global';
import { fieldValue } from '../communicator/fields';
import { GetCurrentTime } from '../communicator/times';
import * as edis from '../DPGateway/edis';
import * as alerts from './alerts/parameters';
import { SOURCE } from './asking';
import { orderRequestOf } from './books/bookRow';
import * as chart from './charts/compactBars';
import { GetMarketSegmentId } from './exchange/firstInstrument';
import * as interoperability from './exchange/interoperability';
import * as exchanges from './exchange/offeredInstruments';
import * as orderCodes from './known/orderCodes';
import * as orderEntryText from './order/orderEntryText';
import * as priceMessages from './rules/priceMessages';
import { GetContractInfo } from './scrips/contractInfo';
import * as dates from './scrips/dates';
import * as descriptions from './scrips/descriptions';
import * as percentages from './scrips/percentages';
import * as changes from './scrips/priceChanges';
import * as prices from './scrips/prices';
import type { Id } from './scrips/scrip';
import * as scripFields from './scrips/scripFields';
import { ConvertScripDetailStringToObj } from './scrips/scripText';
import * as securityInfo from './scrips/securityInfo';
import * as segments from './scrips/segments';

export type { FailureHandler } from './asking';
export { type OrderEntryValues, orderEntryText, scripOrderText } from './order/orderEntryText';
export type { PriceChange } from './scrips/priceChanges';
export { fn_BestFiveRequest, fn_Scrip, fn_ScripKey, sameScrip, scripKey } from './scrips/scrip';

/** For operations on whatever a server or a stored list holds: what breaks is logged, the screen goes on. */
function logged<Arguments extends unknown[], Result>(
  name: string,
  operation: (...values: Arguments) => Result,
  fallback: Result,
): (...values: Arguments) => Result {
  return (...values) => guarded(name, SOURCE, fallback, () => operation(...values));
}

/**
 * The trading operations under one object, as models and screens call them. Each family has a module of its
 * own, from which its functions can be imported as well.
 */
export class fn_TradingMethods {
  readonly sBaselineDate = '01/01/1980 00:00:00';

  GetMappedMarketSegmentId = segments.GetMappedMarketSegmentId;
  GetMarketSegmentID = segments.GetMarketSegmentID;
  ConvertFromMappedSegmentIdToNormal = segments.ConvertFromMappedSegmentIdToNormal;
  GetSpotMarketSegmentId = segments.GetSpotMarketSegmentId;
  GetSpotFutureSegmentId = segments.GetSpotFutureSegmentId;
  isCombinedMktSegId = segments.isCombinedMktSegId;
  GetMarketSegmentId = logged('GetMarketSegmentId()', GetMarketSegmentId, undefined);
  GetExchangeswithMappedSegmentId = segments.GetExchangeswithMappedSegmentId;
  AllowedExchForSpanMargin = segments.AllowedExchForSpanMargin;
  GetMktSegmentsHavingLots = segments.GetMktSegmentsHavingLots;
  GetAllowedSegmentFromClientFacility = segments.GetAllowedSegmentFromClientFacility;

  GetExchangeName = segments.GetExchangeName;
  GetExchangeNameDesc = segments.GetExchangeNameDesc;
  GetExchangeColor = segments.GetExchangeColor;
  GetMktType = exchanges.GetMktType;
  GetExchangeInstruments = exchanges.GetExchangeInstruments;
  GetMKTWatchViews = exchanges.GetMKTWatchViews;
  GetColProfIdMktWatch = exchanges.GetColProfIdMktWatch;

  GetInstrName = scripFields.GetInstrName;
  GetSeries = scripFields.GetSeries;
  GetExpiryDate = scripFields.GetExpiryDate;
  GetStrikePrice = scripFields.GetStrikePrice;
  GetOptionType = scripFields.GetOptionType;
  GetExpiryDatesAndoptionType = scripFields.GetExpiryDatesAndoptionType;
  GetStrikePriceForSymbol = scripFields.GetStrikePriceForSymbol;
  ConvertScripDetailStringToObj = logged(
    'ConvertScripDetailStringToObj',
    ConvertScripDetailStringToObj,
    undefined,
  );

  FormatScripDescForMW = logged('FormatScripDescForMW', descriptions.FormatScripDescForMW, '');
  GetScripDescForMW = logged('GetScripDescForMW', descriptions.GetScripDescForMW, '');
  FormatScripDescMktInquiry = logged('FormatScripDescMktInquiry', descriptions.FormatScripDescMktInquiry, '');
  FormatScripDisplayName = descriptions.FormatScripDisplayName;
  ConvertToMappedSegmentMobile = descriptions.ConvertToMappedSegmentMobile;

  GetPriceFormatter = prices.GetPriceFormatter;
  GetPriceFormatterWithDLAndMksSegID = prices.GetPriceFormatterWithDLAndMksSegID;
  GetPriceFormatterFromDecimalLocator = prices.GetPriceFormatterFromDecimalLocator;
  ConvertToRe = prices.ConvertToRe;
  ConvertToReWithPrice = prices.ConvertToReWithPrice;
  FormatNumber = prices.FormatNumber;
  FormatNegativeValues = prices.FormatNegativeValues;
  RoundDown = prices.RoundDown;
  RoundUp = prices.RoundUp;
  RoundNearestPriceTick = prices.RoundNearestPriceTick;
  CalculateValue = prices.CalculateValue;
  GetChangeInRs = changes.GetChangeInRs;
  GetPLValues = changes.GetPLValues;
  CalculateMTM = changes.CalculateMTM;

  GetOrderStatus = orderCodes.GetOrderStatus;
  GetOrderStatusValue = logged('GetOrderStatusValue', orderCodes.GetOrderStatusValue, '');
  GetOrderType = orderCodes.GetOrderType;
  GetOrderTypeValue = orderCodes.GetOrderTypeValue;
  GetValidityValue = orderCodes.GetValidityValue;
  GetValdDesc = orderCodes.GetValdDesc;
  GetProductType = orderCodes.GetProductType;
  GetProductTypeValue = orderCodes.GetProductTypeValue;
  CreateOrderEntryRequest = orderRequestOf;
  FormOEPopulationString = orderEntryText.FormOEPopulationString;
  FormOEPopulationStringBLK = orderEntryText.FormOEPopulationStringBLK;
  CreateBuyOrderString = orderEntryText.CreateBuyOrderString;
  CreateSellOrderString = orderEntryText.CreateSellOrderString;
  GetSelMWData = orderEntryText.GetSelMWData;

  PriceCanNotBeZeroMsg = priceMessages.PriceCanNotBeZeroMsg;
  PriceCanNotBeNegativeMsg = priceMessages.PriceCanNotBeNegativeMsg;
  PriceNotInDecDigitsMsg = priceMessages.PriceNotInDecDigitsMsg;
  PriceNotInPriceTickMsg = priceMessages.PriceNotInPriceTickMsg;
  PriceOutOfRangeMsg = priceMessages.PriceOutOfRangeMsg;
  MPNotAllowedMsg = priceMessages.MPNotAllowedMsg;
  MPNotAllowedForLTPMsg = priceMessages.MPNotAllowedForLTPMsg;
  MPNotAllowedForValidityMsg = priceMessages.MPNotAllowedForValidityMsg;
  MPNotAllowedForUnderlyingLTPMsg = priceMessages.MPNotAllowedForUnderlyingLTPMsg;
  PriceGreaterInt32MaxMsg = priceMessages.PriceGreaterInt32MaxMsg;

  GetCurrentTime = GetCurrentTime;
  ConvertToSeconds = dates.ConvertToSeconds;
  ConvertToTime = dates.ConvertToTime;
  ConvertToDate = dates.ConvertToDate;
  ConvertToDateObj = dates.ConvertToDateObj;
  GetFormattedDate = dates.GetFormattedDate;
  FormatDisplayDate = logged('FormatDisplayDate()', dates.FormatDisplayDate, '');
  getNumericMonth = (month: string) => Global.CommonMethods.getNumericMonth(month);
  getAlphaMonth = dates.getAlphaMonth;

  SetAlertString = alerts.SetAlertString;
  GetAlertParamString = alerts.GetAlertParamString;
  GetAlertParamValue = alerts.GetAlertParamValue;
  FormAlertCondition = alerts.FormAlertCondition;
  GetOperatorString = alerts.GetOperatorString;
  GetOperatorValue = alerts.GetOperatorValue;
  GetMessageModes = alerts.GetMessageModes;
  GetSelectedMsgMode = alerts.GetSelectedMsgMode;
  ReturnFromattedUseValue = alerts.ReturnFromattedUseValue;

  DecryptChartData = chart.DecryptChartData;
  CompressData = chart.CompressData;
  UnCompressData = chart.UnCompressData;
  IsAdvancedChartAllowed = chart.IsAdvancedChartAllowed;

  GetSecurityInfo = securityInfo.GetSecurityInfo;
  GetContractInfo = GetContractInfo;
  GetLifeTimeHighCaption = securityInfo.GetLifeTimeHighCaption;
  GetLifeTimeLowCaption = securityInfo.GetLifeTimeLowCaption;
  CheckNonBlankNonZero = percentages.CheckNonBlankNonZero;
  FormatToPercentage = percentages.FormatToPercentage;
  fn_CheckForNonMinusOne = percentages.fn_CheckForNonMinusOne;
  FindValue = logged('FindValue', (text: string, name: Id) => fieldValue(text, String(name).trim()), '');

  GetInteropSettings = interoperability.GetInteropSettings;
  GetInteropsSettingsCompleted = interoperability.GetInteropsSettingsCompleted;
  BindErrorMessage = interoperability.BindErrorMessage;
  SetInteropsSettings = interoperability.SetInteropsSettings;
  GetCombineTokenDetails = interoperability.GetCombineTokenDetails;
  InteropsExchText = interoperability.InteropsExchText;

  CheckForEDISFlag = edis.CheckForEDISFlag;
  CreateReqDPBankClntBenefList = edis.CreateReqDPBankClntBenefList;
  FetchEDISDetails = edis.FetchEDISDetails;
  GenerateEDISUrl = edis.GenerateEDISUrl;
  GetDPDetailsForEDIS = edis.GetDPDetailsForEDIS;
  UpdateEDISDPHolding = edis.UpdateEDISDPHolding;
  FindDPAndClientID = edis.FindDPAndClientID;
}

export const TradingGlobal = { TradingMethods: new fn_TradingMethods() };
