import { test } from 'vitest';
import { checkScreens, TRADING } from '../access';
import { openRoad } from '../harness';

const road = openRoad();

test('A client can read and use every screen with prices, orders, money and holdings', () =>
  checkScreens(road, TRADING));
