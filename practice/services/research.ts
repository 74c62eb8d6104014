/*
 * Answers two calls, one for the notices sent to phones and one for the advice of the analysts.
 * Notices are dated back from the world's clock and filtered by the kind of user. Advice is stored
 * as percentages and turned into prices from the current quote at each call, then written as
 * elements with attributes inside a JSON table. Neither call changes the notices or the advice.
 */
import { moment } from '../content/answer';
import { rupees } from '../records';
import { DAY_MS } from '../time';
import { type Call, refusal, reply, type Scrip, type ServiceMethods, type World, worldPart } from '../types';

const TRADING = 'TradingJSONWCF.svc';
const MINUTE_MS = 60_000;

const timeText = (at: number) => moment(at).replace('T', ' ');

/**
 * The three texts must contain neither "|" nor "^", since notifications joins the fields with the
 * one and the notices with the other, without escaping.
 */
interface Notice {
  at: number;
  /** "A" for everybody, "R" for clients, "G" for guests. */
  mode: 'A' | 'R' | 'G';
  title: string;
  text: string;
  topic: string;
}

/** What was sent to phones, the newest first. */
const notices = worldPart((world): Notice[] => {
  // Nothing sorts the notices later, so the entries below must be written with the smallest age
  // first.
  const ago = (minutes: number) => world.now() - minutes * MINUTE_MS;
  const topic = 'SystemMessages';
  return [
    {
      at: ago(20),
      mode: 'A',
      title: 'Margins rise',
      text: 'Futures of shares need <b>2 %</b> more from Monday.',
      topic: 'Broker notices',
    },
    {
      at: ago(50),
      mode: 'R',
      title: 'Your pay-in has arrived',
      text: '25,000.00 can be traded with.',
      topic,
    },
    { at: ago(90), mode: 'G', title: 'Open an account', text: 'All it takes is ten minutes.', topic },
    {
      at: world.now() - DAY_MS,
      mode: 'A',
      title: 'Holiday',
      text: 'The exchanges are closed on 26 January.',
      topic,
    },
  ];
});

/** Those for everybody, and for this kind of user. */
const notifications = ({ fields, world }: Call) =>
  reply(
    notices(world)
      .filter(({ mode }) => mode === 'A' || mode === fields['1000'])
      .map(({ at, mode, title, text, topic }) => [text, timeText(at), mode, title, topic].join('|'))
      .join('^'),
  );

/** A kind of advice that may be a bracket order, and the plain order that ends it. */
const BRACKET = '103';
const PLAIN = '102';

interface Leg {
  side: 'Buy' | 'Sell';
  kind?: typeof PLAIN;
  /** Of the last price, in percent. */
  at: number;
  /**
   * Percentages of the same base as the price. An opening Buy has its stop below and its target
   * above, an opening Sell the other way round. The plain Sell that ends a Buy has them placed as
   * for a Buy: 101 and 104 around 103.
   */
  stopLoss: number;
  target: number;
}

const ADVISED: { segment: number; symbol: string; legs: Leg[] }[] = [
  {
    segment: 1,
    symbol: 'ABCIND',
    legs: [
      { side: 'Buy', at: 99, stopLoss: 97, target: 104 },
      { side: 'Sell', kind: PLAIN, at: 103, stopLoss: 101, target: 104 },
    ],
  },
  { segment: 5, symbol: 'GOLD', legs: [{ side: 'Sell', at: 100, stopLoss: 101, target: 98 }] },
  { segment: 3, symbol: 'OMEGABNK', legs: [{ side: 'Buy', at: 100, stopLoss: 98, target: 105 }] },
];

/**
 * Needed because the formatted advice carries bold tags inside an attribute. All four signs are
 * replaced in a single pass, so the ampersand of a reference just written is not escaped again.
 */
const escaped = (text: string) => text.replace(/[&<>"]/g, (each) => `&#${each.charCodeAt(0)};`);

function legRecord(world: World, scrip: Scrip, leg: Leg, id: string): string {
  const { side, kind = BRACKET, at, stopLoss, target } = leg;
  const price = (percent: number) => {
    // Takes the percentage of the close and rounds to whole ticks, so that the price is one that
    // can be ordered. A close of 10013 at 99 percent is 9912.87; with a tick of 5 that is 1983
    // steps, or 9915.
    const steps = Math.round((world.quote(scrip).close * percent) / 100 / scrip.tick);
    return rupees(scrip, steps * scrip.tick);
  };
  const attributes = {
    srecoid: id,
    sformattedreco: `${side} <b>${scrip.symbol}</b> at ${price(at)}`,
    denteredtime: timeText(world.now() - 30 * MINUTE_MS),
    surl: `https://research.example/?scrip=${scrip.symbol}&id=${id}`,
    enteredprice: price(at),
    slprice: price(stopLoss),
    sqprice: price(target),
    nbuysell: side === 'Buy' ? '1' : '2',
    subtypeid: kind,
    slongshort: side === 'Buy' ? 'L' : 'S',
  };
  const written = Object.entries(attributes).map(([name, value]) => `${name}="${escaped(value)}"`);
  return `<recochild ${written.join(' ')}/>`;
}

/** What the analysts advise: for every scrip, or for one. */
function recommendations({ fields, session, world }: Call) {
  // Advice needs a session, whereas the notices can be read without one.
  if (!session) return refusal();
  // The place is counted before anything is filtered out, so an id stays the same whether one
  // scrip or all are asked for. The second entry is "2" and its first leg "21".
  const Table = ADVISED.flatMap(({ segment, symbol, legs }, place) => {
    const scrip = world.scrips.find((each) => each.segment === segment && each.symbol === symbol);
    // The value -1 asks for every scrip. It would let an entry through whose scrip is not in the
    // world, which is why the next line tests for the scrip as well.
    const isAsked = fields['7'] === '-1' || fields['7'] === scrip?.token;
    if (!scrip || !isAsked) return [];
    const children = legs.map((leg, position) => legRecord(world, scrip, leg, `${place + 1}${position + 1}`));
    return [
      {
        sRecoId: String(place + 1),
        sScripDesc: [scrip.symbol, scrip.series || scrip.expiry].join(' '),
        nMarketSegmentId: scrip.mappedSegment,
        nToken: Number(scrip.token),
        sRecoDetails: `<r>${children.join('')}</r>`,
      },
    ];
  });
  return reply(JSON.stringify({ Table }));
}

export const methods: ServiceMethods = {
  [`${TRADING}/GetNotification`]: notifications,
  [`${TRADING}/GetRecommendations`]: recommendations,
};
