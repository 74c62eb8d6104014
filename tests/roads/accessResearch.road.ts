import { test } from 'vitest';
import { checkScreens, RESEARCH } from '../access';
import { openRoad } from '../harness';

/** Research, news, tools, settings and help: everybody can read and use them. */

const road = openRoad();

test.for(RESEARCH)('A client can read and use $title', ({ names }) => checkScreens(road, names));
