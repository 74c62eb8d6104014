import { test } from 'vitest';
import { checkScreens, TRADING } from '../access';
import { openRoad } from '../harness';

/** Prices, orders, money and holdings: everybody can read and use them. */

const road = openRoad();

test.for(TRADING)('A client can read and use $title', ({ names }) => checkScreens(road, names));
