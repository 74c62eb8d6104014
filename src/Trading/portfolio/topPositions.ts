import type { fn_NetPosition } from '../known/position';

const MOST = 6;

/** The open positions, by whether they gain. */
export interface TopPositions {
  readonly profits: number;
  readonly losses: number;
  /** Neither gains nor loses. */
  readonly even: number;
  /** Without a price nobody knows. */
  readonly unjudged: number;
  /** Of all of them in rupees, over all exchanges. */
  readonly MTM: number;
  /** At most six of each, the highest gain first. One that stands at nothing is among the losing ones. */
  readonly ProfitPostion: readonly fn_NetPosition[];
  readonly LoosePostion: readonly fn_NetPosition[];
}

/** Of positions by exchange. What is held against another exchange is no position that an order closes. */
export function topPositions(positions: readonly fn_NetPosition[]): TopPositions {
  const nets = new Map<string, number>();
  for (const { Whole, Net_Qty } of positions) nets.set(Whole, (nets.get(Whole) ?? 0) + Net_Qty);
  const netOf = ({ Whole }: fn_NetPosition) => nets.get(Whole) ?? 0;
  const open = positions.filter((each) => each.Net_Qty * netOf(each) > 0);
  const judged = open.filter(({ MTM }) => MTM !== undefined).sort((one, other) => other.MTM! - one.MTM!);
  const profits = judged.filter(({ MTM }) => MTM! > 0);
  const others = judged.slice(profits.length);
  const losses = others.filter(({ MTM }) => MTM! < 0).length;
  return {
    profits: profits.length,
    losses,
    even: others.length - losses,
    unjudged: open.length - judged.length,
    MTM:
      positions
        .filter((each) => netOf(each) !== 0)
        .reduce((paise, { MTM = 0 }) => paise + Math.round(MTM * 100), 0) / 100,
    ProfitPostion: profits.slice(0, MOST),
    LoosePostion: others.slice(0, MOST),
  };
}
