import { beforeEach, expect, test } from 'vitest';
import { readMoment } from '../../Common/dates';
import { Global } from '../../Common/Global';
import { useDevice } from '../../device';
import { FakeDevice } from '../../device/fake';
import { fn_Scrip } from '../../Trading/scrips/scrip';
import { fn_MWData } from '../../Trading/watchlist/priceRows';
import { priceText } from './figures';
import { askQuote, type VendorScrip } from './quotes';

test.each([
  ['1,234.50', 2, '1234.50'],
  ['12,34,567.891 Cr', 2, '1234567.89'],
  [' ', 4, '0.0000'],
  [undefined, 2, '0.00'],
  [72.1, 4, '72.1000'],
  ['-0.5', 2, '-0.50'],
  ['N.A.', 2, ''],
])('A price written as %s', (value, decimals, text) => {
  expect(priceText(value, decimals)).toBe(text);
});

test.each([
  ['2018-11-07T14:05:09.123', new Date(2018, 10, 7, 14, 5, 9)],
  ['2018-11-07 14:05', new Date(2018, 10, 7, 14, 5)],
  ['07-Nov-2018', new Date(2018, 10, 7)],
  ['7 November 2018 14:05:09', new Date(2018, 10, 7, 14, 5, 9)],
  ['07-Foo-2018', undefined],
  ['yesterday', undefined],
])('A date written as %s', (text, date) => {
  expect(readMoment(text)).toEqual(date);
});

const phone = new FakeDevice();
let asked = '';
let reply: unknown;

beforeEach(() => {
  phone.get = async (address) => {
    asked = address;
    return { status: 200, content: reply };
  };
  useDevice(phone);
  Global.CMOTApiBaseURL = Global.CMOTApiURLSuffix = Global.AccordApiURLSuffix = '';
  Global.CMOTApiBaseURL = Global.AccordApiDERVBaseURL = Global.AccordApiCompanyBaseURL = '/';
  Global.AccordApiCOMMBaseURL = '/';
});

const contract = (MktSegId: number, InstrumentName: string, StrikePrice = 'NA'): VendorScrip => ({
  MktSegId,
  scrip: { InstrumentName, Symbol: 'M&M', ExpiryDate: '28MAR2024', StrikePrice, OptionType: 'CE' },
});

test.each<[why: string, 'cmots' | 'accord', VendorScrip, path: string]>([
  ['a share of BSE', 'cmots', { MktSegId: 3, CMOTCode: '476' }, '/Get-Quote-Details/bse/476'],
  ['an index', 'cmots', { MktSegId: 1, CMOTIndexCode: '20' }, '/Index-Details/nse/20'],
  ['a stock future', 'cmots', contract(2, 'FUTSTK'), '/FNO-Get-Quotes/futstk/m%26m/28MAR2024/XX/0'],
  ['an option', 'cmots', contract(2, 'OPTSTK', '150.5'), '/FNO-Get-Quotes/optstk/m%26m/28MAR2024/CE/150.5'],
  ['a commodity', 'cmots', contract(5, 'FUTCOM'), '/Commodity-GetQuotes/mcx/M%26M/28MAR2024'],
  ['a currency', 'cmots', contract(13, 'FUTCUR'), '/Currency-Get-Quotes/futcur/m%26m/28MAR2024/-/-/-'],
  [
    'a currency option',
    'cmots',
    contract(13, 'OPTCUR', '83.2500'),
    '/Currency-Get-Quotes/optcur/m%26m/28MAR2024/83.2500/CE/-',
  ],
  [
    'a future of the other',
    'accord',
    contract(2, 'FUTSTK'),
    '/GetQuotes?&InstName=FUTSTK&Symbol=M%26M&ExpDate=2024.03.28&OptType=&StkPrice=',
  ],
  [
    'a commodity of the other',
    'accord',
    contract(7, 'FUTCOM'),
    '/GetQuotes_Live?&Exch=NCDEX&Cat=&Symbol=M%26M&ExpDate=2024.03.28',
  ],
])('The price of %s', async (_, vendor, scrip, path) => {
  reply = {};
  expect(await askQuote[vendor](scrip)).toBeUndefined();
  expect(asked).toBe(path);
});

test('A share has the price of its own exchange, in the form of the live channel', async () => {
  const bse = { EXCHANGE: 'BSE', CLOSE: '1,234.5', PREV_CLOSE: '1200', updtime: '2024-03-28 15:29:59' };
  reply = { Table: [{ EXCHANGE: 'NSE', CLOSE: '1' }, bse] };
  const quote = await askQuote.accord({ MktSegId: 3, FINCode: '7' });
  expect(quote).toMatchObject({
    LTP: '1234.50',
    ClosePrice: '1200.00',
    LUT: '28032024 152959',
    PriceFormat: 2,
  });
});

test.each([
  ['07-Nov-2018', '07-11-2018'],
  ['2018-11-07T00:00:00', '07-11-2018'],
  ['07-Nov-2018 23:29:59', '07112018 232959'],
  ['15:21:54', '15:21:54'],
])('A price of %s claims no more than that', async (Traddate, LUT) => {
  reply = { Table: [{ Traddate, ltp: '100' }] };
  expect(await askQuote.accord(contract(5, 'FUTCOM'))).toMatchObject({ LUT });
});

test('What was listed today has not gained its whole price', async () => {
  reply = {
    response: { data: { getquotedetailslist: { getquotedetails: { Price: '120', OldPrice: '0' } } } },
  };
  const row = new fn_MWData(new fn_Scrip());
  row.take((await askQuote.cmots({ MktSegId: 1, CMOTCode: 7 }))!);
  expect(row).toMatchObject({ LTP: '120.00', NetChangeInRs: '0.00', PercChngDataTrend: 'mwgridnochg' });
});

test.each([
  { Price: '-' },
  { Price: '-', OldPrice: '95' },
  { Price: '', OldPrice: '' },
  {
    Volume: '7',
  },
])('A row without a price is none: %j', async (getquotedetails) => {
  reply = { response: { data: { getquotedetailslist: { getquotedetails } } } };
  expect(await askQuote.cmots({ MktSegId: 1, CMOTCode: 7 })).toBeUndefined();
});
