import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { takeFailures } from '../../../tests/setup';
import { turnClock } from '../../../tests/turnedClock';
import { Global } from '../../Common/Global';
import type { fn_EDISRequestSummaryViewModel } from '../../DPGateway/summary';
import { useDevice } from '../../device';
import { FakeDevice } from '../../device/fake';
import { beside, books, desk, hold, openModel, pause, ROADS, scope, scrips, sell, trade } from './fixture';
import { refusalOf, sendSeveral } from './severalOrders';

turnClock();

let sleptMs = 0;
beforeEach(() => {
  const { now } = Date;
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => now() + sleptMs);
  onTestFinished(() => {
    clock.mockRestore();
    sleptMs = 0;
  });
});

/** The day goes on, the page does not. */
function sleep(): void {
  sleptMs += 90_000;
}

const SLEPT = 'Too long has passed since you confirmed it.';

test.each(['form', 'bulk', 'all'])(
  'What he has confirmed to close by "%s" does not leave when his phone has slept, and a new "Yes" closes it once',
  async (road) => {
    hold(true);
    beside.single = scrips()[1]!;
    beside.meanwhile = () => {
      desk.broker.behave('GetNetPositionCalyrApp', { delay: 200 });
      setTimeout(sleep, 100);
    };
    await ROADS[road]!();
    expect(desk.sent).toEqual([]);
    expect(desk.desk.alerts.at(-1)).toContain(SLEPT);
    beside.meanwhile = () => {};
    await ROADS[road]!();
    expect(new Set(desk.sent.map(({ 7: token, 1: segment }) => `${segment} ${token}`)).size).toBe(
      desk.sent.length,
    );
    expect(desk.sent.length).toBe({ form: 1, bulk: 2, all: 3 }[road]);
    await trade();
  },
);

test('A conversion does not leave when its last look has slept; for his answer he may take his time', async () => {
  hold(true);
  await sell();
  const convert = async () => {
    const model = await openModel();
    const position = model.NpsList.find(({ ScripDetail }) => ScripDetail.Symbol === 'NIFTY');
    return (await model.Convert(position!))!;
  };
  const held = () => ['M', 'D'].map((product) => books().positions.of(scrips()[0]!, product).netQuantity);
  const form = await convert();
  desk.broker.behave('GetNetPositionCalyrApp', { delay: 200 });
  setTimeout(sleep, 100);
  await form.OnSubmit(scope());
  expect(desk.desk.alerts.at(-1)).toContain(SLEPT);
  expect(held()).toEqual([150, 0]);
  const { showConfirm } = Global.Popup;
  onTestFinished(() => {
    Global.Popup.showConfirm = showConfirm;
  });
  Global.Popup.showConfirm = (...question) => {
    sleep();
    return showConfirm(...question);
  };
  desk.broker.behaveWell();
  await (await convert()).OnSubmit(scope());
  expect(held()).toEqual([0, 150]);
});

test.each([
  ['before', 1],
  ['after', 0],
])(
  'Orders that wait for his depository may take as long as he is there: asleep %s its answer',
  async (when, orders) => {
    const share = scrips()[1]!;
    Global.User.UserPOA = false;
    Global.dConfigMaster['EDIS_REQUEST_NEWTESSVAL_URL'] = 'https://depository.example/edis';
    const phone = new FakeDevice();
    useDevice(phone);
    const order = await desk.open(share, { BuySell: 'SELL' });
    Object.assign(order, { SelQty: '10' });
    expect(await refusalOf(order)).toBeUndefined();
    const screen = scope();
    screen.OpenCDSLSummaryModal = (summary: fn_EDISRequestSummaryViewModel) =>
      new Promise<void>((closed) => {
        summary.close = closed;
        void summary.Authenticate();
      });
    const sent = sendSeveral([{ name: 'ABCIND', order }], { scope: screen });
    await expect.poll(() => phone.windows.length, { interval: 2 }).toBe(1);
    if (when === 'before') sleep();
    const [page] = phone.windows;
    const ScripDetails = JSON.stringify([{ ISIN: share.isin, Status: 'Success', Qty: 10, RefNo: 'R1' }]);
    const respdata = JSON.stringify({ Status: 'Success', ScripDetails });
    page!.tell({ messageCode: 'EDISResp', respdata }, new URL(page!.address).origin);
    await pause(0);
    if (when === 'after') sleep();
    await sent;
    // the broker's log follows each request
    takeFailures();
    expect([desk.sent.length, desk.desk.alerts.join().includes(SLEPT)]).toEqual([orders, orders === 0]);
  },
);
