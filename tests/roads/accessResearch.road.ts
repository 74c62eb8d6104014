import { test } from 'vitest';
import { checkScreens, RESEARCH } from '../access';
import { openRoad } from '../harness';

const road = openRoad();

test('A client can read and use every screen with research, news, tools, settings and help', () =>
  checkScreens(road, RESEARCH));
