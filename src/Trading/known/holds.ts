import { atSessionEnd } from '../../Common/atSessionEnd';
import { type Ending, holdBack } from '../../Common/attempt';
import { Global } from '../../Common/Global';
import { numberOr } from '../../Common/numbers';
import { CONVERSION_ACKNOWLEDGED, CONVERSION_ENDED } from '../../communicator/messageCodes';
import { isAbout } from '../../communicator/orderNumbers';
import type { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import type { fn_OnlineResponse } from '../../communicator/records';
import type { fn_PosConvRequest } from '../../communicator/requests';
import { meaningOf } from './meaning';
import { meantBy } from './missedConversion';
import { lineOf } from './shownLine';
import { LAG_MS } from './tradeNews';
import {
  confirmConversion,
  expectConversion,
  followShown,
  forgetChange,
  isExpected,
  isUnshown,
} from './unshown';

/** Who wants to get out has to hear in time that he must find another way. */
export const LONGEST_WAIT_MS = 10_000;

const listeners = new Set<() => void>();

/** Runs whenever a position can be closed again. */
export function afterHolds(run: () => void): () => void {
  listeners.add(run);
  return () => void listeners.delete(run);
}

const holds = new Set<Hold>();
// news come before whoever waits for them has been told, and the positions are read after the news
Global.pubsub.subscribe('OLRES', (_topic, record: fn_OnlineResponse) => {
  // before any of them ends: without that one the message would pass for another's
  const meant = meantBy(
    record,
    [...holds].filter((hold) => hold instanceof ConversionHold),
  );
  for (const hold of holds) hold.hear(record, meant);
});
followShown(() => {
  for (const hold of holds) hold.look();
});
atSessionEnd((isRenewed) => {
  if (!isRenewed) for (const hold of holds) hold.drop();
});

/** Nobody closes or converts a position while the books may lag behind what was done to it. */
abstract class Hold {
  private free: (() => void) | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;

  /** By the name that the position has on all exchanges. */
  constructor(private readonly whole: string) {
    holds.add(this);
  }

  /** `meant` are the conversions that it may be about. */
  abstract hear(record: fn_OnlineResponse, meant: readonly Hold[]): void;
  /** Ends it when the positions show all. */
  abstract look(): void;

  protected keep(ms: number): void {
    this.free ??= holdBack(this.whole);
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.end(), ms);
  }

  protected end(): void {
    clearTimeout(this.timer);
    if (!this.free) return;
    this.free();
    this.free = undefined;
    for (const run of listeners) run();
  }

  drop(): void {
    holds.delete(this);
    this.end();
  }
}

/** An order that waits holds nothing; each of its trades does. */
class ClosingHold extends Hold {
  private open: number;
  private isAnswered = false;
  private readonly line: string;

  constructor(
    whole: string,
    private readonly order: Readonly<fn_OrderEntryRequest>,
  ) {
    super(whole);
    this.open = numberOr(order.Qty, 0);
    this.line = lineOf(order.MarketSegID, order.TokenNo, order.ProductType);
  }

  answered({ end }: Ending): void {
    this.isAnswered = true;
    if (end === 'refused') this.drop();
    else this.keep(LAG_MS);
    this.look();
  }

  hear(record: fn_OnlineResponse): void {
    if (!isAbout(record, this.order)) return;
    const { is, quantity, isOver, isSure } = meaningOf(record);
    if (is === 'traded') {
      this.open -= quantity;
      // whether the positions show it, only their next answer tells; what still trades keeps nobody from closing the rest
      if (this.open <= 0) this.keep(LAG_MS);
      return;
    }
    if (isOver && isSure) this.open = 0;
    this.look();
  }

  look(): void {
    if (this.isAnswered && this.open <= 0 && !isUnshown(({ line }) => line === this.line)) this.end();
  }
}

/** Sends an order that closes a position. */
export async function holdWhileClosing(
  whole: string,
  order: Readonly<fn_OrderEntryRequest>,
  send: () => Promise<Ending>,
): Promise<Ending> {
  const hold = new ClosingHold(whole, order);
  const ending = await send();
  hold.answered(ending);
  return ending;
}

class ConversionHold extends Hold {
  private readonly changes;

  constructor(
    whole: string,
    readonly request: Readonly<fn_PosConvRequest>,
  ) {
    super(whole);
    const { MktSegID, Token, Symbol: symbol, Quantity, BuySell, SourceProductType, ProductType } = request;
    const moved = numberOr(Quantity, Number.NaN) * (BuySell === '2' ? -1 : 1);
    const expect = (product: string, by: number) =>
      expectConversion(lineOf(MktSegID, Token, product), symbol, by, LONGEST_WAIT_MS);
    this.changes = [expect(SourceProductType, -moved), expect(ProductType, moved)];
    this.keep(LONGEST_WAIT_MS);
  }

  hear({ MsgCode, Token, isRefusal, isCopy, isBooked }: fn_OnlineResponse, meant: readonly Hold[]): void {
    if (MsgCode !== CONVERSION_ENDED && !(MsgCode === CONVERSION_ACKNOWLEDGED && isRefusal && !isCopy))
      return;
    // without a scrip it may be about any of them
    if (!meant.includes(this) || (Token === '' && meant.length > 1)) return;
    if (isRefusal) this.refused();
    // what the positions tell of this one, `look` has seen there
    else if (!isBooked) {
      for (const change of this.changes) confirmConversion(change);
      this.keep(LAG_MS);
      this.look();
    }
  }

  refused(): void {
    for (const change of this.changes) forgetChange(change);
  }

  look(): void {
    if (!this.changes.some(isExpected)) this.drop();
  }

  protected override end(): void {
    holds.delete(this);
    super.end();
  }
}

/** The same for a position that becomes another product. */
export async function holdWhileConverting(
  whole: string,
  request: Readonly<fn_PosConvRequest>,
  send: () => Promise<Ending>,
): Promise<Ending> {
  const hold = new ConversionHold(whole, request);
  const ending = await send();
  if (ending.end === 'refused') hold.refused();
  return ending;
}
