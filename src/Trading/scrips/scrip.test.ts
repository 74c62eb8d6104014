import { expect, test } from 'vitest';
import { takeFailures } from '../../../tests/setup';
import { TradingGlobal } from '../tradingMethods';
import { contractInWords } from './contractNames';
import { ConvertToMappedSegmentMobile, FormatScripDescMktInquiry, type ScripFields } from './descriptions';
import { ConvertToReWithPrice } from './prices';
import { fn_Scrip, sameScrip, scripKey } from './scrip';
import { GetExpiryDate, GetInstrName, GetOptionType, GetSeries, GetStrikePrice } from './scripFields';
import { GetExchangeName } from './segments';

const { ConvertScripDetailStringToObj, FormatScripDescForMW, FormatScripDisplayName, GetScripDescForMW } =
  TradingGlobal.TradingMethods;

test('scrips are told apart by segment and token, however they arrived', () => {
  const reliance = scripKey('1', 2885);
  expect(reliance).toEqual({ IsGlobal: '0', MktSegId: 1, Token: '2885', MapMktSegId: 1 });
  expect(sameScrip(reliance, { MktSegId: '1', Token: 2885 })).toBe(true);
  expect(sameScrip(reliance, scripKey(3, 2885))).toBe(false);
});

test('the compiler refuses a segment by its other id, and rupees for paise', () => {
  const { MktSegId, MapMktSegId } = scripKey(3, 500325);
  expect(GetExchangeName(MktSegId)).toBe('BSE');
  // @ts-expect-error
  expect(GetExchangeName(MapMktSegId)).toBe('NCDEX');
  const strike = ConvertToReWithPrice('125000');
  expect(strike).toBe('1250.00');
  // @ts-expect-error
  expect(ConvertToReWithPrice(strike)).toBe('12.50');
});

test.each([
  [1, 'EQ', 'LOTUSPHRM'],
  [1, 'N5', 'LOTUSPHRM N5'],
  [1, 'XX', 'LOTUSPHRM'],
  [3, 'A', 'LOTUSPHRM'],
])('a share on %i in the series %s is called %s in a sentence', (segment, Series, name) => {
  const scrip = Object.assign(new fn_Scrip(), { ScripDet: scripKey(segment, 1), Series });
  expect(contractInWords(Object.assign(scrip, { DisplaySymbol: 'LOTUSPHRM' }))).toBe(name);
});

test.each([
  ['', 1, 'EQUITIES'],
  [' COM ', 257, 'COM'],
  ['COM', '128', 'SPOT'],
  ['com', 128, 'COM'],
  ['FUTSTK', 512, 'EQUITIES'],
  [' futidx ', undefined, 'FUTIDX'],
])('instrument %j on %s is %j', (instrument, segment, shown) => {
  expect(GetInstrName(instrument, segment)).toBe(shown);
});

test.each([
  ['BE', 257, 'EQ'],
  ['XX', 1, 'NA'],
  [undefined, 1, 'NA'],
  [' EQ ', 1, 'EQ'],
  ['EQ', '521', ''],
  ['XX', 521, 'NA'],
])('series %j on %s is %j', (series, segment, shown) => {
  expect(GetSeries(series, segment)).toBe(shown);
});

test.each([
  ['26Sep2019', 2, 'FUTIDX', '26SEP2019'],
  ['01Jan1980', 2, 'FUTIDX', 'NA'],
  ['01JAN1980', 2, 'FUTIDX', '01JAN1980'],
  ['01 Jan2020', 2, 'FUTIDX', 'NA'],
  ['0', 2, 'FUTIDX', 'NA'],
  ['26Sep2019', 256, 'SPTCOM', 'NA'],
  ['26Sep2019', 256, 'FUTCOM', '26SEP2019'],
  ['26Sep2019', 8192, '', 'NA'],
])('expiry %j on %s of %j is %j', (expiry, segment, instrument, shown) => {
  expect(GetExpiryDate(expiry, segment, instrument)).toBe(shown);
});

test.each([
  [' 0 ', 2, 'OPTIDX', undefined, 'NA'],
  ['0.00', 2, 'OPTIDX', undefined, 'NA'],
  ['-1', 2, 'OPTIDX', undefined, 'NA'],
  ['0.0', 2, 'OPTIDX', undefined, '0.0'],
  ['15000', 1024, 'OPTCUR', undefined, '1.5000'],
  ['15000', 1024, 'FUTCUR', undefined, '150.00'],
  ['15000', undefined, undefined, undefined, '150.00'],
  ['725000', 2048, 'OPTCUR', '10000', '72.5000'],
  // most books give no locator
  ['725000000', 2048, 'OPTCUR', undefined, '72.5000'],
])('strike %j on %s of %s by %s is %j', (strike, segment, instrument, locator, shown) => {
  expect(GetStrikePrice(strike, segment, instrument, locator)).toBe(shown);
});

test('option types keep their case', () => {
  expect(['', 'XX', ' ', ' ce '].map((type) => GetOptionType(type))).toEqual(['NA', 'NA', '', 'ce']);
});

function scrip(segment: number, fields: Partial<fn_Scrip>): fn_Scrip {
  return Object.assign(new fn_Scrip(), { ScripDet: scripKey(segment, 1), ExchangeName: 'NSE' }, fields);
}

const share = { Symbol: 'RELIANCE', Series: 'EQ', InstrumentName: 'EQUITIES', ExpiryDate: 'NA' };
const future = { Symbol: 'NIFTY', InstrumentName: 'FUTIDX', ExpiryDate: '26SEP2019', Series: 'XX' };
const option = { ...future, InstrumentName: 'OPTIDX', StrikePrice: '11000.00', OptionType: 'CE' };

test.each([
  [1, share, 'RELIANCE     EQ NSE', 'RELIANCE    EQ NSE'],
  [2, future, 'NIFTY  26SEP2019    NSE', 'NIFTY 26SEP2019    NSE'],
  [2, option, 'NIFTY  26SEP2019 11000.00 CE  NSE', 'NIFTY 26SEP2019 11000.00 CE  NSE'],
  [5, { ...future, InstrumentName: 'FUTCOM' }, 'NIFTY  26SEP2019    COM MCX', 'NIFTY 26SEP2019    COM MCX'],
  [18, { ...future, InstrumentName: 'AUCBI' }, 'NIFTY  26SEP2019    AB NMCE', 'NIFTY 26SEP2019    AB NMCE'],
  [7, { ...future, InstrumentName: 'COMDTY' }, 'NIFTY      COMDTY NDX', 'NIFTY     COMDTY NCDEX'],
  [12, share, 'RELIANCE      CUR MSX', 'RELIANCE     CUR MSE'],
  [14, share, 'RELIANCE      NSECDS', 'RELIANCE     NSECDS'],
  [19, future, 'NIFTY  26SEP2019    ', 'NIFTY 26SEP2019    UCX'],
  [1, { ...share, Symbol: 'A,B' }, 'A B     EQ NSE', 'A B    EQ NSE'],
])('describes a scrip of segment %s in one line', (segment, fields, long, short) => {
  expect(FormatScripDescForMW(scrip(segment, fields))).toBe(long);
  expect(GetScripDescForMW(scrip(segment, fields))).toBe(short);
});

test('a spread is known by its own name', () => {
  const spread = { ...future, SecurityDesc: 'NIFTY SEP-OCT', Spread: '1' };
  expect(FormatScripDescForMW(scrip(2, spread))).toBe('NIFTY SEP-OCT 26SEP2019');
});

test('a combined position is described without a scrip key', () => {
  const row: ScripFields = {
    MktSegId: '2',
    Symbol: 'NIFTY',
    InstrumentName: 'FUTIDX',
    ExpiryDate: '26SEP2019',
  };
  expect(FormatScripDescForMW(row)).toBe('NIFTY 26SEP2019    NSE');
  expect(row.DisplayExchange).toBe('FO');
});

test('a record without instrument is logged and has no description', () => {
  expect(GetScripDescForMW({ ScripDet: { MktSegId: 1 } } as fn_Scrip)).toBe('');
  expect(takeFailures()).toMatchObject([{ operation: 'GetScripDescForMW', source: 'tr_TradingMethods' }]);
});

test('the header of a scrip', () => {
  expect(FormatScripDisplayName(scrip(2, option))).toMatchObject({
    DisplaySymbol: 'NIFTY',
    DisplayInstrument: '',
    DisplayExchange: 'FO',
    DisplayExpiryDate: "26 SEP'19",
    DisplayStrikePrice: '11000.00',
    DisplayOptionType: 'CE',
    ExchangeColorCss: 'nse',
  });
  expect(FormatScripDisplayName(scrip(3, share))).toMatchObject({
    DisplayExchange: 'NSE',
    DisplayExpiryDate: '',
    ExchangeColorCss: 'bse',
  });
});

test.each([
  [1, share, 'RELIANCE EQ', 'N E EQ RELIANCE'],
  [2, option, 'NIFTY 26SEP2019 11000.00  CE', 'N O IDX XX NIFTY 26SEP2019 11000.00 CE'],
  [4, future, 'NIFTY 26SEP2019', 'B F IDX XX NIFTY 26SEP2019'],
  [13, { ...future, InstrumentName: 'FUTCUR' }, 'FUTCUR NIFTY 26SEP2019', 'NSECDS F CUR XX NIFTY 26SEP2019'],
  [99, share, 'NSE EQUITIES RELIANCE', ' EQ RELIANCE'],
])('short texts of a scrip of segment %s', (segment, fields, inquiry, short) => {
  expect(FormatScripDescMktInquiry(scrip(segment, fields))).toBe(inquiry);
  expect(ConvertToMappedSegmentMobile(scrip(segment, fields))).toBe(short);
});

const DETAILS =
  '1=2$7=35012$31=NIFTY$31=BANKNIFTY$32=XX$43=OPTIDX$33=26Sep2019$34=1100000$35=CE$47=75$48=5$399=0$5049=26000$477=1$503=2';

test('a scrip detail text becomes a scrip record', () => {
  expect(ConvertScripDetailStringToObj(DETAILS)).toMatchObject({
    ScripDet: { MktSegId: 2, MapMktSegId: 2, Token: '35012' },
    ExchangeName: 'NSE',
    Symbol: 'NIFTY',
    Series: 'NA',
    InstrumentName: 'OPTIDX',
    ExpiryDate: '26SEP2019',
    StrikePrice: '11000.00',
    OptionType: 'CE',
    MarketLot: '75',
    DecimalLocator: '100',
    AssetToken: '26000',
    POS: '1',
    ControlType: '2',
    MWSecurityDesc: 'NIFTY 26SEP2019 11000.00 CE  NSE',
  });
});

test('a currency option without locator is scaled as its segment is', () => {
  const details = '1=13$7=1$31=USDINR$43=OPTCUR$33=26Sep2019$34=725000000$35=CE$399=0';
  expect(ConvertScripDetailStringToObj(details)?.StrikePrice).toBe('72.5000');
});

test('an expired scrip and one without instrument give nothing', () => {
  expect(ConvertScripDetailStringToObj(`${DETAILS}$701=1`)).toBeUndefined();
  expect(ConvertScripDetailStringToObj('1=2$7=35012$34=0')).toBeUndefined();
  expect(takeFailures()).toHaveLength(1);
});
