/*
 * Serves three lists of messages: the steps of the client's own orders, the broker's notices and
 * the announcements of the exchanges. Order messages are derived from the books at each request
 * and paged; the other two come from lists kept with the world. Rows have `|` between their
 * fields, and free text passes through `plain` before it is joined to them.
 */
import type { Books } from '../orders/books';
import { plain, productText } from '../orders/words';
import { rupees } from '../records';
import { clockTime, DAY_MS, dayMonthYear } from '../time';
import { type Call, reply, type ServiceMethods, worldPart } from '../types';
import { fromBooks } from './orders';
import { page } from './tillDate';

const TRADING = 'TradingJSONWCF.svc';
const HOUR_MS = 3_600_000;

const timeText = (at: number) => `${dayMonthYear(at)} ${clockTime(at)}`;

/** Each step that an order has taken, the newest first. */
function orderMessages({ orders, earlier }: Books, { fields, world }: Call) {
  const messages = [...earlier, ...orders].flatMap((order) => {
    const { scrip, side, reason, product } = order;
    return order.steps.map(({ status, quantity, price, at }) => {
      const terms = `${side === 'B' ? 'Buy' : 'Sell'} ${quantity} ${scrip.symbol} at ${rupees(scrip, price)}`;
      // The reason belongs to the order and not to the step, so it follows each step of that
      // order; an empty one adds nothing.
      const text = `${terms}, ${productText(scrip, product, world)}: ${status}${reason && `. ${reason}`}`;
      return { at, row: [timeText(at), order.clientNumber, plain(text)].join('|') };
    });
  });
  // The sort is stable, so steps of the same moment keep the order they had before it. Reversing
  // first puts the later of them on top.
  const rows = messages.reverse().sort((one, other) => other.at - one.at);
  return page(
    rows.map(({ row }) => row),
    fields['681'],
    fields['682'],
  );
}

interface BrokerMessage {
  at: number;
  subject: string;
  text: string;
}

/** What the broker has to say to everybody, the newest first. */
export const brokerMessages = worldPart((world): BrokerMessage[] => {
  const now = world.now();
  return [
    { at: now - HOUR_MS, subject: 'Margins', text: 'Margins of stock futures rise by 2 % from Monday.' },
    {
      at: now - DAY_MS,
      subject: 'Settlement holiday',
      text: 'Thursday is a holiday of the clearing houses: shares sold on Wednesday are paid for on Friday.',
    },
    { at: now - 4 * DAY_MS, subject: 'Statements', text: 'Your statement of last month is ready.' },
  ];
});

interface ExchangeMessage {
  at: number;
  mappedSegment: number;
  text: string;
}

const ANNOUNCED = [
  'The price band of HILLCEM is now 10 %.',
  'Members are asked to reconcile their collateral before 5 pm.',
  'Trading in GANGATEX moves to the trade-for-trade segment tomorrow.',
  'The pre-open session has ended. The normal market is open.',
  'The test of the disaster recovery site takes place on Saturday.',
];

/** What each exchange has told in the last hours, the newest first. */
export const exchangeMessages = worldPart((world): ExchangeMessage[] => {
  // Many scrips share a mapped segment; the set leaves one of each, so an announcement appears
  // once per segment.
  const segments = [...new Set(world.scrips.map(({ mappedSegment }) => mappedSegment))];
  // The half hour keeps ages off the full hours: they run from 0.5 to 4.5 hours, so a span of 1
  // hour covers one announcement and a span of 3 covers three.
  return segments.flatMap((mappedSegment) =>
    ANNOUNCED.map((text, place) => ({ at: world.now() - (place + 0.5) * HOUR_MS, mappedSegment, text })),
  );
});

function messagesOfExchange({ fields, world }: Call) {
  // The span is in hours. A missing, zero or unreadable value counts as 1.
  const since = world.now() - (Number(fields['6001']) || 1) * HOUR_MS;
  const asked = exchangeMessages(world).filter(
    ({ at, mappedSegment }) => String(mappedSegment) === fields['1'] && at >= since,
  );
  return reply(asked.map(({ at, text }) => `${timeText(at)}|${plain(text)}`).join('$'));
}

export const methods: ServiceMethods = {
  [`${TRADING}/GetOrderMessagesPagingApps`]: fromBooks(orderMessages),
  [`${TRADING}/GetBrokerMessagesApps`]: fromBooks((_, { world }) =>
    reply(
      brokerMessages(world)
        .map(({ at, subject, text }) => [timeText(at), plain(subject), plain(text)].join('|'))
        .join('$'),
    ),
  ),
  [`${TRADING}/GetExchangeMessagesApps`]: fromBooks((_, call) => messagesOfExchange(call)),
};
