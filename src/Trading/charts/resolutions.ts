import { type Bar, INTRADAY } from './chartData';

/** A bar as charting tools take it; its time is that of the exchange's clock, counted as if in UTC. */
export type Candle = {
  timestamp: number;
  open: number;
  high: number;
  low: number;
  close: number;
  /** Traded within the bar. */
  volume: number;
};

/** Bars of today or of the days before, the oldest first. The quantities of today come as sums of the day. */
export const candlesOf = (bars: readonly Bar[], kind: number): Candle[] =>
  bars.map(({ time, Open, High, Low, Close, TradeQuantity }, place) => ({
    timestamp: time,
    open: Open,
    high: High,
    low: Low,
    close: Close,
    volume:
      kind === INTRADAY ? Math.max(0, TradeQuantity - (bars[place - 1]?.TradeQuantity ?? 0)) : TradeQuantity,
  }));
