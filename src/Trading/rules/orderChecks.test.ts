import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { takeFailures } from '../../../tests/setup';
import { Constants, resetRenamedConstants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { fn_User } from '../../Common/User';
import { type OrderDetailValues, orderDetails } from '../order/orderDetails';
import { createRules } from './index';
import type { ExchangeRules } from './types';

type Changes = Partial<OrderDetailValues>;

const ORDER: Changes = {
  SelOperation: 'BUY',
  SelOrderTypes: 'RL',
  SelValidity: 'DAY',
  SelProduct: 'DELIVERY',
  SelSymbol: 'INFY',
  SelQty: 100,
  SelPrice: '100.00',
  SelTriggerPrice: Number.NaN,
  SelToken: '22',
  SelMarketLot: '1',
  SelPriceTick: '5',
  SelDecimalloc: '100',
  MarketStatus: 'Open',
};

const SHARE: Changes = { SelInstrument: 'EQUITIES', SelSeries: 'EQ' };
const FUTURE: Changes = { SelExpire: '27JUN2024' };
const OPTION: Changes = { ...FUTURE, SelStrikePrice: '1500.00', SelOptionType: 'CE' };
const CURRENCY: Changes = { ...FUTURE, SelDecimalloc: '10000', SelPriceTick: '25' };

/** A contract of each kind of segment: its exchange and what tells it from others. */
const MARKETS = {
  nse: ['NSE', { ...SHARE, MarketSegmentId: 1 }],
  nseFuture: ['NSE', { ...FUTURE, SelInstrument: 'FUTSTK', MarketSegmentId: 2 }],
  nseOption: ['NSE', { ...OPTION, SelInstrument: 'OPTSTK', MarketSegmentId: 2 }],
  bse: ['BSE', { ...SHARE, MarketSegmentId: 3 }],
  dse: ['DSE', { ...SHARE, MarketSegmentId: 17 }],
  mse: ['MSE', { ...SHARE, MarketSegmentId: 15, MapMarketSegmentId: 512 }],
  mseFuture: ['MSE', { ...FUTURE, SelInstrument: 'FUTIDX', MarketSegmentId: 16, MapMarketSegmentId: 4096 }],
  mseCurrency: ['MSE', { ...CURRENCY, SelInstrument: 'FUTCUR', MarketSegmentId: 11 }],
  nseCurrency: ['NSECDS', { ...CURRENCY, SelInstrument: 'FUTIRC', MarketSegmentId: 13 }],
  bseCurrency: ['BSECDS', { ...CURRENCY, SelInstrument: 'FUTIRD', MarketSegmentId: 38 }],
  ots: ['NSE-OTS', { ...SHARE, MarketSegmentId: 33 }],
  mcx: ['MCX', { ...FUTURE, SelInstrument: 'FUTCOM', MarketSegmentId: 5 }],
  mcxOption: ['MCX', { ...OPTION, SelInstrument: 'OPTFUT', MarketSegmentId: 5 }],
  ncdex: ['NCDEX', { ...FUTURE, SelInstrument: 'FUTCOM', MarketSegmentId: 7 }],
  nmce: ['NMCE', { ...FUTURE, SelInstrument: 'FUTCOM', MarketSegmentId: 18 }],
  nsel: ['NSEL', { ...FUTURE, SelInstrument: 'FUTCOM', MarketSegmentId: 9 }],
  nselAuction: ['NSEL', { SelInstrument: 'AUCTBI', MarketSegmentId: 9, SelValidity: 'EOS' }],
  ucx: ['UCX', { ...FUTURE, SelInstrument: 'FUTCOM', MarketSegmentId: 19 }],
  bfx: ['BFX', { ...OPTION, SelInstrument: 'OPTCOM', MarketSegmentId: 25 }],
} satisfies Record<string, [string, Changes]>;

type Market = keyof typeof MARKETS;

/** A buy order at 100 with its stop loss at 95 (trigger 96) and its profit at 110. */
const BRACKET: Changes = {
  SelProduct: 'BRACKET ORDER',
  MPSuccessFailure: true,
  MPOrderType: 'SL',
  MPPrice: '95.00',
  MPTriggerPrice: '96.00',
  MPLimitPriceLowRange: '90.00',
  MPLimitPriceHighRange: '110.00',
  MPTriggerPriceLowRange: '90.00',
  MPTriggerPriceHighRange: '110.00',
  MPLTP: 100,
  ProfitOrderPrice: '110.00',
  ProfitPriceLowRange: '90.00',
  ProfitPriceHighRange: '120.00',
  BOModifyTerms: 0,
};
const MARGIN_PLUS: Changes = { ...BRACKET, SelProduct: 'MARGINPLUS' };
const STOP_LOSS: Changes = { SelOrderTypes: 'SL', SelTriggerPrice: 100 };

/** The messages under each field. The message master is empty but for placeholders, so codes show as they are. */
function errors(exchange: string, values: Changes, prepare?: (rules: ExchangeRules) => void) {
  const rules = rulesOf(exchange);
  prepare?.(rules);
  const found = rules.ValidateOrder(orderDetails(values));
  const entries = Global.Validations.errorList.keys().map((field) => {
    const lines = Global.Validations.errorList.getItem(field)!.split('<br>');
    return [
      field,
      lines
        .map((line) => line.trim())
        .filter(Boolean)
        .join(' & '),
    ];
  });
  expect(found).toBe(entries.length > 0);
  return entries;
}

function rulesOf(exchange: string) {
  return createRules(exchange, '')!;
}

const orderOn = (market: Market, changes: Changes): [string, Changes] => {
  const [exchange, contract] = MARKETS[market];
  return [exchange, { ...ORDER, ...contract, ...changes }];
};

beforeEach(() => {
  vi.useFakeTimers({ now: Date.parse('2024-06-07T15:00:00+05:30') });
  Global.User = new fn_User();
  for (const code of [
    '357',
    '358',
    '359',
    '360',
    '362',
    '363',
    '364',
    '365',
    '366',
    '370',
    '371',
    '373',
    '374',
  ])
    Global.dMsgMaster[`TSVK${code}`] = code === '358' ? `{0} ${code} {1}` : `{0} ${code} `;
  Global.dMsgMaster['TSVK43'] = 'Days 1 to 7';
  for (const code of ['76', '88', '93']) Global.dMsgMaster[`TSVK${code}`] = `Margin Plus ${code}`;
});

afterEach(() => {
  vi.useRealTimers();
  resetRenamedConstants();
  Global.dMsgMaster = Object.create(null);
});

test.each(Object.keys(MARKETS) as Market[])('%s takes a limit order, and one at market', (market) => {
  expect(errors(...orderOn(market, {}))).toEqual([]);
  const atMarket =
    market === 'nselAuction' || market === 'ots' ? { ChkCutOff: true, SelPrice: '100' } : { SelPrice: '' };
  expect(errors(...orderOn(market, atMarket))).toEqual([]);
});

const bracketMarkets: Market[] = [
  'nse',
  'nseOption',
  'bse',
  'dse',
  'mse',
  'mseFuture',
  'mcx',
  'ncdex',
  'nmce',
  'nsel',
  'ucx',
  'bfx',
];

test.each(bracketMarkets)('%s takes bracket and margin-plus orders of both sides', (market) => {
  const sell: Changes = {
    SelOperation: 'SELL',
    MPPrice: '105.00',
    MPTriggerPrice: '104.00',
    ProfitOrderPrice: '95.00',
  };
  for (const product of [BRACKET, MARGIN_PLUS]) {
    expect(errors(...orderOn(market, product))).toEqual([]);
    expect(errors(...orderOn(market, { ...product, ...sell }))).toEqual([]);
  }
});

type Case = [market: Market, changes: Changes, expected: Record<string, string>];

function judges(cases: Case[]): void {
  test.each(cases)('%s %o', (market, changes, expected) => {
    expect(errors(...orderOn(market, changes))).toEqual(Object.entries(expected));
  });
}

describe('contracts', () => {
  judges([
    ['nse', { SelSymbol: 'INFY.', SelSeries: '' }, { Series: 'TSVK27', Symbol1: 'TSVK39' }],
    ['nse', OPTION, { ExpiryDate: 'TSVK28', StrikePrice: 'TSVK29', OptionType: 'TSVK30' }],
    ['bse', { SelProdPer: 'x', SelSeries: 'A ' }, { ProtPerc: 'TSVK31', Series1: 'TSVK40' }],
    [
      'nseFuture',
      { ...OPTION, SelSeries: 'XX' },
      { Series: 'TSVK32', StrikePrice: 'TSVK34', OptionType: 'TSVK35' },
    ],
    [
      'nseOption',
      { SelStrikePrice: '', SelOptionType: '', SelExpire: '' },
      { ExpiryDate: 'TSVK33', StrikePrice: 'TSVK34', OptionType: 'TSVK35' },
    ],
    ['mseFuture', { SelExpire: '' }, {}],
    [
      'mseCurrency',
      { ...OPTION, SelExpire: '', SelSeries: 'XX' },
      { Series: 'OE60', ExpiryDate: 'OE61', StrikePrice: 'OE57', OptionType: 'OE58' },
    ],
    [
      'bseCurrency',
      { SelInstrument: 'OPTCUR', SelExpire: '', SelSeries: 'XX' },
      { Series: 'OE60', ExpiryDate: 'OE61', StrikePrice: 'OE64', OptionType: 'OE65' },
    ],
    ['mcxOption', { SelStrikePrice: '' }, { StrikePrice: 'OE64' }],
    ['ucx', { SelExpire: '' }, { ExpiryDate: 'OE61' }],
    ['nsel', { SelInstrument: 'COM' }, { Instrument: 'TSVK79' }],
    ['nseOption', { SelOptionType: 'C1' }, { OptionType1: 'TSVK42' }],
    ['ucx', { SelInstrument: 'COM' }, {}],
  ]);
});

describe('quantities', () => {
  judges([
    ['nse', { SelQty: '' }, { Quantity: 'TSVK44Qty.TSVK45' }],
    ['nse', { SelQty: 'x', SelDiscQty: 5 }, { Quantity: 'TSVK44Qty.' }],
    ['nseFuture', { SelQty: 60, SelMarketLot: 25 }, { Quantity1: 'TSVK4625' }],
    ['nseFuture', { SelQty: 60, SelMarketLot: 999999999 }, {}],
    ['nseFuture', { SelQty: 60, SelMarketLot: 25, SelToken: '' }, {}],
    ['mseFuture', { SelQty: '7.5', SelMarketLot: 25 }, { Quantity2: 'Lot.TSVK47' }],
    ['nse', { SelMarketLot: '' }, { MarketLot: 'Market Lot cannot be empty', Quantity1: 'TSVK46' }],
    ['nse', { SelDiscQty: 9 }, { DiscQty1: 'TSVK49' }],
    ['nse', { SelDiscQty: 10 }, {}],
    [
      'nse',
      { SelDiscQty: 150, SelValidity: 'IOC' },
      { DiscQty: 'TSVK44DiscQty.TSVK48Qty.', DiscQty2: 'DiscQty.TSVK55' },
    ],
    ['nseFuture', { SelDiscQty: 25, SelMarketLot: 25 }, { DiscQty1: 'TSVK51DiscLot.The DiscLot.TSVK54Lot.' }],
    ['nseFuture', { SelDiscQty: 100, SelMarketLot: 25 }, {}],
    ['bse', { SelMarketLot: 20, SelDiscQty: 50 }, { DiscQty4: 'TSVK57DiscQty.TSVK5820' }],
    ['mseCurrency', { SelDiscQty: 20 }, { DiscQty: 'TSVK51DiscLot. The DiscLot.TSVK53Lot.' }],
    ['mse', { SelDiscQty: 1 }, {}],
    ['nseCurrency', { SelDiscQty: 1 }, {}],
    ['nsel', { SelDiscQty: 9 }, { DiscQty: 'TSVK51DiscLot. The DiscLot.TSVK52Lot.' }],
    ['ucx', { SelDiscQty: 24 }, { DiscQty: 'TSVK51DiscLot. The DiscLot.TSVK53Lot.' }],
    ['nmce', { SelDiscQty: 99 }, { DiscQty: 'TSVK51DiscLot.The DiscLot.TSVK54Lot.' }],
    ['mcx', { SelDiscQty: '1.5' }, { DiscQty3: 'DiscLot.TSVK47' }],
  ]);

  test('the broker sets the share to disclose on MCX-SX', () => {
    Object.assign(Global.User, { MCXSXEQDQPerc: 25, MCXSXFAODQPerc: 50 });
    const told = (share: number) => [['DiscQty', `TSVK51DiscLot. The DiscLot.TSVK306${share}% of Lot.`]];
    expect(errors(...orderOn('mse', { SelDiscQty: 24 }))).toEqual(told(25));
    expect(errors(...orderOn('mse', { SelDiscQty: 25 }))).toEqual([]);
    expect(errors(...orderOn('mseFuture', { SelDiscQty: 49 }))).toEqual(told(50));
  });

  test('a modified bracket order may have its first leg done', () => {
    const modified = { ...BRACKET, ModifyFlag: true, BOModifyTerms: 4, SelQty: 0 };
    for (const market of ['mse', 'ucx', 'nmce', 'mcx'] as const)
      expect(errors(...orderOn(market, modified))).toEqual([]);
    expect(errors(...orderOn('nsel', modified))).toEqual([['Quantity', 'TSVK44Lot.TSVK45']]);
  });
});

describe('prices', () => {
  const noPrice = 'Please enter Limit Price.';
  judges([
    ['nse', { SelPrice: '.' }, { Price: noPrice }],
    ['mcx', { SelPrice: '101,5' }, { Price: noPrice }],
    ['nse', { SelPrice: '101.125' }, { Price: 'TSVK61 & TSVK625TSVK63' }],
    ['nse', { SelPrice: '101.10' }, {}],
    ['ucx', { SelPrice: -1 }, { Price: 'TSVK59' }],
    ['ucx', { SelPrice: '10.123' }, { Price: 'TSVK61 & TSVK625TSVK63' }],
    ['ucx', { SelPrice: 10.05, SelPriceTick: 0 }, { Price: 'TSVK620TSVK63' }],
    ['mse', { SelPrice: '100.03', SelDecimalloc: '' }, {}],
    ['mse', { SelPrice: '100.03' }, { Price: 'TSVK625TSVK63' }],
    ['mseCurrency', { SelPrice: '74.123' }, { Price: 'TSVK620.0025' }],
    ['mseCurrency', { SelPrice: '74.12345' }, { Price: 'TSVK60 & TSVK620.0025' }],
    ['nseCurrency', { SelPrice: '74.1230' }, { Price: 'TSVK620.0025' }],
    ['bfx', { SelPrice: '74.1230', SelDecimalloc: 10_000, SelPriceTick: 25 }, { Price: 'TSVK620.0025' }],
  ]);
});

describe('stop loss', () => {
  judges([
    ['nse', { SelOrderTypes: 'SL' }, { TriggerPrice: 'TSVK65' }],
    ['nse', { ...STOP_LOSS, SelTriggerPrice: 0 }, { TriggerPrice: 'TSVK66' }],
    ['nse', { ...STOP_LOSS, SelTriggerPrice: 105 }, { TriggerPrice: 'TSVK71' }],
    ['nse', { ...STOP_LOSS, SelTriggerPrice: 105, SelPrice: 0 }, {}],
    ['nse', { ...STOP_LOSS, SelTriggerPrice: 99, SelOperation: 'SELL' }, { TriggerPrice: 'TSVK73' }],
    ['nse', { ...STOP_LOSS, SelTriggerPrice: 99.123 }, { TriggerPrice: 'TSVK68 & TSVK695TSVK63' }],
    ['ucx', { ...STOP_LOSS, SelTriggerPrice: 99.123 }, { TriggerPrice: 'TSVK68 & TSVK695TSVK63' }],
    ['mseCurrency', { ...STOP_LOSS, SelTriggerPrice: 99.12345 }, { TriggerPrice: 'TSVK67 & TSVK690.0025' }],
    ['nsel', { ...STOP_LOSS, SelTriggerPrice: 0, SelOperation: 'SELL' }, { TriggerPrice: 'TSVK66' }],
    ['ucx', { ...STOP_LOSS, SelTriggerPrice: 0, SelOperation: 'SELL' }, { TriggerPrice: 'TSVK66 & TSVK73' }],
    ['nse', { ...STOP_LOSS, SelValidity: 'IOC' }, { Validity: 'TSVK80' }],
    ['nseFuture', { ...STOP_LOSS, SelValidity: 'IOC' }, {}],
    ['bse', { ...STOP_LOSS, SelValidity: 'IOC' }, {}],
    ['mseCurrency', { ...STOP_LOSS, SelValidity: 'IOC' }, { Validity: 'TSVK80' }],
    ['nseCurrency', { ...STOP_LOSS, SelValidity: 'IOC' }, {}],
    ['nsel', { ...STOP_LOSS, SelValidity: 'FillOrKill' }, { Validity: 'TSVK81' }],
  ]);
});

describe('validity', () => {
  judges([
    ['nse', { SelOrderTypes: 'CA' }, { OrderType2: 'TSVK75' }],
    [
      'nse',
      { SelValidity: 'GTD1', IsGTD: true, SelDay: 0 },
      { GTD: 'GTD Order with Today’s Date is not Allowed' },
    ],
    [
      'bse',
      { SelValidity: 'GTD1', ModifyFlag: true, SelDay: 5 },
      { GTD: 'Normal Order to GTD Modification is not Allowed' },
    ],
    ['bse', { SelValidity: 'IOC', ModifyFlag: true, IsGTD: true }, { GTD: 'Validity cannot be IOC' }],
    ['nse', { SelValidity: 'GTD1', IsGTD: true, ModifyFlag: true, SelDay: 5 }, {}],
    ['dse', { SelValidity: 'GTD' }, { Days: 'TSVK77' }],
    ['dse', { SelValidity: 'GTD', SelDay: 12 }, {}],
    ['ucx', { SelValidity: 'GTD', SelDay: '8' }, { Days1: 'Days 1 to 7', Days: 'TSVK78' }],
    ['ucx', { SelValidity: 'GTD', SelDay: 30 }, {}],
    ['ucx', { SelValidity: 'GTD', SelDay: '7' }, {}],
    ['mseCurrency', { SelValidity: 'GTD' }, { Days: 'TSVK77' }],
    ['mseCurrency', { SelValidity: 'GTD', SelDay: 20 }, {}],
    ['mseCurrency', { SelValidity: 'GTD', SelDay: 21 }, { Days: 'Days 1 to 20' }],
    ['bseCurrency', { SelValidity: 'GTD', SelDay: 0 }, { Days: 'Days 1 to 20' }],
    [
      'mseCurrency',
      { SelValidity: 'GTD', SelDay: 3, SelExpire: '07JUN2024' },
      { Days: 'Value of Days should be 0' },
    ],
    ['mseCurrency', { SelValidity: 'GTD', SelDay: 99, SelExpire: 'NA' }, {}],
  ]);
});

describe('auctions and offers for sale', () => {
  const band = { SelPrice: '94.95', FloorPrice: '95', CapPrice: '100.00' };
  judges([
    [
      'nselAuction',
      { SelInstrument: 'AUCBI', SelValidity: 'DAY', SelPrice: 0 },
      { Validity: 'TSVK83', OrderSideList: 'TSVK84', Price: 'TSVK86' },
    ],
    ['nselAuction', { SelInstrument: 'AUCSO', SelOperation: 'SELL' }, { OrderSideList: 'TSVK85' }],
    [
      'mcx',
      { SelInstrument: 'AUCTSO', SelExpire: '', ...STOP_LOSS },
      { OrderType: 'TSVK82', Validity: 'TSVK83' },
    ],
    ['ots', { SelOperation: 'SELL' }, { Symbol: 'Sell order not allowed for this segment' }],
    ['ots', band, { Price: 'Kindly enter price between 95.00 and 100.00' }],
    ['ots', { ...band, SelPrice: 95 }, {}],
    ['ots', { ...band, SelPrice: '100.00' }, {}],
    ['ots', { ...band, CapPrice: '0' }, { Price: 'Kindly enter price above 95.00' }],
    ['ots', { ...band, FloorPrice: '0', SelPrice: '100.05' }, { Price: 'Kindly enter price below 100.00' }],
    [
      'ots',
      { SelPrice: '', hasCutOff: true, IsCutOffAllowed: 1 },
      {
        Price:
          'Kindly enter a valid Price or select cut Off option for Market/Cut-Off Order & Market orders allowed only for CutOff',
      },
    ],
    ['ots', { SelPrice: '', hasCutOff: true, IsCutOffAllowed: 1, ChkCutOff: true }, {}],
    [
      'ots',
      { SelPrice: '', ChkCutOff: true, SelSeries: 'is' },
      { Price: 'Market order not allowed for this series' },
    ],
    ['ots', { SelSeries: 'rs' }, {}],
    ['ots', { hasCutOff: true, IsCutOffAllowed: 1 }, {}],
    ['ots', { SelPrice: '', hasCutOff: true }, { Price: 'Market orders allowed only for CutOff' }],
  ]);

  test('institutions may not bid in the retail series', () => {
    Global.User.QuarnCategory = 5;
    expect(errors(...orderOn('ots', { SelSeries: 'rs' }))).toEqual([
      ['Series', 'RS series not allowed for this client'],
    ]);
  });
});

describe('second legs', () => {
  const modified = { ModifyFlag: true, BOModifyTerms: 0 };
  const regular: Changes = { MPOrderType: 'RL', MPPrice: '', MPTriggerPrice: '' };
  judges([
    [
      'nse',
      { ...BRACKET, MPPrice: '.', ProfitOrderPrice: 'x' },
      { Price: 'Please enter Limit Price.', ProfitOrderPrice: 'Please enter Limit Price.' },
    ],
    [
      'nse',
      { ...BRACKET, MPPrice: '89.00', MPTriggerPrice: '89.50' },
      { Price: 'SL Price 360', TriggerPrice: 'TSVK217' },
    ],
    ['nse', { ...MARGIN_PLUS, MPPrice: '95.123' }, { Price: 'Price 358 2 & Price 359 5TSVK63' }],
    ['mseCurrency', { ...MARGIN_PLUS, MPPrice: '95.0001' }, { Price: 'Price 359 0.0025' }],
    ['nse', { ...MARGIN_PLUS, MPPrice: '', MPTradingAllowed: 1 }, { Price: 'TSVK347' }],
    ['nse', { ...MARGIN_PLUS, MPTradingAllowed: 3 }, { Price: 'TSVK348' }],
    ['nse', { ...MARGIN_PLUS, MPLimitPriceLowRange: '', MPLimitPriceHighRange: '' }, {}],
    ['ucx', { ...MARGIN_PLUS, MPLimitPriceLowRange: '', MPLimitPriceHighRange: '' }, { Price: 'Price 360' }],
    ['nse', { ...BRACKET, MPTriggerPrice: '' }, { TriggerPrice: 'TSVK66' }],
    ['nse', { ...BRACKET, MPTriggerPrice: '94.00' }, { TriggerPrice: 'TSVK70' }],
    ['nse', { ...MARGIN_PLUS, SelOperation: 'SELL' }, { TriggerPrice: 'TSVK72' }],
    ['nse', { ...MARGIN_PLUS, MPTriggerPrice: '96.123' }, { TriggerPrice: 'TSVK68 & TSVK695TSVK63' }],
    ['nsel', { ...BRACKET, MPTriggerPrice: '100.00' }, { TriggerPrice: 'Trigger Price 363' }],
    ['nsel', { ...BRACKET, SelPrice: 0, MPTriggerPrice: '100.50' }, { TriggerPrice: 'Trigger Price 364' }],
    ['nse', { ...BRACKET, ProfitOrderPrice: '100.00' }, { ProfitOrderPrice: 'Profit Order Price 365' }],
    [
      'nse',
      { ...BRACKET, SelPrice: 0, ProfitOrderPrice: '100.00' },
      { ProfitOrderPrice: 'Profit Order Price 366' },
    ],
    ['mse', { ...BRACKET, ProfitOrderPrice: undefined }, { ProfitOrderPrice: 'Profit Order Price 357' }],
    ['nse', { ...BRACKET, ...modified }, { Price: 'TSVK375' }],
    ['nmce', { ...BRACKET, ...modified }, {}],
    ['nse', { ...BRACKET, TrailingSL: true, SLJumpPrice: 2, LTPJumpPrice: 1 }, {}],
    ['nse', { ...BRACKET, TrailingSL: true, SLJumpPrice: '' }, { SLJumpPrice: 'SL Jump Price 357' }],
    [
      'nse',
      { ...MARGIN_PLUS, ...regular, SelValidity: 'IOC' },
      { Validity2: 'MARGINPLUS 76', Validity: 'TSVK218' },
    ],
    ['nse', { ...MARGIN_PLUS, ...regular, SelValidity: 'EOSESS' }, { Validity2: 'MARGINPLUS 76' }],
    ['bse', { ...BRACKET, ...regular, SelValidity: 'EOTODY' }, {}],
    [
      'nse',
      { ...MARGIN_PLUS, ...regular, MPPrice: 101 },
      { Price: 'RL Limit order not allowed for Margin Plus' },
    ],
    ['nse', { ...BRACKET, MPSuccessFailure: false }, { OrderEntry: 'BRACKET ORDER 374' }],
    ['nseOption', { ...MARGIN_PLUS, MPSuccessFailure: false }, { OrderEntry: 'TSVK219' }],
    ['nse', { ...MARGIN_PLUS, ...regular, ...STOP_LOSS, SelTriggerPrice: 99 }, { TriggerPrice: 'TSVK70' }],
    [
      'nse',
      { ...MARGIN_PLUS, ...regular, ...STOP_LOSS, SelPrice: 0, SelOperation: 'SELL' },
      { TriggerPrice: 'TSVK72' },
    ],
  ]);

  test('a trailing stop loss jumps no further than the market', () => {
    Global.User.IsJumpBothLTPAndTrigPrice = true;
    const trailing = { ...BRACKET, TrailingSL: true, SLJumpPrice: 2 };
    expect(errors(...orderOn('nse', { ...trailing, LTPJumpPrice: 1 }))).toEqual([['SLJumpPrice', 'TSVK361']]);
    expect(errors(...orderOn('nse', { ...trailing, LTPJumpPrice: 2 }))).toEqual([]);
    expect(errors(...orderOn('nse', { ...trailing, LTPJumpPrice: '.' }))).toEqual([
      ['LTPJumpPrice', 'Please enter Limit Price.'],
    ]);
  });
});

describe('sessions', () => {
  judges([
    ['nse', { ...MARGIN_PLUS, SelSeries: 'sm' }, { ProductType: 'MARGINPLUS 88' }],
    ['bse', { ...MARGIN_PLUS, MarketStatus: 'AMO' }, { ProductType: 'MARGINPLUS 93' }],
    ['nse', { SelProduct: 'MTF', MarketStatus: 'AMO' }, { ProductType: 'TSVK91' }],
    ['nse', { SelProduct: 'PTST', MarketStatus: 'AMO' }, { ProductType: 'TSVK92' }],
    ['mse', { SelProduct: 'MTF', MarketStatus: 'AMO' }, {}],
    ['nse', { ...BRACKET, MarketStatus: 'Pre Open' }, { ProductType: 'Order not allowed in this session' }],
  ]);

  const inSession = (market: Market, order: Changes, prepare: (rules: ExchangeRules) => void) =>
    errors(...orderOn(market, order), prepare);
  /** Everything that a pre-open session may mind. */
  const unfit: Changes = {
    ...MARGIN_PLUS,
    SelOrderTypes: 'SL',
    SelPrice: 0,
    SelDiscQty: 50,
    SelValidity: 'EOSESS',
  };

  test('the special pre-open of NSE takes day orders with a limit, in full sight', () => {
    const flag = (value: string) => (rules: ExchangeRules) => rules.PopulateMarketStatus('1', '6', value, '');
    expect(inSession('nse', { ...unfit, SPOS: '1' }, flag('1'))).toEqual([
      ['OrderType', 'TSVK315'],
      ['Validity', 'TSVK314'],
      ['Price', 'TSVK313'],
      ['DiscQty', 'TSVK312'],
      ['ProductType', 'TSVK308'],
    ]);
    expect(inSession('nse', { ...unfit, SPOS: '1' }, flag('2'))).toEqual([]);
    expect(inSession('nse', { ...unfit, SPOS: '0' }, flag('1'))).toEqual([]);
  });

  test('both pre-open sessions of MCX-SX mind the same; only the special one needs a price', () => {
    const status = (text: string) => (rules: ExchangeRules) => rules.SetSPOSStatus!(text);
    const [stopLoss, part, product, validity] = [
      ['OrderType', 'TSVK307'],
      ['DiscQty', 'TSVK311'],
      ['ProductType', 'TSVK308'],
      ['Validity', 'TSVK309'],
    ];
    const special = [stopLoss, product, part, validity, ['Price', 'TSVK310']];
    expect(inSession('mse', { ...unfit, POS: '1' }, status('Pre Open'))).toEqual([
      stopLoss,
      part,
      product,
      validity,
    ]);
    expect(inSession('mse', { ...unfit, SPOS: '1' }, status('SPOS Open'))).toEqual(special);
    expect(inSession('mse', { ...unfit, POS: '1' }, status('SPOS Open'))).toEqual([]);
    expect(inSession('mse', { SPOS: '1', SelValidity: 'EOS' }, status('SPOS Open'))).toEqual([]);
  });

  test('the broker limits the protection of MCX-SX orders at market', () => {
    Global.User.MarketProtPercList.Add(512, '250');
    const refused = [['ProtPerc', 'TSVK3522.5 %']];
    expect(errors(...orderOn('mse', { SelPrice: 0, SelProdPer: '3.00' }))).toEqual(refused);
    expect(errors(...orderOn('mse', { SelPrice: 0, SelProdPer: '2.50' }))).toEqual([]);
    expect(errors(...orderOn('mse', { SelProdPer: '3.00' }))).toEqual([]);
    expect(errors(...orderOn('mse', { ...BRACKET, MPPrice: '', SelProdPer: '3.00' }))).toEqual(refused);
  });
});

test('an empty form names every field that is missing', () => {
  const missing = { Symbol: 'TSVK26', ProductType1: 'Product not allowed.' };
  const lots = { Quantity: 'TSVK44Lot.TSVK45' };
  expect(errors('NSE', {})).toEqual(
    Object.entries({ ...missing, MarketLot: 'Market Lot cannot be empty', ...lots }),
  );
  for (const exchange of ['MSE', 'NSEL', 'BSECDS', 'BFX'])
    expect(errors(exchange, {})).toEqual(Object.entries({ ...missing, ...lots }));
});

test('products are known by the names that the login gave them', () => {
  Constants.C_S_PRODUCTTYPE_BRACKET_ORDER_TXT = 'COVER';
  expect(errors(...orderOn('nse', { ...BRACKET, SelProduct: 'COVER', MPSuccessFailure: false }))).toEqual([
    ['OrderEntry', 'COVER 374'],
  ]);
  expect(errors(...orderOn('nse', { ...BRACKET, MPSuccessFailure: false }))).toEqual([]);
});

test('a check that breaks off lets no order pass', () => {
  const details = orderDetails(orderOn('nse', {})[1]);
  Object.defineProperty(details.items, 'SelPrice', {
    get: () => {
      throw new Error('broken');
    },
  });
  expect(rulesOf('NSE').ValidateOrder(details)).toBe(true);
  expect(Global.Validations.GetErrorMessage()).toContain('could not be checked');
  expect(takeFailures()).toEqual([
    { message: 'Exception: broken', operation: 'ValidateOrder', source: 'NSE' },
  ]);
});
