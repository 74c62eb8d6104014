import { alert, tellNoAnswer } from '../../Common/alerts';
import { whileBusy } from '../../Common/busy';
import { Global } from '../../Common/Global';
import { numberOr } from '../../Common/numbers';
import type { SegmentId } from '../../Common/segments';
import { segmentSet } from '../../Common/segments';
import { tagValues } from '../../Common/text';
import { ask } from '../asking';
import { PATIENCE_MS } from '../lookup/contractPicker';
import type { fn_Scrip } from '../scrips/scrip';
import { isAllowedHere, isStockContract } from './counterparts';
import { type QuotedScrip, readQuotedScrip } from './scripRecord';

const SHARES = segmentSet('NSE_CASH', 'BSE_CASH', 'MSX_CASH');
const ON_STOCKS = segmentSet('NSE_DERIVATIVES', 'BSE_DERIVATIVES');
const CURRENCIES = segmentSet('MSX_DERIVATIVES', 'NSX_DERIVATIVES', 'BSECDX_DERIVATIVES');
const MCX = segmentSet('MCX_DERIVATIVES');
const BIDS = segmentSet('OFS_IPO_BONDS');

const { C_V_NSE_DERIVATIVES } = Global.Constants;

export type ContractKind = 'futures' | 'options';

/** The contracts on one symbol: their expiries, strikes and types are asked for once. */
export class DerivativesPicker {
  ArrExpDate: readonly string[] = [];
  SelExpireDate = '';
  kind: ContractKind = 'futures';
  SelStkPrice = '';
  SelOptType = '';

  private readonly segment: SegmentId;
  private readonly instruments: Record<ContractKind, string>;
  private readonly StrikePriceDetails = new Map<string, readonly string[]>();
  private readonly OptionTypeDetails = new Map<string, readonly string[]>();
  /** The strike that was proposed without a price. */
  private unpriced = '';
  private patience: ReturnType<typeof setTimeout> | undefined;
  private isLoading = false;
  /** The latest choice counts. */
  private request = 0;

  constructor(
    private readonly scrip: fn_Scrip,
    private readonly changed: () => void,
  ) {
    const { MktSegId } = scrip.ScripDet;
    const isOnStocks = SHARES.has(MktSegId) || ON_STOCKS.has(MktSegId);
    this.segment = SHARES.has(MktSegId) ? C_V_NSE_DERIVATIVES : Number(MktSegId);
    const usual = isOnStocks
      ? { futures: 'FUTSTK', options: 'OPTSTK' }
      : MCX.has(MktSegId)
        ? { futures: 'FUTCOM', options: 'OPTFUT' }
        : { futures: CURRENCIES.has(MktSegId) ? 'FUTCUR' : scrip.InstrumentName, options: 'OPTCUR' };
    this.instruments = { ...usual, futures: futuresBeside(scrip.InstrumentName) ?? usual.futures };
    this.LoadExpiryAndStrikePrice();
  }

  /** Whether this scrip of the company leads to contracts. */
  isOffered(scrip: fn_Scrip): boolean {
    const { MktSegId } = scrip.ScripDet;
    if (BIDS.has(MktSegId)) return false;
    if (ON_STOCKS.has(MktSegId)) return isStockContract(scrip);
    return !SHARES.has(MktSegId) || isAllowedHere(C_V_NSE_DERIVATIVES);
  }

  get isExpiryLoaded(): boolean {
    return this.ArrExpDate.length > 0;
  }

  get ArrStrikePrice(): readonly string[] {
    return this.StrikePriceDetails.get(this.SelExpireDate) ?? [];
  }

  get ArrOptionType(): readonly string[] {
    return this.OptionTypeDetails.get(this.instruments.options) ?? [];
  }

  /** Once they are there they are not asked for again; lists that were lost are. */
  LoadExpiryAndStrikePrice(): void {
    const { scrip } = this;
    if (this.isExpiryLoaded || this.isLoading || !this.isOffered(scrip)) return;
    this.isLoading = true;
    const fields = this.fields(scrip.InstrumentName, scrip.Symbol);
    const ended = () => {
      this.isLoading = false;
    };
    void ask(
      Global.URL_TRADINGWCF,
      'LoadScripExpDateNStrikePriceForApp',
      tagValues(fields),
      ({ ResponseStatus, ResponseString }) => {
        ended();
        // not every server sets the status; without one, a text that holds no lists is a refusal
        if (ResponseString && (ResponseStatus || ResponseString.includes('$')))
          this.SetExpDateStrikePrice(ResponseString);
      },
      ended,
    );
  }

  private fields(instrument: string, symbol: string) {
    return [
      ['template', Global.User.SITemplateId],
      ['segment', this.segment],
      ['instrument', instrument],
      ['symbol', symbol],
    ] as const;
  }

  /** Expiries, strikes by expiry and option types by instrument. */
  private SetExpDateStrikePrice(lists: string): void {
    const [expiries = '', strikes = '', types = ''] = lists.split('$');
    fill(this.StrikePriceDetails, strikes);
    fill(this.OptionTypeDetails, types);
    this.ArrExpDate = [...new Set(expiries.split('|').filter(Boolean))];
    this.SelExpireDate = this.ArrExpDate[0] ?? '';
    this.changed();
  }

  /** Options start from the strike below the price of what lies under them. */
  choose(kind: ContractKind, price: string): void {
    this.begin(kind);
    if (kind === 'futures') return;
    this.SelOptType = this.ArrOptionType[0] ?? '';
    this.propose(price);
    if (!this.isSettling) return;
    this.patience = setTimeout(() => {
      this.unpriced = '';
      this.changed();
    }, PATIENCE_MS);
  }

  private propose(price: string): void {
    const strikes = this.ArrStrikePrice;
    const isBelow = (strike: string) => numberOr(strike, Number.POSITIVE_INFINITY) < numberOr(price, 0);
    this.SelStkPrice = strikes.findLast(isBelow) ?? strikes[0] ?? '';
    this.unpriced = numberOr(price, 0) > 0 ? '' : this.SelStkPrice;
  }

  /** The strike may still move, as long as the client waits for a price and has chosen none himself. */
  get isSettling(): boolean {
    return this.unpriced !== '' && this.unpriced === this.SelStkPrice;
  }

  /** The price has come later than the strikes. */
  takePrice(price: string): void {
    if (this.isSettling) this.propose(price);
  }

  /** Commodities have options for few of the expiries of their futures. */
  private begin(kind: ContractKind): void {
    this.kind = kind;
    this.unpriced = '';
    clearTimeout(this.patience);
    if (MCX.has(this.segment)) this.SelExpireDate = this.ArrExpDate[0] ?? '';
  }

  OnExpiryChange(expiry: string): void {
    this.SelExpireDate = expiry;
    this.unpriced = '';
    this.SelStkPrice = this.ArrStrikePrice[0] ?? '';
  }

  /** Asks for the contract that was chosen; another choice takes the place of this one. */
  GetScripInfo(found: (contract: QuotedScrip) => void): void {
    const request = ++this.request;
    const isOption = this.kind === 'options';
    const fields = [
      ...this.fields(this.instruments[this.kind], this.scrip.Symbol),
      ['expiry', this.SelExpireDate] as const,
      ...(isOption
        ? ([['strike', this.SelStkPrice] as const, ['optionType', this.SelOptType] as const] as const)
        : []),
    ];
    const method = isOption ? 'LoadScripDetailsForOptionsForApp' : 'LoadScripDetailsForFuturesForApp';
    void whileBusy(
      ask(
        Global.URL_TRADINGWCF,
        method,
        tagValues(fields),
        ({ ResponseStatus, ResponseString }) => {
          if (request !== this.request) return;
          const contract = ResponseStatus ? readQuotedScrip(ResponseString, this.segment) : undefined;
          if (contract) found(contract);
          else alert('Scrip not available.');
        },
        () => {
          if (request !== this.request) return;
          tellNoAnswer();
        },
      ),
    );
  }

  /** The client has gone on to something else: no contract takes its place. */
  forget(): void {
    this.request++;
    this.begin('futures');
  }
}

/** A contract leads to the futures of its own kind: one on an index to others on it. */
function futuresBeside(instrument: string): string | undefined {
  if (instrument === 'OPTFUT') return 'FUTCOM';
  return /^(FUT|OPT)/.test(instrument) ? `FUT${instrument.slice(3)}` : undefined;
}

/** Groups joined by "#", each a name and its values. */
function fill(table: Map<string, readonly string[]>, groups: string): void {
  for (const group of groups.split('#')) {
    const [name = '', ...values] = group.split('|');
    if (name) table.set(name, values);
  }
}
