import { expect, test } from 'vitest';
import type { fn_NetPosition } from '../known/position';
import { topPositions } from './topPositions';

test('Only what "Close losing" would close counts as losing', () => {
  const gains = [250.5, 0, -20, undefined, -0.05];
  const open = gains.map((MTM) => ({ Net_Qty: 10, MTM }) as fn_NetPosition);
  const closed = { Net_Qty: 0, MTM: -99 } as fn_NetPosition;
  const { profits, losses, even, unjudged, MTM } = topPositions([...open, closed]);
  expect({ profits, losses, even, unjudged, MTM }).toEqual({
    ...{ profits: 1, losses: 2, even: 1, unjudged: 1 },
    MTM: 230.45,
  });
});
