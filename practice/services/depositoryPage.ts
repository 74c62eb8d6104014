import { html, type PageRequest, type Pages, type Texts, worldPart } from '../types';
import { sharesAt } from './depository';
import { orders } from './orders';

export const configuration: Texts = { EDIS_REQUEST_NEWTESSVAL_URL: '{origin}/pages/depository' };

interface Delivery {
  ISIN: string;
  Quantity: number;
  ISINName: string;
}

/**
 * "[{ISIN:'INE1',Quantity:5,ISINName:'A $ B'},...]": "$" stands for "&". The list is read as a whole or not at all: a
 * quotation mark in a name ends the name there.
 */
function deliveriesIn(text: string): Delivery[] {
  const records = [...text.matchAll(/\{ISIN:'([^'\\]*)',Quantity:(\d+),ISINName:'([^'\\]*)'\}/g)];
  if (text !== `[${records.map(([record]) => record).join(',')}]`) return [];
  return records.map(([, isin = '', quantity, name = '']) => ({
    ISIN: isin,
    Quantity: Number(quantity),
    ISINName: name.replaceAll('$', '&'),
  }));
}

const escaped = (text: string) => text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);

/** Each yes has a number of its own. */
const visits = worldPart(() => ({ count: 0 }));

function answer(
  status: string,
  depository: string,
  deliveries: readonly Delivery[],
  reference: string,
): string {
  return JSON.stringify({
    Status: status,
    Depository: depository,
    ScripDetails: JSON.stringify(
      deliveries.map(({ ISIN, Quantity }) => ({ ISIN, Status: status, Qty: Quantity, RefNo: reference })),
    ),
    RefNum: reference,
    BlkQty: deliveries[0]?.Quantity ?? 0,
  });
}

/** The pairs of the query that the application sends in one piece. */
const requestIn = (text: string) =>
  new Map(
    Buffer.from(text.replaceAll(' ', '+'), 'base64')
      .toString()
      .split('&')
      .map((pair) => [pair.slice(0, pair.indexOf('=')), pair.slice(pair.indexOf('=') + 1)]),
  );

/**
 * Where a client authorises deliveries: all, half of each, or none. The page leaves the outcome in its hidden
 * field, and sends it to the window that opened it; "Authorise, then refuse" answers again a second later.
 */
function depositoryPage({ query, world }: PageRequest) {
  const request = requestIn(query.get('enct') ?? '');
  const depository = request.get('depository') ?? '';
  const deliveries = deliveriesIn(request.get('ScripDetails') ?? '');
  if (!world.session(request.get('sessionID')) || deliveries.length === 0)
    return html('<h1>This request is not valid</h1>');
  const rows = deliveries.map(
    ({ ISINName, ISIN, Quantity }) => `<li>${escaped(ISINName)} (${escaped(ISIN)}): ${Quantity}</li>`,
  );
  const reference = `REF${++visits(world).count}`;
  const half = deliveries.map((each) => ({ ...each, Quantity: Math.floor(each.Quantity / 2) }));
  const all = answer('Success', depository, deliveries, reference);
  const none = answer('Failure', depository, deliveries, reference);
  const button = (label: string, first: string, later = '') =>
    `<button data-first="${escaped(first)}" data-later="${escaped(later)}" onclick="finish(dataset)">${label}</button>`;
  return html(`<!doctype html><meta name="viewport" content="width=device-width">
<title>${escaped(depository)}</title>
<h1>${escaped(depository)}: authorise delivery</h1>
<ul>${rows.join('')}</ul>
<input type="hidden" id="hdfldresponse">
<script>
  async function finish({ first, later }) {
    // this depository blocks the shares, and tells the broker by itself
    const isBlocking = ${depository === 'NSDL'};
    tell(isBlocking ? await (await fetch(location.href, { method: 'POST', body: first })).text() : first);
    if (later) setTimeout(tell, 1000, later);
  }
  function tell(respdata) {
    hdfldresponse.value = respdata;
    window.opener?.postMessage({ messageCode: 'EDISResp', respdata }, '*');
  }
</script>
${button('Authorise', all)} ${button('Authorise half', answer('Success', depository, half, reference))}
${button('Refuse', none)} ${button('Authorise, then refuse', all, none)}`);
}

/** No share is blocked twice. */
function block({ query, world, body }: PageRequest) {
  const session = world.session(requestIn(query.get('enct') ?? '').get('sessionID'));
  const result = JSON.parse(body);
  if (!session || result.Status !== 'Success') return html(body);
  const books = orders(world).books(session.account);
  const [{ ISIN, Qty }] = JSON.parse(result.ScripDetails);
  const { free, approved } = sharesAt(books, ISIN);
  if (Qty > free - approved) return html(JSON.stringify({ ...result, Status: 'Failure' }));
  books.authorise(ISIN, Qty, { reference: result.RefNum, isUnheard: world.isSparing });
  return html(body);
}

export const pages: Pages = {
  'GET /pages/depository': depositoryPage,
  'POST /pages/depository': block,
};
