/*
 * Writes the client's net positions as rows of text, either one per position or with an extra row
 * that sums a scrip over the exchanges that list it. Turnovers supply the figures, for the day or
 * since opening as the request asks, and `rowText` turns them into columns for both methods. The
 * second method splits a combined position by exchange and limits what may be closed on each.
 * Column order is fixed, so values that do not apply are filled with a blank, 0 or -1.
 */
import { clientOf } from '../clients';
import { combinedSegmentOf, counterparts, scripOf } from '../combined';
import type { Books } from '../orders/books';
import { countsLots } from '../orders/order';
import { type Position, Turnover } from '../orders/positions';
import { contractTexts, productText } from '../orders/words';
import { rupees } from '../records';
import { type Call, type Fields, refusal, reply, type Scrip, type ServiceMethods, worldPart } from '../types';
import { fromBooks } from './orders';

const TRADING = 'TradingJSONWCF.svc';
const SINCE_OPENED = '1';

/** Some servers count positions in units where their orders count lots: `positionRecords(world).inUnits = true`. */
export const positionRecords = worldPart(() => ({ inUnits: false }));

/**
 * The last two fields are set just for scrips of several exchanges; `rowText` writes -1 for a
 * missing `preferred` and falls back on the scrip's own segment without `combined`.
 */
interface Row {
  product: string;
  traded: Turnover;
  /** How much of it may be closed on this exchange. */
  allowed: number;
  /** Where a position that lies on several exchanges is traded. */
  preferred?: Scrip;
  combined?: ReturnType<typeof combinedSegmentOf>;
}

function rowText({ traded, product, allowed, preferred, combined }: Row, { world }: Call): string[] {
  const { scrip, netQuantity } = traded;
  const { last, bids, asks } = world.quote(scrip);
  // Takes the number of decimals from how a zero price is written: `0.00` has 4 characters and
  // gives 2, `0.0000` gives 4.
  const decimals = rupees(scrip, 0).length - 2;
  const [exchange, ...contract] = contractTexts(scrip, world);
  const segment = combined?.id ?? scrip.mappedSegment;
  // These values become a single column, joined by commas. The best ask comes before the best bid,
  // and the last price stands in where a side of the book is empty.
  const data = [
    combined?.shown ?? exchange,
    ...contract,
    productText(scrip, product, world),
    scrip.lot,
    scrip.tick,
    rupees(scrip, asks[0]?.price ?? last),
    rupees(scrip, bids[0]?.price ?? last),
    scrip.locator,
    combined?.id ?? scrip.segment,
    scrip.token,
    netQuantity,
    0,
  ];
  // Where lots are counted but units wanted, quantities are multiplied by the lot: 2 lots of 50
  // are shown as 100. The quantity inside `data` stays as it is.
  const units = countsLots(scrip) && positionRecords(world).inUnits ? scrip.lot : 1;
  return [
    '',
    netQuantity * units,
    traded.netPrice.toFixed(decimals),
    rupees(scrip, last),
    traded.profitAt(last).toFixed(2),
    productText(scrip, product, world),
    traded.buyValue.toFixed(2),
    traded.sellValue.toFixed(2),
    traded.buyQuantity * units,
    traded.sellQuantity * units,
    traded.averageBuy.toFixed(decimals),
    traded.averageSell.toFixed(decimals),
    traded.netValue.toFixed(2),
    '',
    scrip.locator,
    segment,
    scrip.token,
    scrip.instrument,
    scrip.lot,
    ...scrip.factors,
    data.join(','),
    0,
    allowed,
    preferred?.mappedSegment ?? -1,
    preferred?.token ?? -1,
  ].map(String);
}

const turnoverOf = (position: Position, { 5023: type }: Fields): Turnover =>
  type === SINCE_OPENED ? position.whole : position.day;

/** The positions of one product in what one exchange lists like another. */
function related(books: Books, { scrip, product }: Position, { world }: Call): Position[] {
  const listed = counterparts(world, scrip);
  return books.positions.all.filter((other) => other.product === product && listed.includes(other.scrip));
}

function combinedRow(positions: Position[], preferred: Scrip, fields: Fields): Row {
  // The sum is kept under the preferred scrip, so the combined row takes its contract, price and
  // lot from there.
  const traded = new Turnover(preferred);
  for (const position of positions) traded.include(turnoverOf(position, fields));
  // Needs at least one position; the caller makes sure by comparing the first with its own.
  const { product } = positions[0]!;
  const combined = combinedSegmentOf(preferred);
  return { product, traded, allowed: traded.netQuantity, preferred, combined };
}

/**
 * With interoperability a scrip of several exchanges has a row for all of them before those of each; without it
 * the rows end before the columns about it.
 */
function netPosition(books: Books, call: Call) {
  const { fields, world } = call;
  // `A` asks for all products, as does a missing field.
  const asked = fields['368'] ?? 'A';
  const positions = books.positions.all.filter(({ product }) => asked === 'A' || product === asked);
  const isCombined = fields['1'] === '1';
  const rows = positions.flatMap((position): Row[] => {
    const traded = turnoverOf(position, fields);
    const row = { product: position.product, traded, allowed: traded.netQuantity };
    const [preferred, ...others] = counterparts(world, position.scrip, clientOf(call)?.preferredCash);
    // A scrip with no counterpart on another exchange gets a plain row even when combined rows are
    // asked for.
    if (!isCombined || !preferred || others.length === 0) return [row];
    const parts = related(books, position, call);
    const own = { ...row, preferred };
    // Related positions each pass here, but just the first of them adds the combined row, so the
    // sum appears once.
    return parts[0] === position ? [combinedRow(parts, preferred, fields), own] : [own];
  });
  return reply(
    rows
      .map((row) => rowText(row, call))
      .map((texts) => (isCombined ? texts : texts.slice(0, 25)).join('|'))
      .join('$'),
  );
}

/** One combined position by exchange. What they close together is no more than its net quantity. */
function partsOfPosition(books: Books, call: Call) {
  const { fields, world } = call;
  const scrip = scripOf(world, fields['1'], fields['-1']);
  const position =
    scrip &&
    books.positions.all.find(
      (each) => each.product === fields['368'] && counterparts(world, scrip).includes(each.scrip),
    );
  if (!position) return refusal('No combined position');
  const parts = related(books, position, call).map((part) => turnoverOf(part, fields));
  const net = parts.reduce((sum, { netQuantity }) => sum + netQuantity, 0);
  // What is left to close, handed down from part to part in their order.
  let open = Math.abs(net);
  const rows = parts.map((traded): Row => {
    // Parts of 30, 20 and -10 have a net of 40: the first may close 30, the second the remaining
    // 10 and the third, which lies against the net, 0. For a short net the sign turns the
    // quantities positive here and the result negative again below. A net of 0 allows nothing.
    const closes = Math.min(open, Math.max(0, traded.netQuantity * Math.sign(net)));
    open -= closes;
    return { product: position.product, traded, allowed: closes * Math.sign(net), preferred: scrip };
  });
  return reply(rows.map((row) => rowText(row, call).join('|')).join('$'));
}

export const methods: ServiceMethods = {
  [`${TRADING}/GetNetPositionCalyrApp`]: fromBooks(netPosition),
  [`${TRADING}/GetBulkOrderEntryScripCalyrApp`]: fromBooks(partsOfPosition),
};
