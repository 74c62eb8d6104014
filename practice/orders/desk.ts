/*
 * Runs the life of an order, from a client's message to trades, booked positions and the end of
 * the day. A request is answered at once; a step later it is checked and acknowledged, and after
 * one more wait it reaches the exchange, whose callbacks report triggers, fills and lapses. A fill
 * books the position and, where the order has a cover, creates, grows or shrinks the legs of that
 * cover, which go through the same exchange. The treatment that a request takes from the queue
 * steers its delays, refusals and fills. Requests still under way when the desk is reset are
 * dropped.
 */
import { clients } from '../clients';
import { marketState, onMarketState } from '../services/market';
import type { Account, Fields, Message, Quote, Scrip, Session, World } from '../types';
import { blockedFor, hear, numberProblem } from './blocked';
import { Books } from './books';
import { contractProblem, orderProblem } from './checks';
import { changedCover, Leg, legOf, openLegs, openQuantity, priceLegs, readCover, trail } from './covers';
import { Exchange, nextStep } from './matching';
import {
  acknowledgement,
  type ConversionStatus,
  conversionAnswer,
  orderResponse,
  orderResponses,
  Request,
  stopLossTriggered,
  tradeConfirmation,
} from './notifications';
import {
  type Cover,
  endsAtClose,
  isAfterMarket,
  isOpen,
  type Order,
  OrderType,
  type Status,
  type Step,
  staysOpen,
  type Trade,
  type Treatment,
} from './order';
import { type Asked, mainLegTerms, PLACED_FROM, readOrder, readTerms } from './request';
import { delivers } from './settlement';

/**
 * An order gets a longTermId only in one of these segments, and only with the validity LONG_TERM.
 */
const SHARES = [1, 3];
const LONG_TERM = 11;
/**
 * With told 'later', tell holds back the texts that begin like this, and lets those that follow
 * them through.
 */
const ACKNOWLEDGED = /^64=[14]23\|/;
const CLOSED = ['2', '5'];

/** The books of one broker, and what happens to the requests that change them. */
export class OrderDesk {
  /** Those of today, and what is still open of earlier days. */
  readonly orders: Order[] = [];
  readonly trades: Trade[] = [];
  private readonly clients = new Map<Account, Books>();
  private readonly exchange: Exchange;
  /**
   * Those of the current day: trailing and conversion search here, and endDay empties the list.
   */
  private readonly covers: Cover[] = [];
  /**
   * Session token and client number together, so that another session may use the same number.
   */
  private readonly usedNumbers = new Set<string>();
  /** On a slow day positions know of each trade, and are converted, so much later. */
  lagMs = 0;
  /** The gateway looks at the client's own number for orders only. */
  convertsCopies = false;
  private treatments: Treatment[] = [];
  private resets = 0;
  /**
   * One counter serves gateway, exchange and trade numbers and the ids of covers, so each of these
   * series has gaps.
   */
  private lastNumber = 0;
  private lastLongTermId = 0;

  constructor(private readonly world: World) {
    this.exchange = new Exchange(world, {
      opened: (order) => this.open(order),
      triggered: (order) => this.trigger(order),
      traded: (order, quantity, price) => this.trade(order, quantity, price),
      lapsed: (order) => this.end(order, 'CANCELLED', 'The rest of an immediate order is cancelled'),
    });
    world.onTrade((scrip, quote) => this.trail(scrip, quote));
    world.onDay(() => this.endDay());
    onMarketState(world, (segment, state) => CLOSED.includes(state) && this.close(segment));
  }

  /** What belongs to a client. */
  books(account: Account): Books {
    // Orders, bookings and the end of the day must all meet the same Books of an account, hence
    // the map. After a reset the next call makes a fresh one.
    const known = this.clients.get(account);
    if (known) return known;
    const books = new Books(this.world, account, this);
    this.clients.set(account, books);
    return books;
  }

  /** For the next request, or the next few: new orders, changes and cancellations alike. */
  treat(treatment: Treatment, times = 1): void {
    // Each entry is a copy, because matching sets fill to 0 in place, and a shared object would
    // carry that over to the next request.
    for (let n = 0; n < times; n++) this.treatments.push({ ...treatment });
  }

  private treatmentOf({ 10: number }: Fields): Treatment {
    // Takes the first treatment that names this client number or none at all: a missing "of"
    // defaults to the number itself. When nothing fits, place is -1 and the count 0, so the splice
    // removes nothing and the request gets an empty treatment.
    const place = this.treatments.findIndex(({ of = number }) => of === number);
    return this.treatments.splice(place, place < 0 ? 0 : 1)[0] ?? {};
  }

  /** No orders, clients as they were at the start, and nothing wanted of requests to come. */
  reset(): void {
    // Tasks already scheduled compare this count with the one they were made under, and do nothing
    // once it differs.
    this.resets++;
    // The exchange still holds these orders in its own sets; the changed status is what stops it
    // from trading them. No message goes out.
    for (const order of this.orders) if (isOpen(order)) order.status = 'CANCELLED';
    // Emptied in place, so that whoever holds one of these arrays sees it empty too.
    for (const list of [this.orders, this.trades, this.covers]) list.length = 0;
    this.clients.clear();
    this.treatments = [];
    this.lagMs = 0;
    this.convertsCopies = false;
  }

  /** What was for the day trades no more, also when the segment opens again. */
  private close(segment: number): void {
    // A fill of 0 keeps the order open but lets nothing trade. A later change keeps it as well,
    // unless its own treatment names a fill.
    for (const order of this.orders)
      if (order.scrip.segment === segment && endsAtClose(order))
        order.treatment = { ...order.treatment, fill: 0 };
  }

  /** The exchange lets an order go that it had frozen. */
  thaw(order: Order): void {
    // The order gets its exchange number only now, and is entered again to be matched.
    if (order.status === 'FROZEN') this.accept(order, 'PENDING');
  }

  /**
   * A promise goes before a delay, and a delay before the usual step. A lateMs of 0 counts as no
   * delay.
   */
  private later(treatment: Treatment, task: () => void): void {
    const step = this.untilReset(task);
    if (treatment.after) void treatment.after.then(step);
    else if (treatment.lateMs) this.world.after(treatment.lateMs, step);
    else nextStep(this.world, treatment, step);
  }

  /** What was on its way before is nobody's any more. */
  private untilReset(task: () => void): () => void {
    // The count is copied here, when the task is made; reading it only inside the returned
    // function would compare it with itself.
    const { resets } = this;
    return () => {
      if (resets === this.resets) task();
    };
  }

  /** Trades become shares and money. Orders end with their day; those for more days go on with what is left. */
  private endDay(): void {
    // Books is given this desk, so it settles while the day's orders and trades are still listed.
    for (const books of this.clients.values()) books.settle();
    this.trades.length = 0;
    this.covers.length = 0;
    this.lastNumber = 0;
    // The splice takes out every order, and the loop puts back what goes on.
    for (const order of this.orders.splice(0)) {
      // These keep their object and their numbers, and stay in the exchange's set, so they need
      // not be entered again.
      if (order.status === 'AMO SUBMITTED') {
        this.orders.push(order);
        continue;
      }
      if (order.longTermId) this.books(order.account).earlier.push(order);
      if (!isOpen(order)) continue;
      // The copy for the next day must be made before the old order is cancelled, for it takes
      // over the open status. The cancelled original is then dropped by the exchange.
      const next = staysOpen(order, this.world.now()) ? this.nextDay(order) : undefined;
      order.status = 'CANCELLED';
      if (!next) continue;
      this.orders.push(next);
      this.note(next);
      this.exchange.enter(next);
    }
  }

  /**
   * An order of 100 with 40 traded goes on as one of 60, with 40 added to tradedBefore and at most
   * 60 disclosed. It has new numbers, so a request that quotes yesterday's no longer finds it.
   */
  private nextDay(order: Order): Order {
    const quantity = order.quantity - order.traded;
    return {
      ...order,
      quantity,
      disclosed: Math.min(order.disclosed, quantity),
      days: Math.max(0, order.days - 1),
      tradedBefore: order.tradedBefore + order.traded,
      traded: 0,
      gatewayNumber: this.nextNumber(),
      exchangeNumber: this.nextExchangeNumber(),
      steps: [],
    };
  }

  /** Messages 121, 421 and 521. The answer says that the request has come; what becomes of it follows. */
  take({ fields, session }: Message): string | undefined {
    if (!session) return '64=121|5022=Log in to place orders';
    // The treatment is used up even if the answer itself refuses the request.
    const treatment = this.treatmentOf(fields);
    if (fields['9014']) hear(this.books(session.account), fields['9014']);
    if (treatment.refusedBy === 'answer') return `64=121|5022=${treatment.refuse}`;
    const asked = { fields, account: session.account, sessionToken: session.token, treatment };
    // Whatever is not a new order goes to change, which tells modifying from cancelling.
    const arrive = this.untilReset(() =>
      fields['22'] === Request.new ? this.place(asked) : this.change(asked),
    );
    if (treatment.arrivesLateMs) this.world.after(treatment.arrivesLateMs, arrive);
    else nextStep(this.world, treatment, arrive);
    const { says = this.world.isSparing ? 'Order placed' : 'Order request sent' } = treatment;
    return treatment.isSilent ? undefined : `64=121|5022=${says}`;
  }

  private place(asked: Asked): void {
    const { fields, account, treatment } = asked;
    const scrip = this.world.scrip(fields['1'], fields['7']);
    const error = this.gatewayProblem(asked, scrip);
    // A refused order uses up a number too, since its acknowledgement carries one.
    const gatewayNumber = this.nextNumber();
    this.tell(account, treatment, acknowledgement(fields, gatewayNumber, error));
    if (error || !scrip) return;

    const order = readOrder(asked, scrip, gatewayNumber, this.world.now());
    if (SHARES.includes(scrip.segment) && order.validity === LONG_TERM)
      order.longTermId = this.nextLongTermId();
    if (order.product === 'B' || order.product === 'MP') this.cover(order, fields);
    // Listed before the wait, so that the order can be seen while it is still on its way.
    this.orders.push(order);
    this.note(order);
    this.later(treatment, () => {
      const reason = treatment.refuse ?? this.orderProblem(order);
      const refuse = () =>
        this.end(order, treatment.refusedBy === 'exchange' ? 'ORDER ERROR' : 'OMS REJECT', reason);
      // Refused after a part has traded: opening schedules the match first, and the refusal is
      // scheduled behind it. With no fill, or one of 0, the order is refused without having been
      // open.
      if (treatment.refuse && treatment.fill) {
        this.open(order);
        nextStep(this.world, treatment, refuse);
      } else if (reason) refuse();
      else if (treatment.isFrozen) this.accept(order, 'FROZEN');
      else if (isAfterMarket(order)) this.accept(order, 'AMO SUBMITTED');
      else this.open(order);
    });
  }

  private orderProblem(order: Order): string | undefined {
    const problem = orderProblem(this.world, order);
    // Only a sale that delivers needs shares, and only for the part not yet traded: a sale of 50
    // with 20 traded is checked for 30.
    if (problem || order.side === 'B' || !delivers(order)) return problem;
    return this.deliveryProblem(order.account, order.scrip, order.quantity - order.traded, order);
  }

  private deliveryProblem(
    account: Account,
    scrip: Scrip,
    quantity: number,
    except?: Order,
  ): string | undefined {
    // Holdings come first, then what the depository has authorised, which does not matter for a
    // client with an attorney. Without an order in "except" this is a conversion, and the check of
    // the order's own number is left out.
    const books = this.books(account);
    const saleable = books.saleable(scrip, except);
    if (quantity > saleable) return `You hold ${saleable} ${scrip.symbol}`;
    const client = clients(this.world).get(account.userId);
    if (client?.hasAttorney) return undefined;
    if (!except) hear(books);
    const deliverable = books.deliverable(scrip, except);
    if (quantity > deliverable)
      return `Your depository has authorised ${Math.max(0, deliverable)} ${scrip.symbol}`;
    return except && client?.depository === 'NSDL' ? numberProblem(except, books) : undefined;
  }

  private gatewayProblem(
    { fields, account, sessionToken, treatment }: Asked,
    scrip?: Scrip,
  ): string | undefined {
    if (treatment.refusedBy === 'gateway') return treatment.refuse;
    if (fields['59'] !== account.userId) return `The order names the client ${fields['59']}`;
    if (fields['22'] !== Request.new) return contractProblem(fields, scrip);
    // The number is tested first and thereby used up, even if the contract is then refused.
    // Changes skip this test, as they repeat the number of their order.
    return this.numberProblem(fields, sessionToken) ?? contractProblem(fields, scrip);
  }

  /**
   * Not a pure check: a number that passes is recorded, so a second call with the same one fails.
   */
  private numberProblem({ 10: given }: Fields, sessionToken: string): string | undefined {
    const number = `${sessionToken} ${given}`;
    if (!given || this.usedNumbers.has(number)) return `Client order number ${given} was used before`;
    this.usedNumbers.add(number);
    return undefined;
  }

  private cover(order: Order, fields: Fields): void {
    // The cover is read from the fields, not from the order, so the order's own terms can be
    // overwritten below without loss.
    order.cover = readCover(fields, order, this.nextNumber());
    this.covers.push(order.cover);
    if (order.product === 'B') order.leg = Leg.main;
    // the fields of a margin-plus order describe its second leg; the first trades at market
    else Object.assign(order, { type: OrderType.market, price: 0, trigger: 0 });
  }

  private change(asked: Asked): void {
    const { fields, account, treatment } = asked;
    const scrip = this.world.scrip(fields['1'], fields['7']);
    // A request must quote the order as it stands now. accept gives a new exchange number whenever
    // an order becomes pending, so one that quotes an older number ends in 'Order not found'.
    const order = this.orders.find(
      (each) =>
        each.account === account &&
        each.scrip === scrip &&
        each.gatewayNumber === fields['28'] &&
        each.exchangeNumber === fields['18'] &&
        (marketState(this.world, each.scrip.segment) !== '1' || each.product === fields['368']) &&
        (each.clientNumber === fields['10'] || this.world.hidesOwnNumbers) &&
        each.orderTime === fields['254'],
    );
    const error = this.gatewayProblem(asked, scrip) ?? (order ? undefined : 'Order not found');
    this.tell(account, treatment, acknowledgement(fields, fields['28'] ?? '', error));
    if (error || !order) return;
    // The earlier fill stays in force unless the new treatment brings its own; that way a
    // segment's close outlasts a change.
    order.treatment = { fill: order.treatment.fill, ...treatment };
    this.later(treatment, () => {
      const request = fields['22'] ?? '';
      // A refusal meant for the exit does not stop the cancellation: cancel passes it on to the
      // exit leg.
      const refusal = treatment.refusedBy === 'exit' ? undefined : treatment.refuse;
      const reason =
        refusal ??
        (request === Request.cancel ? this.cancel(order, fields, treatment) : this.modify(order, fields));
      if (reason)
        this.tell(account, treatment, orderResponse(order, request, { status: 'OMS REJECT', reason }));
    });
  }

  /** A refused change gives its reason. */
  private modify(order: Order, fields: Fields): string | undefined {
    const { cover } = order;
    const isMainLeg = cover?.main === order;
    const changes = Number(fields['497'] || 0);
    // A main leg that has traded can still be changed while one of its other legs is open, because
    // the request may concern only those.
    if (!isOpen(order) && !(isMainLeg && openLegs(cover).length > 0)) return 'The order is no longer open';
    if (fields['11'] !== (order.side === 'B' ? '1' : '2')) return 'The side of an order cannot change';
    if (isMainLeg && changes === 0) return 'Nothing was changed';

    const terms = isMainLeg ? mainLegTerms(order, fields, changes) : readTerms(fields);
    if (!isOpen(order) && terms.quantity !== undefined && terms.quantity !== order.quantity)
      return 'The first leg has traded: its quantity stays';
    // A copy with the new terms, so that a change refused below leaves order and cover as they
    // were.
    const newCover = isMainLeg ? changedCover(cover, fields, changes) : cover;
    const reason = isOpen(order) ? this.orderProblem({ ...order, ...terms, cover: newCover }) : undefined;
    if (reason) return reason;

    Object.assign(order, terms, { changedAt: this.world.now(), changedFrom: PLACED_FROM });
    // Written into the existing object, which the main leg and its other legs share.
    if (cover && newCover) Object.assign(cover, newCover);
    if (isMainLeg) priceLegs(cover);
    this.note(order);
    for (const text of orderResponses(order, Request.modify, isMainLeg))
      this.tell(order.account, order.treatment, text);
    // Changed terms may trade against the present depth, so the open legs are matched anew. The
    // exchange keeps orders in a set, so none is held twice.
    for (const each of isMainLeg ? [order, ...openLegs(cover)] : [order])
      if (isOpen(each)) this.exchange.enter(each);
    return undefined;
  }

  /** A position that a cover protects never stays without it: to cancel the cover is to leave the position. */
  private cancel(order: Order, fields: Fields, { refuse }: Treatment): string | undefined {
    const { cover } = order;
    // Something is left to close and no exit is under way. With 100 traded in the main leg and 30
    // in the stop loss, 70 are still open.
    const isExit = cover !== undefined && cover.exit === undefined && openQuantity(cover) > 0;
    if (!isOpen(order) && !isExit) return 'The order is no longer open';
    if (isOpen(order)) this.end(order, order.status === 'AMO SUBMITTED' ? 'AMO CANCELLED' : 'CANCELLED');
    if (isExit) this.exit(cover, Number(fields['460'] || 0), refuse);
    else if (cover) cover.status = 'CANCELLED';
    return undefined;
  }

  /**
   * The remaining legs end before the exit is sent, or they could close the same quantity a second
   * time.
   */
  private exit(cover: Cover, price: number, refusal?: string): void {
    const quantity = openQuantity(cover);
    for (const leg of [cover.main, ...openLegs(cover)]) if (isOpen(leg)) this.end(leg, 'CANCELLED');
    const leg = this.addLeg(cover, Leg.exit, quantity, price);
    // A refused exit is not stored in the cover, so a later cancellation can send another.
    if (refusal) this.end(leg, 'OMS REJECT', refusal);
    else cover.exit = leg;
  }

  private open(order: Order): void {
    // Positions are kept by product, so the change has to come before the first trade is booked.
    if (order.product === 'AM') order.product = 'M';
    if (order.product === 'AD') order.product = 'D';
    this.accept(order, 'PENDING');
  }

  private accept(order: Order, status: 'PENDING' | 'AMO SUBMITTED' | 'FROZEN'): void {
    order.status = status;
    // After-market and frozen orders get no number yet. They are entered all the same: the
    // exchange trades pending orders only, and opens after-market ones when their market does.
    if (status === 'PENDING') order.exchangeNumber = this.nextExchangeNumber();
    this.note(order);
    for (const text of orderResponses(order, Request.new)) this.tell(order.account, order.treatment, text);
    this.exchange.enter(order);
  }

  /** Also what the exchange or the broker does by himself. */
  end(order: Order, status: Status, reason = ''): void {
    // Must be worked out before the status is overwritten. What was still on its way, or ends for
    // a reason, is answered like a new order; the rest like a cancellation.
    const request = order.status === 'OMS XMITTED' || reason ? Request.new : Request.cancel;
    order.status = status;
    order.reason = reason;
    this.note(order);
    this.tell(order.account, order.treatment, orderResponse(order, request));
  }

  private trigger(order: Order): void {
    order.hasTriggered = true;
    this.tell(order.account, order.treatment, stopLossTriggered(order));
  }

  private trade(order: Order, quantity: number, price: number): void {
    const { account, scrip, product, side } = order;
    order.traded += quantity;
    // After 40 of 100 the order stays pending, though the step noted below says EXECUTED for those
    // 40.
    if (order.traded === order.quantity) order.status = 'EXECUTED';
    this.note(order, { status: 'EXECUTED', quantity, price });
    const pending = order.quantity - order.traded;
    const trade = { order, number: this.nextNumber(), quantity, price, pending, at: this.world.now() };
    this.trades.push(trade);
    // Fetched now, not when the booking is due: after a reset, a late booking goes into the old
    // books, which the desk no longer uses.
    const { positions } = this.books(account);
    const book = () => positions.of(scrip, product).book(side, quantity, price);
    // A treatment with bookedLateMs 0 books at once even on a slow day; only a missing value falls
    // back on lagMs.
    const { bookedLateMs = this.lagMs } = order.treatment;
    if (bookedLateMs) this.world.after(bookedLateMs, book);
    else book();
    // Sent before the cover is balanced, so the client hears of the trade before the legs that
    // follow from it.
    this.tell(account, order.treatment, tradeConfirmation(trade));
    if (order.cover) this.balance(order.cover, order, quantity);
  }

  /** What the main leg opens gets its legs; what one leg closes, the other no longer has to. */
  private balance(cover: Cover, traded: Order, quantity: number): void {
    // Each part that trades is covered at once: fills of 40 and 60 create a stop loss of 40 and
    // then raise it to 100.
    if (traded === cover.main) {
      // Trailing counts from the price at the first fill; later fills leave it alone.
      cover.jumpsFrom ||= this.world.quote(traded.scrip).last;
      if (cover.stopLoss) cover.stopLoss.quantity += quantity;
      else cover.stopLoss = this.addLeg(cover, Leg.stopLoss, quantity);
      if (cover.profit) cover.profit.quantity += quantity;
      else if (traded.product === 'B') cover.profit = this.addLeg(cover, Leg.profit, quantity);
      return;
    }
    if (isOpen(cover.main)) this.end(cover.main, 'CANCELLED');
    for (const other of openLegs(cover)) {
      if (other === traded) continue;
      // With both legs at 100, a profit trade of 30 cuts the stop loss to 70. When the other 70
      // trade, nothing would be left of it, so it is cancelled.
      if (other.quantity - other.traded > quantity) other.quantity -= quantity;
      else this.end(other, 'CANCELLED');
    }
    if (openQuantity(cover) === 0) cover.status = 'COMPLETED';
  }

  private addLeg(cover: Cover, leg: number, quantity: number, price = 0): Order {
    const now = this.world.now();
    // The copy shares the main leg's cover, which is how its trades come back to balance. Its
    // empty treatment puts the match a step later, so the caller can store the leg in the cover
    // before it trades.
    const order: Order = {
      ...cover.main,
      ...legOf(cover, leg, quantity, price),
      status: 'OMS XMITTED',
      reason: '',
      traded: 0,
      gatewayNumber: this.nextNumber(),
      exchangeNumber: '',
      placedAt: now,
      changedAt: now,
      hasTriggered: false,
      treatment: {},
      steps: [],
    };
    this.orders.push(order);
    this.accept(order, 'PENDING');
    return order;
  }

  private trail(scrip: Scrip, quote: Quote): void {
    for (const cover of this.covers)
      if (cover.main.scrip === scrip && trail(cover, quote))
        this.tell(cover.main.account, {}, orderResponse(cover.stopLoss!, Request.modify));
  }

  /** Message 250. Its answers come on the socket. */
  convert({ fields, session }: Message): string {
    // Takes the first treatment whatever client number it names; lagMs applies only when none is
    // waiting.
    const treatment = this.treatments.shift() ?? { lateMs: this.lagMs };
    if (treatment.refusedBy === 'answer') return `64=250|5022=${treatment.refuse}`;
    const scrip = this.world.scrip(fields['1'], fields['7']);
    if (session && scrip)
      this.later(treatment, () => this.convertPosition(session, scrip, fields, treatment));
    return treatment.says ? `64=250|5022=${treatment.says}` : '64=250';
  }

  private convertPosition(session: Session, scrip: Scrip, fields: Fields, treatment: Treatment): void {
    const { account } = session;
    const product = fields['368'] ?? '';
    const quantity = Number(fields['12']);
    const side = fields['11'] === '2' ? 'S' : 'B';
    const books = this.books(account);
    const source = books.positions.of(scrip, fields['455'] ?? '');
    const cover = this.covers.find(({ main }) => main.gatewayNumber === fields['496']);
    const answer = (code: 251 | 252, status: ConversionStatus, reason?: string) =>
      this.tell(account, treatment, conversionAnswer(code, scrip, quantity, product, status, reason));

    const problem =
      treatment.refusedBy === 'gateway'
        ? treatment.refuse
        : this.convertsCopies
          ? undefined
          : this.numberProblem(fields, session.token);
    answer(251, problem ? 'OMS REJECT' : 'OMS XMITTED', problem);
    if (problem) return;
    const convert = (): string | undefined => {
      // Written as a negation so that NaN, from a missing quantity, is refused as well.
      if (!(quantity > 0) || source.product === product || !['M', 'D', 'PT'].includes(product))
        return 'This conversion is not possible';
      // A sold position that moves to a delivering product needs shares like a delivery sale, so
      // it passes the same checks.
      const isSale = side === 'S' && delivers({ scrip, product }) && !delivers(source);
      const problem = isSale && this.deliveryProblem(account, scrip, quantity);
      if (problem) return problem;
      const release = isSale ? blockedFor(books, scrip, quantity) : undefined;
      if (!books.positions.convert(source, product, side, quantity)) return 'The position is smaller';
      // Counted only once the positions have moved, so a refused conversion leaves it as it was.
      if (release) release.converted = (release.converted ?? 0) + quantity;
      return undefined;
    };
    const reason = treatment.refuse ?? convert();
    if (!reason && cover) {
      for (const order of [cover.main, ...openLegs(cover)]) if (isOpen(order)) this.end(order, 'CANCELLED');
      // openQuantity is 0 for this status, so a later cancellation sends no exit for a position
      // that has moved.
      cover.status = 'CONVERTED';
    }
    answer(252, reason ? 'OMS REJECT' : cover ? 'CONVERTED' : 'PENDING', reason);
  }

  /**
   * Without a second argument the step repeats the order's own status, quantity and price; a trade
   * passes its own.
   */
  private note(order: Order, { status, quantity, price }: Omit<Step, 'at'> = order): void {
    order.steps.push({ status, quantity, price, at: this.world.now() });
  }

  private tell({ userId }: Account, { isSilent, told, toldLateMs }: Treatment, text: string): void {
    if (isSilent || told === 'never' || (told === 'later' && ACKNOWLEDGED.test(text))) return;
    const push = () => {
      for (let times = told === 'twice' ? 2 : 1; times > 0; times--)
        this.world.push(text, 'interactive', userId);
    };
    // Checked against a reset only when delayed.
    if (toldLateMs) this.world.after(toldLateMs, this.untilReset(push));
    else push();
  }

  private nextExchangeNumber(): string {
    // Number 7 becomes 1100000000000007, which has 16 digits up to 99999999999.
    return `11000${this.nextNumber().padStart(11, '0')}`;
  }

  /** They begin again with each day, but for what is still open under one. */
  private nextNumber(): string {
    const number = String(++this.lastNumber);
    // Tries on until no listed order has the number: if one still has 3, then 4 follows 2.
    return this.orders.some(({ gatewayNumber }) => gatewayNumber === number) ? this.nextNumber() : number;
  }

  /** Of an order till date, which has it on all its days. */
  private nextLongTermId(): string {
    // The first is 800001. The count does not start again with the day, as these orders outlive
    // it.
    return String(800_000 + ++this.lastLongTermId);
  }
}
