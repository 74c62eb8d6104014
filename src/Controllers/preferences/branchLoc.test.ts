import { expect, test } from 'vitest';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { useDevice } from '../../device';
import { FakeDevice } from '../../device/fake';
import { BranchLocCtrl, type BranchLocScope } from './ctrl_BranchLoc';

const branch = (city: string, latitude: number) =>
  ['1', `${city} branch`, '', '73', latitude, city, '', '', '1', '1', '', ''].join('|');

test('A phone that finds itself late takes nobody from the city that he has chosen', async () => {
  const phone = new FakeDevice();
  type Position = Awaited<ReturnType<FakeDevice['position']>>;
  let find = (_: Position) => {};
  phone.position = () =>
    new Promise((found) => {
      find = found;
    });
  useDevice(phone);
  ScenaGlobal.MarketDataService = {
    loadBranchLocatorDetails: (replied: (reply: object) => void) =>
      replied({ ResponseString: [branch('Mumbai', 19), branch('Pune', 18), branch('Delhi', 28)].join('$') }),
  } as never;
  const entering: (() => void)[] = [];
  const scope = {
    on: (_: string, run: () => void) => entering.push(run),
    refresh() {},
  } as never as BranchLocScope;
  BranchLocCtrl(scope);
  for (const enter of entering) enter();
  scope.Selected_City = scope.BranchCities[2];
  find({ latitude: 18, longitude: 73 });
  await expect.poll(() => scope.BranchCities[0]!.City).toBe('Pune');
  expect([scope.Selected_City?.City, scope.centre]).toEqual(['Delhi', [28, 73]]);
});
