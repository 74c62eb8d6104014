/*
 * Serves fixed pages around the application: the text about a liquid fund, a tour, a store, and
 * two addresses of a fund partner. The partner's pair belongs together, as the second decodes the
 * base64 form that the first produces.
 */
import { html, json, type Pages, reply, type ServiceMethods } from '../types';

const PARTNER = '/fund-partner';

const picture =
  '<svg xmlns="http://www.w3.org/2000/svg" width="320" height="90"><path d="M0 80L110 60L210 45L320 12V90H0Z" fill="#2f6fde"/></svg>';
/**
 * The drawing is put into the page itself as a data address, so that showing it takes no second
 * request.
 */
const GROWTH = `data:image/svg+xml;base64,${Buffer.from(picture).toString('base64')}`;

export const methods: ServiceMethods = {
  'TessvalJSONWCF.svc/GetBigSavingInfo': () =>
    reply(
      '<h1>Let idle money work</h1><p>Move what you do not trade with into a liquid fund, and back within a day.</p>' +
        `<p><img alt="Growth over three years" src="${GROWTH}"></p>` +
        '<h2>What it brought</h2><table><tr><th>Period</th><th>Fund</th><th>Savings account</th></tr>' +
        '<tr><td>1 year</td><td>6.9%</td><td>3.0%</td></tr><tr><td>3 years</td><td>6.4%</td><td>3.0%</td></tr></table>' +
        '<ul><li>No entry or exit load</li><li>From Rs. 500</li></ul><p><a href="https://example.com/fund">Terms of the fund</a></p>',
    ),
};

export const pages: Pages = {
  'GET /pages/tour': () => html('<h1>A tour of the application</h1>'),
  'GET /pages/store': () => html('<h1>The store</h1>'),
  /** Gives the client's details back in a form that only the partner can read. */
  [`POST ${PARTNER}/revevaserver/ssapipostnew/rmf/prod/SimplySave/Encrypt`]: ({ body }) => {
    // The body is a form whose field "data" holds a JSON list. Without that field the list is
    // empty, and so is the result.
    const details: { value: string }[] = JSON.parse(new URLSearchParams(body).get('data') ?? '[]');
    // Keeps the order of the list, so the caller can match results to details by position;
    // properties other than the value are dropped.
    const EncryptResult = details.map(({ value }) => ({ value: Buffer.from(value).toString('base64') }));
    return json({ EncryptResult });
  },
  // Expects EmailID in base64, as given out above. Inside the template the decoded bytes become
  // UTF-8 text, and a missing parameter leaves the paragraph blank.
  [`GET ${PARTNER}/distributorLive/DestInterface/checkUrl`]: ({ query }) =>
    html(`<h1>Fund partner</h1><p>${Buffer.from(query.get('EmailID') ?? '', 'base64')}</p>`),
};
