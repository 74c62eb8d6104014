import { html, type PageRequest, type Pages, type Texts } from '../types';

export const configuration: Texts = { EDIS_REQUEST_NEWTESSVAL_URL: '{origin}/pages/depository' };

interface Delivery {
  ISIN: string;
  Quantity: number;
  ISINName: string;
}

/** "{ISIN:'INE1',Quantity:5,ISINName:'A $ B'}", one or a list in brackets. "$" stands for "&". */
function deliveriesIn(text: string): Delivery[] {
  return [...text.matchAll(/\{ISIN:'(.*?)',Quantity:(\d+),ISINName:'(.*?)'\}/g)].map(
    ([, isin = '', quantity, name = '']) => ({
      ISIN: isin,
      Quantity: Number(quantity),
      ISINName: name.replaceAll('$', '&'),
    }),
  );
}

const escaped = (text: string) => text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);

function answer(status: string, depository: string, deliveries: readonly Delivery[]): string {
  const reference = `REF${deliveries.length}${deliveries[0]?.ISIN ?? ''}`;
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

/**
 * Where a client authorises deliveries. The page leaves the outcome in its hidden field, and sends it to the
 * window that opened it.
 */
function depositoryPage({ query, world }: PageRequest) {
  const request = new Map(
    Buffer.from(query.get('enct')?.replaceAll(' ', '+') ?? '', 'base64')
      .toString()
      .split('&')
      .map((pair) => [pair.slice(0, pair.indexOf('=')), pair.slice(pair.indexOf('=') + 1)]),
  );
  const depository = escaped(request.get('depository') ?? '');
  const deliveries = deliveriesIn(request.get('ScripDetails') ?? '');
  if (!world.session(request.get('sessionID')) || deliveries.length === 0)
    return html('<h1>This request is not valid</h1>');
  const rows = deliveries.map(
    ({ ISINName, ISIN, Quantity }) => `<li>${escaped(ISINName)} (${escaped(ISIN)}): ${Quantity}</li>`,
  );
  const button = (label: string, status: string) => {
    const value = escaped(answer(status, request.get('depository') ?? '', deliveries));
    return `<button data-answer="${value}" onclick="tell(dataset.answer)">${label}</button>`;
  };
  return html(`<!doctype html><meta name="viewport" content="width=device-width">
<title>${depository}</title>
<h1>${depository}: authorise delivery</h1>
<ul>${rows.join('')}</ul>
<input type="hidden" id="hdfldresponse">
<script>
  function tell(respdata) {
    hdfldresponse.value = respdata;
    window.opener?.postMessage({ messageCode: 'EDISResp', respdata }, '*');
  }
</script>
${button('Authorise', 'Success')} ${button('Refuse', 'Failure')}`);
}

export const pages: Pages = { 'GET /pages/depository': depositoryPage };
