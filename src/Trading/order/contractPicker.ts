import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { numberOr } from '../../Common/numbers';
import type { FieldName } from '../../Common/requestFields';
import type { ServiceResponse } from '../../Common/service';
import { tagValues } from '../../Common/text';
import { ask } from '../asking';
import { askForScrip, symbolFields } from '../exchange/scripLookup';
import { contractOf } from './contract';
import { ContractTerms } from './contractTerms';
import { multiplier } from './estimatedCost';
import type { fn_OrderEntryViewModel as Order } from './model';
import { exchanges } from './session';

/**
 * A contract that is chosen by hand: the symbol brings its series or expiries, these bring strikes, and the
 * last choice brings the contract itself. Each list chooses its first entry and goes on from there.
 */

const ASKING = 'Looking up the contract …';
const NOT_FOUND = 'No such contract. Check the symbol.';
const NO_ANSWER = 'No answer. Enter the symbol again.';

type Choice = 'SelExchange' | 'SelInstrument' | 'SelSymbol' | 'SelSeries' | ContractChoice;
type ContractChoice = 'SelExpire' | 'SelStrikePrice' | 'SelOptionType';

/** The form may have gone on: an answer counts for the choices that it was asked for. */
function whileChosen(order: Order, choices: readonly Choice[]) {
  const chosen = () => [order.isGone, ...choices.map((choice) => order[choice])].join('|');
  const asked = chosen();
  order.lookUpNote = ASKING;
  const answered = (note: string, take?: () => void) => {
    if (chosen() !== asked) return;
    order.lookUpNote = note;
    take?.();
    order.ContextCtrl?.refresh();
  };
  return {
    replied: (take: (reply: ServiceResponse) => void) => (reply: ServiceResponse) =>
      reply.ResponseStatus && reply.ResponseString ? answered('', () => take(reply)) : answered(NOT_FOUND),
    failed: () => answered(NO_ANSWER),
  };
}

const SYMBOL: readonly Choice[] = ['SelExchange', 'SelInstrument', 'SelSymbol'];

/** For the symbols that the chosen instrument has with this text. */
export function CreateScripSymbolsRequest(this: Order, text: string): string {
  const fields = symbolFields(this.MarketSegmentId, this.SelInstrument, text);
  return tagValues([['template', Global.User.SITemplateId], ...fields]);
}

/** While the symbol changes there is no contract. */
export function OnSymbolTyped(this: Order): void {
  this.fn_ResetFields();
}

/** The symbol was left; one that has not changed keeps its contract. */
export function OnSelSymbolChange(this: Order): void {
  if (!this.SelToken) this.OnSymbolChange();
}

export function OnSymbolChange(this: Order): void {
  this.fn_ResetFields();
  if (!this.isManual || this.SelSymbol === '') return;
  const { SelExchange: exchange, MarketSegmentId: segment, SelInstrument, SelSymbol } = this;
  const { items: switches } = this.dcEnableDisableFields;
  const manager = exchanges();
  if (switches.hasSeries) {
    const { replied, failed } = whileChosen(this, SYMBOL);
    const take = replied((reply) => this._SetSeries(reply));
    manager.GetSeries(exchange, segment, SelInstrument, SelSymbol, take, failed);
  }
  if (switches.hasExpire) {
    const { replied, failed } = whileChosen(this, SYMBOL);
    const take = replied((reply) => this._SetExpDateOptionType(reply));
    manager.GetExpiryDatesAndoptionType(exchange, segment, SelInstrument, SelSymbol, take, failed);
  }
  if (manager.IsSpotSegment(segment, SelInstrument)) this.GetScripInfoForSPOT();
}

export function _SetSeries(this: Order, reply: ServiceResponse): void {
  this.ArrSeries = exchanges().FillSeries(reply);
  this.SelSeries = this.ArrSeries[0] ?? '';
  this.OnSelSeriesChanges();
}

export function _SetExpDateOptionType(this: Order, reply: ServiceResponse): void {
  const { ED: expiries, OT: optionTypes } = exchanges().FillExpDateNOptionType(reply);
  this.ArrExpire = expiries;
  this.SelExpire = expiries[0] ?? '';
  if (this.dcEnableDisableFields.items.hasOptionType) {
    this.ArrOptionType = optionTypes;
    this.SelOptionType = optionTypes[0] ?? '';
  }
  this.OnExpireChange();
}

export function OnSelSeriesChanges(this: Order): void {
  this.fn_ResetFields(ContractTerms);
  askForContract(this, 'LoadScripDetailsForEQ', [['series', 'SelSeries']]);
}

export function OnExpireChange(this: Order): void {
  this.fn_ResetFields(ContractTerms);
  if (!this.dcEnableDisableFields.items.hasOptionType) {
    askForContract(this, 'LoadScripDetailsForFutures', [['expiry', 'SelExpire']]);
    return;
  }
  this.SelStrikePrice = '';
  const { SelExchange, MarketSegmentId, SelInstrument, SelSymbol, SelExpire } = this;
  const { replied, failed } = whileChosen(this, [...SYMBOL, 'SelExpire']);
  exchanges().GetStrikePrice(
    SelExchange,
    MarketSegmentId,
    SelInstrument,
    SelSymbol,
    SelExpire,
    replied((reply) => this._SetStrikePrice(reply)),
    failed,
  );
}

export function _SetStrikePrice(this: Order, reply: ServiceResponse): void {
  this.ArrStrikePrice = exchanges().FillStrikePrice(reply);
  this.SelStrikePrice = this.ArrStrikePrice[0] ?? '';
  this.OnOptionChange();
}

/** Another strike price or option type. */
export function OnOptionChange(this: Order): void {
  this.fn_ResetFields(ContractTerms);
  if (this.SelStrikePrice === '' || this.SelOptionType === '') return;
  askForContract(this, 'LoadScripDetailsForOptions', [
    ['expiry', 'SelExpire'],
    ['strike', 'SelStrikePrice'],
    ['optionType', 'SelOptionType'],
  ]);
}

export function GetScripInfoForSPOT(this: Order): void {
  askForContract(this, 'LoadScripDetailsForSPOT', []);
}

function askForContract(
  order: Order,
  method: string,
  terms: readonly (readonly [name: FieldName, choice: Choice])[],
): void {
  const { replied, failed } = whileChosen(order, [...SYMBOL, ...terms.map(([, choice]) => choice)]);
  const fields = [
    ['segment', order.MarketSegmentId ?? ''],
    ['instrument', order.SelInstrument],
    ['symbol', order.SelSymbol],
    ...terms.map(([name, choice]) => [name, order[choice] ?? ''] as const),
  ] as const;
  askForScrip(
    method,
    fields,
    replied(({ ResponseString }) => order.fn_FillScripDetails(ResponseString)),
    failed,
  );
}

export function fn_FillScripDetails(this: Order, record: string): void {
  const fields = record.split('|');
  this.SelToken = fields[0] ?? '';
  this.SelMarketLot = String(multiplier(fields[8]));
  this.SelPriceTick = String(multiplier(fields[9]));
  this.SelDecimalloc = numberOr(fields[10], 0) || 100;
  this.SelQty = exchanges().FillQuantity(this.MarketSegmentId, this.SelMarketLot);
  this.SPOS = fields[13];
  this.IsSpread = fields[15];
  this.FIILimit = fields[16];
  this.NRILimit = fields[17];
  this.PriceNumerator = multiplier(fields[21]);
  this.PriceDenominator = multiplier(fields[22]);
  this.GenNumerator = multiplier(fields[23]);
  this.GenDenominator = multiplier(fields[24]);
  this.lacksFactors = false;
  this.Scrip = contractOf(this);
  this.IsPopulatePrice = true;
  if (this.SelValidity === this.gtdValidity) this.FillGTDDays();
  this.FollowContract();
  if (this.hasSecondLeg) this.OnProductTypeChange();
}

/** What must be known of a contract before it can be ordered. */
export function FollowContract(this: Order): void {
  this.bIsBanned = false;
  this.banAsked = this.lotAsked = undefined;
  if (this.isGone || !this.SelToken || !this.isSegmentAllowed) return;
  this.CreateAndSendMultiTouchLineRequest();
  if (this.isOn(Constants.C_V_OFS_IPO_BONDS)) this.GetOTSCutOffParams();
  if (Global.BannedScriptStatusFlag && /^(FUT|OPT)/.test(this.SelInstrument)) this.BannedScriptRequest();
}

/** Offers for sale may take bids at the price that comes out in the end. */
export function GetOTSCutOffParams(this: Order): void {
  const fields = [['segment', this.MarketSegmentId ?? ''] as const, ['token', this.SelToken ?? ''] as const];
  const isWanted = this.whileContractIsShown();
  askForScrip('LoadOTSCutOffParams', fields, (reply) => {
    if (isWanted()) this.fn_GetOTSCutOffParams(reply);
  });
}

export function fn_GetOTSCutOffParams(this: Order, reply: ServiceResponse): void {
  if (reply.ResponseStatus && reply.ResponseString) {
    const values = reply.ResponseString.split('|').map((value) => numberOr(value, 0));
    const [cap = 0, floor = 0, set = 0, , isCutOffAllowed = 0, isSetPrice = 0] = values;
    this.CapPrice = cap;
    this.FloorPrice = floor;
    this.SetPrice = set;
    this.IsCutOffAllowed = isCutOffAllowed;
    this.IsSetPrice = isSetPrice;
  }
  this.ContextCtrl?.refresh();
}

export function OnSelCutOffChanges(this: Order): void {
  if (this.SelCutOff) this.SelPrice = '';
}

/** Exchanges stop new positions in some derivatives for a time. */
export function BannedScriptRequest(this: Order): void {
  const isWanted = this.whileContractIsShown();
  const request = tagValues([
    ['segment', this.MarketSegmentId ?? ''],
    ['token', this.SelToken ?? ''],
    ['template', Global.User.SITemplateId],
  ]);
  const asked = ask(
    Global.URL_TRADINGWCF,
    'GetBannedScriptsStatus',
    `${request}/${Global.User.QCToken}`,
    ({ ResponseString: status }) => {
      if (isWanted() && status) this.bIsBanned = status !== '0';
    },
  );
  this.banAsked = asked;
  void asked.then(() => {
    if (this.banAsked === asked) this.banAsked = undefined;
  });
}

export function whileContractIsShown(this: Order): () => boolean {
  const shown = () => [this.isGone, this.MarketSegmentId, this.SelToken].join('|');
  const asked = shown();
  return () => shown() === asked;
}
