import type { fn_NetPosition } from '../known/position';
import { openGains } from '../positions/openGains';

const MOST = 6;

type Judged = readonly [position: fn_NetPosition, gain: number];

/** The open positions, by whether they gain. */
export interface TopPositions {
  readonly profits: number;
  readonly losses: number;
  /** Neither gains nor loses. */
  readonly even: number;
  /** Without a price nobody knows. */
  readonly unjudged: number;
  /** Of all of them, in rupees. */
  readonly MTM: number;
  /** At most six of each, the highest gain first. One that stands at nothing is among the losing ones. */
  readonly ProfitPostion: readonly Judged[];
  readonly LoosePostion: readonly Judged[];
}

export function topPositions(positions: readonly fn_NetPosition[]): TopPositions {
  const open = [...openGains(positions)];
  const judged = open
    .filter((each): each is [fn_NetPosition, number] => each[1] !== undefined)
    .sort(([, one], [, other]) => other - one);
  const profits = judged.filter(([, gain]) => gain > 0);
  const others = judged.slice(profits.length);
  const losses = others.filter(([, gain]) => gain < 0).length;
  return {
    profits: profits.length,
    losses,
    even: others.length - losses,
    unjudged: open.length - judged.length,
    MTM: judged.reduce((paise, [, gain]) => paise + Math.round(gain * 100), 0) / 100,
    ProfitPostion: profits.slice(0, MOST),
    LoosePostion: others.slice(0, MOST),
  };
}
