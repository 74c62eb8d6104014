import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { clients } from '../../../practice/clients';
import type { Books } from '../../../practice/orders/books';
import { delivers } from '../../../practice/orders/settlement';
import { seededRandom } from '../../../practice/random';
import type { Scrip } from '../../../practice/types';
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { settings } from '../../Common/settings';
import { device } from '../../device';
import type { ScreenScope } from '../../framework/types';
import { askBalanceTable, WITHDRAWAL } from '../../PaymentGateway/balances';
import { askFundsSummary } from '../funds/fundsSummary';
import { GetProductTypeValue } from '../known/orderCodes';
import { DAILY, EXPIRY, type PositionType } from '../known/readPositions';
import { openOrderDesk } from '../order/fixture';
import { fn_NetPosModel } from '../positions/netPositions';
import { fn_LedgerReport } from '../reports/ledger';
import { fn_GlobalReports, type ReportKind } from '../reports/profitAndLoss';
import type { fn_HoldingViewViewModel } from './holdings';
import { fn_MyPortfolioModel } from './portfolio';
import { fn_StockViewViewModel } from './stockView';

const desk = openOrderDesk();
beforeAll(() => {
  desk.broker.world.configuration['AUTOREFRESH_TIMER_VALUE'] = '20';
});
const DAY_MS = 24 * 60 * 60 * 1000;

/** A share and its bond have one symbol, and another share has two. */
const SHARES: Partial<Scrip>[] = [
  { symbol: 'ABCIND' },
  { symbol: 'LOTUSPHRM', series: 'EQ' },
  { symbol: 'LOTUSPHRM', series: 'N5' },
  { symbol: 'KAVERISTL' },
  { symbol: 'NOVASOFT' },
];
const CONTRACTS: [segment: number, instrument: string, symbol: string][] = [
  [2, 'FUTSTK', 'ABCIND'],
  [2, 'OPTIDX', 'NIFTY'],
  [5, 'FUTCOM', 'NATURALGAS'],
  [5, 'FUTCOM', 'COPPER'],
  [13, 'FUTCUR', 'USDINR'],
];

/** A position on several exchanges has the price of the preferred one: here they are the same. */
function move(scrip: Scrip, random: () => number): number {
  const { world } = desk.broker;
  const price = world.quote(scrip).last + Math.floor(random() * 41 - 20) * scrip.tick;
  const listings = scrip.isin ? world.scrips.filter(({ isin }) => isin === scrip.isin) : [scrip];
  for (const each of listings) world.trade(each, price, scrip.lot);
  return price;
}

/** On that exchange, if it is traded there. */
function listingOf(wanted: Partial<Scrip>, segment: number): Scrip {
  const share = desk.scrip({ segment: 1, instrument: 'EQUITIES', ...wanted });
  const { scrips } = desk.broker.world;
  return scrips.find((each) => each.isin === share.isin && each.segment === segment) ?? share;
}

const contractOf = ([segment, instrument, symbol]: (typeof CONTRACTS)[number]) =>
  desk.scrip({ segment, instrument, symbol });

/** Buys, sells, converts and pays as it comes, on every exchange, while prices move. */
function tradeAtRandom(books: Books, random: () => number): void {
  const upTo = (most: number) => 1 + Math.floor(random() * most);
  const oneOf = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)]!;
  for (let step = 0; step < 30; step++) {
    const scrip = random() < 0.6 ? listingOf(oneOf(SHARES), oneOf([1, 3])) : contractOf(oneOf(CONTRACTS));
    const { segment } = scrip;
    const product = oneOf(segment === 1 || segment === 3 ? ['D', 'D', 'M', 'MF'] : ['D', 'M']);
    const side = random() < 0.5 ? 'B' : 'S';
    const position = books.positions.of(scrip, product);
    const most = delivers(position) && side === 'S' ? books.saleable(scrip) : 40;
    if (most > 0) position.book(side, upTo(most) * (segment === 2 ? scrip.lot : 1), move(scrip, random));
    if (random() < 0.2 && position.today.buyQuantity > 0 && product === 'M')
      books.positions.convert(position, 'D', 'B', upTo(position.today.buyQuantity));
  }
  books.post('Payment from HDFC Bank', upTo(90_000_00));
  books.withdraw(upTo(900_00), 'HDFC Bank');
  books.keep('IPO', upTo(900_00));
}

const paise = (rupees: unknown) => Math.round(Number(String(rupees).replaceAll(',', '')) * 100);
const scope = () => ScenaGlobal.RootScope.child() as unknown as ScreenScope;

async function expectHoldings(books: Books): Promise<void> {
  const { world } = desk.broker;
  const portfolio = new fn_MyPortfolioModel(scope());
  const view = new fn_StockViewViewModel(scope());
  onTestFinished(() => {
    portfolio.fn_DestroyView();
    view.DestroyView();
  });
  portfolio.Load();
  await Promise.all([view.GetStockView(), portfolio.ReloadPortFolio()]);
  expect(portfolio.DPHVModel.isKnown).toBe(true);

  const rowsOf = (model: fn_HoldingViewViewModel | fn_StockViewViewModel) =>
    model.CombineStocks.map((row) => [row.ISIN, row.TotalFree, row.MarketValue, row.PurchaseValue]).sort();
  const held = books.holdings.map(({ scrip, free, cost }) => {
    const value = (free * world.quote(scrip).last) / scrip.locator;
    return [scrip.isin, free, paise(value) / 100, cost === undefined ? undefined : paise(cost) / 100];
  });
  expect(rowsOf(view)).toEqual(held.sort());
  await expect.poll(() => rowsOf(portfolio.DPHVModel), { interval: 5 }).toEqual(held);

  const { Worth, Figures, PortfolioValue } = portfolio;
  const { CurrentValue, PandLValue, TodaysGain } = view.Totals;
  const figures = (value: unknown, gain: unknown, today: unknown) => [value, gain, today].map(paise);
  const told = figures(Figures!.Stocks, Figures!.TotalGainLoss, Figures!.DaysGainLoss);
  expect(figures(Worth!.Stocks, Worth!.TotalGainLoss, Worth!.DaysGainLoss)).toEqual(told);
  expect(figures(CurrentValue, PandLValue, TodaysGain)).toEqual(told);
  expect(paise(PortfolioValue)).toBe(paise(Figures!.PortfolioValue));
}

const add = (sums: Map<string, number>, key: string, gain: number) =>
  sums.set(key, (sums.get(key) ?? 0) + gain);

/** What each position has earned, in paise: of the day, or since it was opened. */
function bookedGains(books: Books, type: PositionType): Map<string, number> {
  const gains = new Map<string, number>();
  for (const { scrip, product, day, whole } of books.positions.all) {
    const { last } = desk.broker.world.quote(scrip);
    add(
      gains,
      `${scrip.company} ${scrip.expiry} ${product}`,
      paise((type === DAILY ? day : whole).profitAt(last)),
    );
  }
  return gains;
}

async function expectPositions(books: Books): Promise<void> {
  for (const type of [DAILY, EXPIRY] as const) {
    const model = new fn_NetPosModel(scope());
    onTestFinished(() => model.DestroyView());
    model.selectedPostype = type;
    await model.Load();
    const shown = () => {
      const gains = new Map<string, number>();
      for (const { ScripDetail, Product_Type, MTM } of model.NpsList) {
        const expiry = ScripDetail.ExpiryDate.replace('NA', '');
        const { MktSegId, Token } = ScripDetail.ScripDet;
        const { company } = desk.broker.world.scrip(MktSegId, Token)!;
        add(gains, `${company} ${expiry} ${GetProductTypeValue(Product_Type)}`, paise(MTM));
      }
      return gains;
    };
    await expect.poll(shown, { interval: 5 }).toEqual(bookedGains(books, type));
  }
}

async function expectFunds(books: Books): Promise<void> {
  const [limit] = (await askFundsSummary())!;
  const [, trading] = (await askBalanceTable(WITHDRAWAL))!.rows;
  const [, ledger, today, kept, free] = trading!.map(paise);
  expect([paise(limit!.amount), free, ledger! + today! - kept!]).toEqual(Array(3).fill(books.available));
}

/** The back office has the books of last night: on the next morning they are those of every other screen. */
async function expectReports(books: Books): Promise<void> {
  const ledger = new fn_LedgerReport(scope());
  await ledger.fetch();
  const own = books.ledger.filter(({ book }) => book === 'equity');
  expect(paise(ledger.account!.value)).toBe(own.reduce((sum, entry) => sum + entry.paise, 0));

  const reportOf = async (kind: ReportKind) => {
    const report = new fn_GlobalReports(scope());
    report.SelectedReport = kind;
    await report.fetch();
    return report;
  };
  const shares = (await reportOf('equity')).shown;
  const { world } = desk.broker;
  const held = books.holdings.filter(({ price }) => price !== undefined);
  expect(
    shares.map((row) => [row.Security, row.NetQty, paise(row.InvestedValue), paise(row.DaysGain)]).sort(),
  ).toEqual(
    held
      .map(({ scrip, total, price }) => {
        const { last, close } = world.quote(scrip);
        return [scrip.symbol, total, paise(total * price!), total * (last - close)];
      })
      .sort(),
  );
  const contracts = [await reportOf('derivatives'), await reportOf('commodity')];
  const today = contracts.reduce((sum, { totals }) => sum + paise(totals.today), 0);
  expect(today).toBe([...bookedGains(books, DAILY).values()].reduce((sum, gain) => sum + gain, 0));
}

test.each([
  [0, 1],
  [2, undefined],
  [8, 3],
] as const)(
  'After random day %i every screen tells what the books hold; preferred: %s',
  async (seed, preferred) => {
    const { broker } = desk;
    clients(broker.world).get('ASHA01')!.preferredCash = preferred;
    // the login has asked already
    Global.IntropSettingDetails = null;
    const books = desk.books.books(broker.world.accounts[0]!);
    Object.assign(settings, { firmNumber: 'EQ01', commodityFirmNumber: 'CO01' });
    Global.BQApiServiceUrl = `${broker.address}/backoffice/`;
    vi.spyOn(device, 'askJson').mockImplementation(async (address, _limit, body) => {
      const answer = await fetch(address, { method: 'POST', body: body! });
      return { status: answer.status, content: await answer.json() };
    });
    // the back office knows no shares that were given to him
    for (const gift of books.stock.filter(({ price }) => price === undefined))
      books.stock.splice(books.stock.indexOf(gift), 1);
    const random = seededRandom(seed);
    tradeAtRandom(books, random);
    await expectHoldings(books);
    await expectPositions(books);
    await expectFunds(books);

    broker.setTime(Date.now() + DAY_MS);
    onTestFinished(() => broker.setTime(null));
    for (const { scrip } of [...books.positions.all, ...books.holdings]) move(scrip, random);
    await expectHoldings(books);
    await expectPositions(books);
    await expectFunds(books);
    await expectReports(books);
  },
);
