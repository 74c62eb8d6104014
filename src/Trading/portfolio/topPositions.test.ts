import { expect, onTestFinished, test } from 'vitest';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { fn_NetPosition } from '../known/position';
import { SquareOffAll } from '../positions/closeAll';
import { books, desk } from '../positions/fixture';
import { fn_MyPortfolioModel } from './portfolio';
import { topPositions } from './topPositions';

test('Only what "Close losing" would close counts as losing', () => {
  const gains = [250.5, 0, -20, undefined, -0.05];
  const open = gains.map((MTM, place) => ({ Whole: `${place}`, Net_Qty: 10, MTM }) as fn_NetPosition);
  // of the first one, on another exchange
  const closed = { Whole: '0', Net_Qty: 0, MTM: -99 } as fn_NetPosition;
  const { profits, losses, even, unjudged, MTM } = topPositions([...open, closed]);
  expect({ profits, losses, even, unjudged, MTM }).toEqual({
    ...{ profits: 1, losses: 2, even: 1, unjudged: 1 },
    MTM: 230.45,
  });
});

/** Bought or sold at so many rupees below the price of now. */
type Trade = readonly [side: 'B' | 'S', quantity: number, gain: number];

test.each<[string, Trade, Trade, { profits: string[]; losses: string[]; MTM: number }]>([
  [
    'gains on one and loses on the other',
    ['B', 60, 5],
    ['B', 40, -2],
    { profits: ['NSE'], losses: ['BSE'], MTM: 220 },
  ],
  [
    'has sold a part of it on the other',
    ['B', 60, 5],
    ['S', 40, 2],
    { profits: ['NSE'], losses: [], MTM: 220 },
  ],
  [
    'has sold a part of it on the other, for more than the rest loses',
    ['B', 60, -5],
    ['S', 40, -15],
    { profits: ['NSE'], losses: [], MTM: 300 },
  ],
  ['has sold all of it on the other', ['B', 60, 5], ['S', 60, 2], { profits: [], losses: [], MTM: 0 }],
])(
  'Who holds a share on two exchanges and %s reads what the buttons close',
  async (_, onNse, onBse, told) => {
    const { world } = desk.broker;
    const { positions } = books();
    positions.all.length = 0;
    const last = 240_000;
    for (const [segment, [side, quantity, gain]] of [
      [1, onNse],
      [3, onBse],
    ] as const) {
      const scrip = desk.scrip({ segment, symbol: 'ABCIND' });
      world.trade(scrip, last, 1);
      positions.of(scrip, 'M').book(side, quantity, last - gain * 100);
    }
    const model = new fn_MyPortfolioModel(ScenaGlobal.RootScope.child());
    onTestFinished(() => model.fn_DestroyView());
    model.Load();
    const { NetPoss } = model;
    const isPriced = () =>
      NetPoss.NpsList.length > 0 && NetPoss.NpsList.every(({ MTM }) => MTM !== undefined);
    await expect.poll(isPriced, { interval: 5 }).toBe(true);
    const top = model.TopPositions;
    const exchanges = (list: readonly fn_NetPosition[]) =>
      list.map(({ ScripDetail }) => ScripDetail.ExchangeName);
    const closed = async (which: 'PROFIT' | 'LOSS') => {
      const held = (await NetPoss.PositionsNow())!;
      const closing = await SquareOffAll.of(held, which, NetPoss.selectedPostype, []);
      closing.drop();
      return exchanges(closing.closings.map(({ position }) => position));
    };
    expect({
      profits: exchanges(top.ProfitPostion.map(([position]) => position)),
      losses: exchanges(top.LoosePostion.map(([position]) => position)),
      MTM: top.MTM,
    }).toEqual(told);
    expect([await closed('PROFIT'), await closed('LOSS')]).toEqual([told.profits, told.losses]);
  },
);
