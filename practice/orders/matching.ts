/*
 * Decides when an order trades, how much and at what price, and tells a listener, which updates
 * the order. An order that enters is matched a step later against the depth of its scrip; what is
 * left waits in that scrip's set, and later trades there test it again. The listener must raise
 * traded before it returns, since the next row is measured against what is then pending.
 */
import { marketState } from '../services/market';
import type { Quote, Scrip, World } from '../types';
import { isOpen, isStopLoss, type Order, OrderType, pendingQuantity, type Treatment } from './order';

/** Milliseconds between the steps of an order's way. */
const STEP_MS = 20;

/**
 * An instant task runs before this returns, so a caller must have its own state ready.
 */
export function nextStep(world: World, { isInstant }: Treatment, task: () => void): void {
  if (isInstant) task();
  else world.after(STEP_MS, task);
}

const IMMEDIATE = 4;
const FILL_OR_KILL = 6;

interface Listener {
  /** An after-market order reaches its market. */
  opened(order: Order): void;
  triggered(order: Order): void;
  traded(order: Order, quantity: number, price: number): void;
  /** What an immediate order could not trade. */
  lapsed(order: Order): void;
}

/** Trades open orders: at once against the shown depth, later with the moving price. */
export class Exchange {
  private readonly open = new Map<Scrip, Set<Order>>();

  constructor(
    private readonly world: World,
    private readonly listener: Listener,
  ) {
    world.onTrade((scrip, quote) => this.follow(scrip, quote));
  }

  /** Takes an order, or one whose terms have changed. */
  enter(order: Order): void {
    const orders = this.open.get(order.scrip) ?? new Set();
    this.open.set(order.scrip, orders.add(order));
    // Asked only after the step, since the order may have been cancelled meanwhile.
    nextStep(this.world, order.treatment, () => {
      if (this.canTrade(order)) this.match(order, this.world.quote(order.scrip));
    });
  }

  private canTrade({ status, scrip }: Order): boolean {
    return status === 'PENDING' && marketState(this.world, scrip.segment) === '1';
  }

  private match(order: Order, quote: Quote): void {
    const { treatment } = order;
    if (treatment.fill !== undefined) {
      const pending = pendingQuantity(order);
      const quantity = treatment.fill === 'all' ? pending : Math.min(treatment.fill, pending);
      // Used up before the listener is called. A fill of 30 for an order of 100 trades 30, and the
      // 0 then keeps follow from trading the other 70.
      treatment.fill = 0;
      if (quantity > 0) this.listener.traded(order, quantity, order.price || quote.last);
      return;
    }
    if (isStopLoss(order) && !order.hasTriggered) {
      if (!hasReached(order, quote.last)) return;
      this.listener.triggered(order);
    }
    const offers = order.side === 'B' ? quote.asks : quote.bids;
    const rows = offers.filter(({ price }) => accepts(order, price, offers[0]!.price));
    const offered = rows.reduce((sum, row) => sum + row.quantity, 0);
    // With 100 pending and rows of 60 and 30, fill-or-kill trades nothing and lapses whole; an
    // immediate order trades 90 and lapses with 10.
    if (order.validity !== FILL_OR_KILL || offered >= pendingQuantity(order))
      for (const row of rows) this.trade(order, row.quantity, row.price);
    if (pendingQuantity(order) > 0 && (order.validity === IMMEDIATE || order.validity === FILL_OR_KILL))
      this.listener.lapsed(order);
  }

  private follow(scrip: Scrip, quote: Quote): void {
    const orders = this.open.get(scrip);
    if (!orders?.size) return;
    // A copy, because a trade can add new legs of a cover to this very set, and the loop would
    // then visit them too.
    for (const order of [...orders]) {
      if (!isOpen(order)) {
        orders.delete(order);
        continue;
      }
      // Once opened, the order is pending and may trade on this same quote.
      if (order.status === 'AMO SUBMITTED' && marketState(this.world, scrip.segment) === '1')
        this.listener.opened(order);
      if (!this.canTrade(order) || order.treatment.fill === 0) continue;
      if (isStopLoss(order) && !order.hasTriggered) this.match(order, quote);
      else if (accepts(order, quote.last)) {
        const price = isAtMarket(order) ? quote.last : order.price;
        this.trade(order, quote.lastQuantity || 1, price);
      }
    }
  }

  private trade(order: Order, offered: number, price: number): void {
    const quantity = Math.min(offered, pendingQuantity(order));
    if (quantity > 0) this.listener.traded(order, quantity, price);
  }
}

const isAtMarket = ({ type }: Order) => type === OrderType.market || type === OrderType.stopMarket;

/** An order at market has no limit, whatever price it carries: its protection says how far from the best it goes. */
function accepts(order: Order, offered: number, best = offered): boolean {
  if (offered <= 0) return false;
  const { side, protection, price } = order;
  if (!isAtMarket(order)) return side === 'B' ? offered <= price : offered >= price;
  // With a best price of 200 and a protection of 100, prices from 198 to 202 pass. follow names no
  // best, so there the distance is 0.
  return protection <= 0 || Math.abs(offered - best) <= (best * protection) / 10_000;
}

const hasReached = ({ side, trigger }: Order, last: number) =>
  side === 'B' ? last >= trigger : last <= trigger;
