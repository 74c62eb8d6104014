import type { fn_NetPosition } from '../known/position';

/**
 * The positions that orders close, exchange by exchange, each with its gain once there is a price. Where exchanges clear
 * together, what is held against one on another exchange counts as if it had been traded here.
 */
export function openGains(
  positions: readonly fn_NetPosition[],
): ReadonlyMap<fn_NetPosition, number | undefined> {
  const wholes = new Map<string, fn_NetPosition[]>();
  for (const each of positions) {
    const parts = wholes.get(each.Whole);
    if (parts) parts.push(each);
    else wholes.set(each.Whole, [each]);
  }
  const gains = new Map<fn_NetPosition, number | undefined>();
  for (const parts of wholes.values()) {
    const net = parts.reduce((sum, { Net_Qty }) => sum + Net_Qty, 0);
    const open = parts.filter(({ Net_Qty }) => Net_Qty * net > 0);
    const against = parts.filter(({ Net_Qty }) => Net_Qty * net < 0);
    for (const each of open) gains.set(each, sumOf(each === open[0] ? [each, ...against] : [each]));
  }
  return gains;
}

/** To the paisa. */
const sumOf = (parts: readonly fn_NetPosition[]): number | undefined =>
  parts.some(({ MTM }) => MTM === undefined)
    ? undefined
    : parts.reduce((paise, { MTM = 0 }) => paise + Math.round(MTM * 100), 0) / 100;
