/*
 * Makes up twenty news items for a request that gives both field 1 and field 2, and returns the
 * page asked for as JSON text.
 */
import { moment, page } from '../content/answer';
import { type Call, reply, type ServiceMethods } from '../types';

const DAY_MS = 86_400_000;
const PAGE_SIZE = '8';

const HEADLINES = [
  'Shares of &ldquo;ABC Industries&rdquo; in demand after a large order',
  'Banks &amp; insurers lead the market higher',
  'Delta Cooling expands its works at Pune',
  'Steel makers: prices rise from Monday',
  'Crude eases, refiners gain',
];

/** The news service writes what is no plain character as a reference, quotes above all. */
function news({ fields, world }: Call) {
  if (!fields['1'] || !fields['2']) return reply('');
  // The headlines repeat after five, so the number in brackets tells items apart; each item is a
  // day older than the one before.
  const items = Array.from({ length: 20 }, (_, place) => {
    const Heading = `${HEADLINES[place % HEADLINES.length]} (${place + 1})`;
    return {
      Date: moment(world.now() - place * DAY_MS),
      Heading,
      Description:
        `&lt;p&gt;${Heading}.&lt;/p&gt;&lt;p&gt;Dealers expect &lt;b&gt;calm&lt;/b&gt; trade. ` +
        '&lt;a href=&quot;https://news.example/markets&quot;&gt;The whole story&lt;/a&gt;&lt;/p&gt;',
    };
  });
  const Value = page(items, fields['3'], PAGE_SIZE);
  // A page past the end gives an empty text, not JSON with an empty list.
  return reply(Value.length > 0 ? JSON.stringify({ Value }) : '');
}

export const methods: ServiceMethods = { 'TessvalJSONWCF.svc/GetNewsDetailsForApps': news };
