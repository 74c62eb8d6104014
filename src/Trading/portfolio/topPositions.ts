import type { fn_NetPosition } from '../positions/position';

const MOST = 6;

/** The open positions, by whether they gain. One that stands at nothing counts as losing. */
export interface TopPositions {
  readonly profits: number;
  readonly losses: number;
  /** Without a price nobody knows. */
  readonly unjudged: number;
  /** Of all of them, in rupees. */
  readonly MTM: number;
  /** At most six of each, the highest gain first. */
  readonly ProfitPostion: readonly fn_NetPosition[];
  readonly LoosePostion: readonly fn_NetPosition[];
}

export function topPositions(positions: readonly fn_NetPosition[]): TopPositions {
  const open = positions.filter(({ Net_Qty }) => Net_Qty !== 0);
  const judged = open.filter(({ MTM }) => MTM !== undefined).sort((one, other) => other.MTM! - one.MTM!);
  const profits = judged.filter(({ MTM }) => MTM! > 0);
  const losses = judged.filter(({ MTM }) => MTM! <= 0);
  return {
    profits: profits.length,
    losses: losses.length,
    unjudged: open.length - judged.length,
    MTM: judged.reduce((paise, { MTM }) => paise + Math.round(MTM! * 100), 0) / 100,
    ProfitPostion: profits.slice(0, MOST),
    LoosePostion: losses.slice(0, MOST),
  };
}
