import type { Books } from '../orders/books';
import { OrderDesk } from '../orders/desk';
import { type Call, type Messages, type Reply, refusal, type ServiceMethod, worldPart } from '../types';

/**
 * The books of orders, trades and positions, and the way to steer what becomes of a request:
 *
 *     const desk = orders(broker.world);
 *     desk.treat({ refuse: 'Margin is short by Rs. 1,200.00' });  // the next request; an order ends as OMS REJECT
 *     desk.treat({ refuse: 'Server busy', refusedBy: 'gateway' }); // already in the acknowledgement
 *     desk.treat({ refuse: 'Not today', refusedBy: 'answer' });    // in the answer to the request, and nowhere else
 *     desk.treat({ refuse: 'Outside the band', refusedBy: 'exchange', fill: 4 }); // when 4 of it have traded
 *     desk.treat({ refuse: 'Margin is short', told: 'never' });    // only the book says so; or 'twice'
 *     desk.treat({ told: 'later' });     // the word of the gateway is lost, what comes after it is told
 *     desk.treat({ toldLateMs: 20_000 }); // the books know long before the client hears of it
 *     desk.treat({ arrivesLateMs: 300 }); // what is sent after it overtakes it
 *     desk.treat({ refuse: 'Margin is short', lateMs: 3000 });     // after so long
 *     desk.end(order, 'A.CANCEL');       // by himself: the broker, or with 'CANCELLED' or 'ORDER ERROR' the exchange
 *     desk.treat({ isSilent: true });    // carried out, but the client hears nothing, as when a reply is lost
 *     desk.treat({ says: 'Order placed' }); // taken, in words of its own
 *     desk.treat({ isInstant: true });   // all is told on the socket before the request itself is answered
 *     desk.treat({ fill: 'all' });       // trades at once, whatever the market
 *     desk.treat({ fill: 0 }, 3);        // the next three stay pending for good
 *     desk.treat({ fill: 40 });          // 40 trade at once, the rest never
 *     desk.treat({ lateMs: 1500 });      // nothing becomes of it for so long: orders, changes, conversions
 *     desk.treat({ after: isRead });     // the same until the test says so
 *     desk.treat({ bookedLateMs: 500 }); // the positions know of its trades so much later
 *     desk.lagMs = 2000;                 // of all trades, and positions are converted so much later; until reset()
 *     desk.convertsCopies = true;        // the gateway knows copies of orders by their number, and none of conversions
 *     desk.treat({ isFrozen: true });    // waits as FROZEN until desk.thaw(order)
 *     broker.world.trade(scrip, price, 25); // otherwise orders trade when the price reaches them, here 25
 *     setMarketState(broker.world, 1, '2'); // closes a segment: after-market orders only (services/market)
 *     desk.reset();                      // as at the start: one broker serves all tests of a file
 *
 * `desk.orders` and `desk.trades` hold what has come of it, `desk.books(account)` what each client has: his
 * positions, shares and money (`practice/orders/books.ts`). A request that never arrives:
 * `broker.behave('ProcessCommRequest', { message: '121', answer: 'cut', times: 1 })`.
 */
export const orders = worldPart((world) => new OrderDesk(world));

/** A service that answers a client from what is his, and nobody else. */
export const fromBooks =
  (answer: (books: Books, call: Call) => Reply): ServiceMethod =>
  (call) =>
    call.session
      ? answer(orders(call.world).books(call.session.account), call)
      : refusal('', { ResponseCode: '109' });

/** The same for requests without a session, which begin with the client's id: "ASHA01|HO|...", some of them escaped. */
export const fromBooksOfNamed =
  (answer: (books: Books, call: Call) => Reply): ServiceMethod =>
  (call) => {
    const { world, text } = call;
    const account = world.accounts.find(({ userId }) => userId === text.split(/\||%7C/)[0]);
    return account ? answer(orders(world).books(account), call) : refusal('Unknown client');
  };

export const messages: Messages = {
  '121': (message) => orders(message.world).take(message),
  '421': (message) => orders(message.world).take(message),
  '521': (message) => orders(message.world).take(message),
  '250': (message) => orders(message.world).convert(message),
};
