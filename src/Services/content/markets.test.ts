import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type PracticeBroker, startBroker } from '../../../practice/broker';
import { indexCode } from '../../../practice/content/movers';
import { refusal, type Scrip } from '../../../practice/types';
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { GetExchangeName, GetMappedMarketSegmentId } from '../../Common/segments';
import { fn_User } from '../../Common/User';
import type { MoversRequest } from '../../communicator/requests';
import { useDevice } from '../../device';
import { FakeDevice } from '../../device/fake';
import { createRootScope } from '../../framework/scope';
import { stopGuestPrices } from '../../Trading/market/guestPrices';
import { tr_IndexViewDetailsModel } from '../../Trading/market/indexDetails';
import { type IndexSelection, indexScrip } from '../../Trading/market/indexRow';
import { fn_MASModel } from '../../Trading/market/mostActive';
import type { MoversKind } from '../../Trading/market/movers';
import type { MarketChoice } from '../../Trading/market/moversRequest';
import { fn_TGLModel } from '../../Trading/market/topGainers';
import { accordMovers } from './accordMovers';
import { countMembers } from './indices';
import { askForMovers } from './movers';
import { configureVendors } from './vendors';

let broker: PracticeBroker;
let keyFolder: string;
const scope = createRootScope((_operation, error) => {
  throw error;
});

beforeAll(async () => {
  keyFolder = mkdtempSync(join(tmpdir(), 'content-'));
  broker = await startBroker({ keyFolder });
  Global.URL_TRADINGWCF = `${broker.address}/TradingJSONWCF.svc/`;
  Global.URL_TESSVALWCF = `${broker.address}/TessvalJSONWCF.svc/`;
});
afterAll(async () => {
  await broker.stop();
  rmSync(keyFolder, { recursive: true });
});

beforeEach(() => {
  const phone = new FakeDevice();
  phone.get = async (address) => {
    const answer = await fetch(address);
    return { status: answer.status, content: await answer.json() };
  };
  useDevice(phone);
  Global.User = new fn_User();
  broker.forget();
  return stopGuestPrices;
});

/** Who of the vendors is there. */
function offer(names: string): void {
  const { configuration } = broker.world;
  for (const name of Object.keys(configuration).filter((each) => /^(CLRA_ACCORD|ZORVA_CMOTS)/.test(each)))
    Global.dConfigMaster[name] = name.startsWith(names)
      ? configuration[name]!.replace('{origin}', broker.address)
      : '';
  configureVendors();
}

type Topic = 'TGLRES' | 'MASRES';
type Send = (topic: Topic) => (request: MoversRequest) => unknown;

/** What a guest's screen of movers lists, where the broker shows him one market. */
async function listsOf(market: MarketChoice, send: Send) {
  ScenaGlobal.MarketDataService = {
    getExchanges: () => [market],
    sendTopGainerLoserRequest: send('TGLRES'),
    sendMostActiveRequest: send('MASRES'),
  } as never;
  const screen = (RequestType: MoversKind) => ({ RequestType, MktSegId: market.MarketSegmentId });
  const models = [
    new fn_TGLModel(scope, screen(1)),
    new fn_TGLModel(scope, screen(2)),
    new fn_MASModel(scope, screen(1)),
    new fn_MASModel(scope, screen(2)),
  ];
  for (const model of models) {
    model.Refresh();
    await vi.waitFor(() => expect(model.state).not.toBe('loading'));
  }
  return models.map(({ list }) => list);
}

const choiceOf = (MarketSegmentId: number, InstrName: string): MarketChoice => ({
  ExchangeDesc: GetExchangeName(MarketSegmentId),
  InstrName,
  MarketSegmentId,
  MappedMarketSegmentId: GetMappedMarketSegmentId(MarketSegmentId),
});

const descending = (values: readonly unknown[]) => [...values].sort((a, b) => Number(b) - Number(a));

test.each([
  [1, 'EQUITIES'],
  [3, 'EQUITIES'],
  [2, 'FUTSTK'],
  [2, 'FUTURES'],
  [5, 'FUTCOM'],
])('The second vendor fills the lists of movers of segment %i, %s', async (segment, instrument) => {
  offer('CLRA_ACCORD');
  const market = choiceOf(segment, instrument);
  const [gainers, losers, byVolume, byValue] = await listsOf(
    market,
    (topic) => (request) => askForMovers(topic, request, market, GetExchangeName(segment), accordMovers),
  );
  const { world } = broker;
  for (const list of [gainers!, losers!, byVolume!, byValue!]) {
    expect(list.length).toBeGreaterThan(3);
    expect(new Set(list.map(({ ScripDetail }) => ScripDetail.ScripDet.Token)).size).toBe(list.length);
    for (const { ScripDetail, LTP, ClosePrice, Volume } of list) {
      const { Symbol: name, ExpiryDate } = ScripDetail;
      const scrip = world.scrips.find(
        (each) =>
          each.segment === segment && each.symbol === name && !each.strike && each.expiry === ExpiryDate,
      )!;
      const { last, close, volume } = world.quote(scrip);
      expect([LTP, ClosePrice, Volume]).toEqual([
        ...[last, close].map((price) => (price / scrip.locator).toFixed(2)),
        String(volume),
      ]);
    }
  }
  const [up, down] = [gainers!, losers!].map((list) => list.map((row) => Number(row.PercNetChangeRaw)));
  expect(up).toEqual(descending(up!));
  expect(down!.toReversed()).toEqual(descending(down!));
  expect(down![0]).toBeLessThan(0);
  expect(up![0]).toBeGreaterThan(0);
  const [volumes, values] = [byVolume!.map(({ Volume }) => Volume), byValue!.map(({ Val }) => Val)];
  expect([volumes, values]).toEqual([descending(volumes), descending(values)]);
  expect(Number(values[0])).toBeGreaterThan(0);
});

test.each([
  ['12', 12],
  ['-1', 10],
])('Whoever asks the second vendor for %s rows gets %i', async (NoOfRecords, count) => {
  offer('CLRA_ACCORD');
  const heard = vi.fn();
  const subscription = Global.pubsub.subscribe('MASRES', heard);
  const request = { NoOfRecords, BroadcastReqType: 1 } as unknown as MoversRequest;
  await askForMovers('MASRES', request, choiceOf(2, 'FUTSTK'), 'NSE', accordMovers);
  await vi.waitFor(() => expect(heard).toHaveBeenCalled());
  Global.pubsub.unsubscribe(subscription);
  expect(heard.mock.lastCall?.[1].MostActiveData).toHaveLength(count);
});

test('Where a broker calls the futures of shares "FUTURES", guests get them of the vendor as well', async () => {
  offer('ZORVA_CMOTS');
  const ofBroker = vi.fn();
  const lists = await listsOf(choiceOf(2, 'FUTURES'), () => ofBroker);
  expect(lists.map(({ length }) => length)).toEqual([10, 10, 10, 10]);
  expect(ofBroker).not.toHaveBeenCalled();
});

test.each(['Nifty Bank', 'SENSEX'])(
  'Value, members and counts of %s, which the second vendor alone knows',
  async (IndexName) => {
    offer('CLRA_ACCORD');
    broker.behave('GetIndexConstituentsDetails', { answer: refusal('No such index') });
    const { world } = broker;
    const index = world.indices.find(({ name }) => name === IndexName)!;
    const selection: IndexSelection = {
      IndexName,
      Token: index.scrip.token,
      SegmentId: index.scrip.mappedSegment,
      AccordIndexCode: indexCode(world, index),
    };
    const screen = new tr_IndexViewDetailsModel(scope);
    void screen.Activate(selection);
    const priceOf = (scrip: Scrip) => (world.quote(scrip).last / scrip.locator).toFixed(2);
    await vi.waitFor(() => expect(screen.index?.LTP).toBe(priceOf(index.scrip)));
    await vi.waitFor(() => expect(screen.IndicesList).toHaveLength(index.members.length));
    const prices = screen.IndicesList.map(({ ScripDetail, LTP }) => `${ScripDetail.Symbol} ${LTP}`);
    expect(prices.sort()).toEqual(index.members.map((scrip) => `${scrip.symbol} ${priceOf(scrip)}`).sort());
    const { advances, declines, unchanged } = screen.counts!;
    screen.Deactivate();
    const [counts] = await countMembers([indexScrip(selection)]);
    expect(counts).toEqual({
      Advances: String(advances),
      Declines: String(declines),
      NoChange: String(unchanged),
    });
  },
);
