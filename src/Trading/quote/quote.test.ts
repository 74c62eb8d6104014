import { expect, onTestFinished, test, vi } from 'vitest';
import { Global } from '../../Common/Global';
import { readNumber } from '../../Common/numbers';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { fn_BestFiveResponse } from '../../communicator/records';
import type { ScreenScope } from '../../framework/types';
import { marketData } from '../../Services/marketData';
import { openOrderDesk } from '../order/fixture';
import { DerivativesPicker } from './contractPicker';
import { Counterparts } from './counterparts';
import { QuoteFigures } from './figures';
import { ScripInformation } from './information';
import { fn_BestFiveModel } from './model';
import { type QuotedScrip, readQuotedScrip } from './scripRecord';
import { sectionsOf } from './sections';

const desk = openOrderDesk();

const share = () => {
  const { token, symbol } = desk.scrip({ segment: 1, symbol: 'ABCIND' });
  return readQuotedScrip(`${token}|${symbol}||||EQ|EQUITIES||1|5|100||||0`, 1)!;
};

test.each([
  ['A share that names no company', 'EQUITIES', '', undefined, undefined],
  ['A share that names one', 'EQUITIES', '|476', '476', undefined],
  ['A contract that names none', 'FUTSTK', '', undefined, ''],
  ['A contract that names one', 'FUTSTK', '|476', undefined, '476'],
])('%s', (_, instrument, code, ofShare, ofAsset) => {
  const record = `2005|ABCIND|XX|-1|26MAR2026|XX|${instrument}|Abc|500|5|100|INE1|1001|0|0|0|0|0|0|1||1|1|1|1|2`;
  const scrip = readQuotedScrip(record + code, 2);
  expect(scrip?.ScripDet.CMOTCode).toBe(ofShare);
  expect(scrip?.AssetCMOTCode).toBe(ofAsset);
});

test('A price of last week is not told as one of now because somebody bids today', () => {
  const figures = new QuoteFigures(share());
  const depth = { LTP: '12.35', ClosePrc: '12.35', LTT: '11:20:05 2021-03-05', LUT: '10:32:15 2021-03-10' };
  figures.ProcessBestFiveResponse(Object.assign(new fn_BestFiveResponse(), depth), false);
  expect(figures.timeOfPrice).toBe('05 Mar 11:20');
});

test('Who changes between two exchanges is told of each once, and gets the contracts that were lost before', async () => {
  const { broker } = desk;
  broker.behave('LoadScripExpDateNStrikePriceForApp', { answer: 'error', times: 1 });
  const scope = ScenaGlobal.RootScope.child({ OnScripChanged: () => {} }) as ScreenScope;
  const model = new fn_BestFiveModel(scope, share());
  await expect.poll(() => broker.received('LoadScripExpDateNStrikePriceForApp').length).toBe(1);
  await expect.poll(() => model.Information.state).toBe('shown');
  expect(model.Picker.isExpiryLoaded).toBe(false);
  for (const exchange of ['BSE', 'NSE', 'BSE']) {
    await expect.poll(() => model.Counterparts.ToggleExchangeName(model.UIScripObject)).toBe(exchange);
    await expect.poll(() => broker.received('LoadAppScripDetailsForEQ').length).toBe(1);
    await new Promise((done) => setTimeout(done, 50));
    model.ToggleExchange();
    await expect.poll(() => model.Information.state).toBe('shown');
  }
  expect(model.UIScripObject.ExchangeName).toBe('BSE');
  expect(model.Picker.isExpiryLoaded).toBe(true);
  expect(broker.received('GetSecurityInfoForApps')).toHaveLength(2);
  model.DestroyView();
});

test('An option near the price is proposed, also when that comes later, and not once he has chosen one', async () => {
  const picker = new DerivativesPicker(share(), () => {});
  await expect.poll(() => picker.isExpiryLoaded).toBe(true);
  const chosen = () => picker.ArrStrikePrice.indexOf(picker.SelStkPrice);
  const third = picker.ArrStrikePrice[2]!;
  const price = String(readNumber(third)! + 1);
  picker.choose('options', price);
  expect(chosen()).toBe(2);
  picker.choose('options', '');
  expect(chosen()).toBe(0);
  picker.takePrice(price);
  expect(chosen()).toBe(2);
  picker.choose('options', '');
  picker.SelStkPrice = picker.ArrStrikePrice[4]!;
  picker.takePrice(price);
  expect(chosen()).toBe(4);

  // he has waited long enough, and can go on to what he reads: nothing moves any more
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  picker.choose('options', '');
  expect(picker.isSettling).toBe(true);
  vi.advanceTimersByTime(3000);
  expect(picker.isSettling).toBe(false);
  picker.takePrice(price);
  expect(chosen()).toBe(0);
});

test('From a bond the option near the price of the share of its symbol is proposed', async () => {
  const { broker } = desk;
  const ofSeries = (series: string) => desk.scrip({ segment: 1, symbol: 'LOTUSPHRM', series });
  const { token, symbol, series, isin } = ofSeries('N5');
  const bond = readQuotedScrip(`${token}|${symbol}||||${series}|EQUITIES||1|5|100|${isin}`, 1)!;
  const scope = ScenaGlobal.RootScope.child({ OnScripChanged: () => {} }) as ScreenScope;
  const model = new fn_BestFiveModel(scope, bond);
  onTestFinished(() => model.DestroyView());
  const { Picker } = model;
  await expect.poll(() => Picker.isExpiryLoaded && model.figures.ScripLTP).toBeTruthy();
  model.chooseKind('options');
  await expect.poll(() => Picker.isSettling).toBe(false);
  const price = broker.world.quote(ofSeries('EQ')).last / 100;
  const below = Picker.ArrStrikePrice.map((strike) => readNumber(strike)!).filter((strike) => strike < price);
  expect(readNumber(Picker.SelStkPrice)).toBe(below.at(-1));
});

test.each([
  ['OPTFUT', 'NCDEX', 'FUTCOM', 7],
  ['FUTIDX', 'MCX', 'FUTIDX', 5],
  ['FUTIRC', 'NSE', 'FUTIRC', 13],
  ['FUTIRF', 'MSE', 'FUTIRF', 11],
  ['OPTCUR', 'BSE', 'FUTCUR', 38],
])('From %s on %s the chosen month leads to %s', async (instrument, _, month, segment) => {
  const { token, symbol, expiry, strike, optionType } = desk.scrip({ segment, instrument });
  const record = [token, symbol, optionType, strike, expiry, '', instrument, '', 1, 5, 100].join('|');
  const picker = new DerivativesPicker(readQuotedScrip(record, segment)!, () => {});
  await expect.poll(() => picker.isExpiryLoaded).toBe(true);
  picker.choose('futures', '');
  let found: QuotedScrip | undefined;
  picker.GetScripInfo((contract) => {
    found = contract;
  });
  const wanted = { Symbol: symbol, InstrumentName: month, ExpiryDate: picker.SelExpireDate.toUpperCase() };
  await expect.poll(() => found).toMatchObject(wanted);
});

test('From the share of a third exchange the way back bears its name', () => {
  const sides = new Counterparts();
  const { token, symbol } = desk.scrip({ segment: 3, symbol: 'ABCIND' });
  sides.GetToggleExchangeData(readQuotedScrip(`${token}|${symbol}||||EQ|EQUITIES`, 15)!);
  expect(sides.ToggleExchangeName(readQuotedScrip(`${token}|${symbol}||||A|EQUITIES`, 3)!)).toBe('MSE');
});

test('No exchange leads from a bond to the share of its symbol, which its futures lead to', async () => {
  const { token, symbol, isin } = desk.scrip({ segment: 1, symbol: 'ABCIND' });
  const sides = new Counterparts();
  const bond = readQuotedScrip(`9001|${symbol}||||N5|EQUITIES||1|5|100|INE700P07015`, 1)!;
  sides.GetToggleExchangeData(bond);
  expect(sides.ToggleExchangeName(bond)).toBe('BSE');
  await expect.poll(() => sides.ToggleExchangeName(bond)).toBeUndefined();

  const future = readQuotedScrip(`2005|${symbol}|||26MAR2026||FUTSTK||1|5|100||${token}`, 2)!;
  sides.GetToggleExchangeData(future);
  expect((await sides.other(future))?.ISIN).toBe(isin);
  expect(sides.ToggleExchangeName((await sides.other(future))!)).toBe('BSE');
});

test.each([
  ['ABCIND', 'ABCIND', 1],
  ['KAVERISTL', 'KAVERI', 1],
  ['KAVERI', 'KAVERISTL', 3],
])(
  'Who changes the exchange at once is led there when the answers come, also where the symbol is another one: %s to %s',
  async (symbol, other, segment) => {
    const { token, company, isin } = desk.scrip({ segment, symbol });
    const shown = readQuotedScrip(`${token}|${symbol}||||EQ|EQUITIES||1|5|100|${isin}`, segment)!;
    ScenaGlobal.MarketDataService = marketData as never;
    const sides = new Counterparts();
    sides.GetToggleExchangeData(shown);
    expect((await sides.other(shown, company))?.Symbol).toBe(other);
    expect(sides.ToggleExchangeName((await sides.other(shown))!)).toBe(segment === 1 ? 'NSE' : 'BSE');
  },
);

test('News stand beside a quote where the broker offers them, and only to whom he offers them', () => {
  const { dConfigMaster: settings, User } = Global;
  Global.AccordApiNewsBaseURL = 'https://news.example/';
  const hasNews = () => sectionsOf(share()).some(({ name }) => name === 'News');
  expect(hasNews()).toBe(true);
  User.NewsCategories = '';
  expect(hasNews()).toBe(false);
  Object.assign(User, { QCToken: '' });
  expect(hasNews()).toBe(true);
  settings['CLRA_NEWS_ALLOWED'] = 'OFF';
  expect(hasNews()).toBe(false);
});

test('Headlines of the broker are asked for by the ISIN of a share', async () => {
  const information = new ScripInformation(share(), () => {});
  await expect.poll(() => information.state).toBe('shown');
  expect(await information.GetNewsData()).toMatchObject([{ Headline: expect.any(String) }]);
  const [call] = desk.broker.received('GetNewsData');
  expect(call?.fields).toMatchObject({ 426: information.security?.ISIN, 424: Global.User.NewsCategories });
});
