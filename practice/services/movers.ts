import { writeFields } from '../fields';
import { tradeValue } from '../orders/order';
import { contractFields, percentChange } from '../records';
import type { Message, Messages, Quote, Scrip } from '../types';

interface Listed {
  scrip: Scrip;
  quote: Quote;
}

const LISTED = 25;
const FIRST_KIND = '1';

const change = ({ quote }: Listed) => quote.last / quote.close;
const traded = ({ scrip, quote }: Listed) => tradeValue(scrip, quote.volume, quote.average);
const volume = ({ quote }: Listed) => quote.volume;

const OPTIONS = '3';
/** The most active futures and options are one list, and on this segment also those that move most. */
const DERIVATIVES = 'F';
const BSE_CURRENCY = '38';

/** Scrips of the segment; of its shares only those of the index that the request names. The highest first. */
function ranked({ fields, world }: Message, by: (listed: Listed) => number, isMixed = false): Listed[] {
  const segment = Number(fields['1']);
  const index = world.indices.find(({ name }) => name.toUpperCase() === fields['32']?.toUpperCase());
  const isWanted = (scrip: Scrip) =>
    scrip.segment === segment && (isMixed || Boolean(scrip.optionType) === (fields['38'] === OPTIONS));
  const members = index?.members.filter(isWanted) ?? [];
  return (members.length > 0 ? members : world.scrips.filter(isWanted))
    .map((scrip) => ({ scrip, quote: world.quote(scrip) }))
    .sort((a, b) => by(b) - by(a));
}

/** Here prices are scaled alike, whatever the locator of the contract. */
const CURRENCIES = new Set([13, 14, 38, 39]);
const CURRENCY_LOCATOR = 10_000_000;

function record({ scrip, quote }: Listed): string {
  const scale = CURRENCIES.has(scrip.segment) ? CURRENCY_LOCATOR / scrip.locator : 1;
  return writeFields(
    {
      ...contractFields(scrip),
      8: quote.last * scale,
      92: quote.close * scale,
      87: quote.last < quote.close ? '-' : '+',
      99: percentChange(quote).replace('-', ''),
      79: quote.volume,
      91: (tradeValue(scrip, quote.volume, quote.average) / 100_000).toFixed(2),
    },
    '$',
  );
}

/** Over HTTP the list has a header row of its own. */
function answer(
  { fields, channel }: Message,
  codes: [http: number, socket: number],
  found: Listed[],
  most: number,
): string {
  const count = Number(fields['36']);
  const rows = found.slice(0, count > 0 ? count : most).map(record);
  const list = [`36=${rows.length}`, ...rows].join('|');
  const head = `1=${fields['1']}|38=${fields['38']}`;
  if (channel === 'http') return `64=${codes[0]}|${head}#${list}`;
  return `64=${codes[1]}|95=${fields['95']}|${head}|${list}`;
}

/** Where futures and options are one list, it has the first ones of each. */
function firstOfEach(all: Listed[]): Listed[] {
  const kind = (isOption: boolean) =>
    all.filter(({ scrip }) => Boolean(scrip.optionType) === isOption).slice(0, LISTED);
  const first = new Set([...kind(true), ...kind(false)]);
  return all.filter((listed) => first.has(listed));
}

function list(
  message: Message,
  codes: [http: number, socket: number],
  all: Listed[],
  isMixed: boolean,
): string {
  const found = isMixed ? firstOfEach(all) : all;
  return answer(message, codes, found, isMixed ? found.length : LISTED);
}

export const messages: Messages = {
  '157': (message) => {
    const isMixed = message.fields['38'] === DERIVATIVES && message.fields['1'] === BSE_CURRENCY;
    const gainersFirst = ranked(message, change, isMixed);
    const found =
      message.fields['95'] === FIRST_KIND
        ? gainersFirst.filter((listed) => change(listed) >= 1)
        : gainersFirst.filter((listed) => change(listed) < 1).reverse();
    return list(message, [161, 158], found, isMixed);
  },
  '159': (message) => {
    const by = message.fields['95'] === FIRST_KIND ? volume : traded;
    const isMixed = message.fields['38'] === DERIVATIVES;
    return list(message, [162, 160], ranked(message, by, isMixed), isMixed);
  },
};
