import { html, json, type Pages, reply, type ServiceMethods } from '../types';

const PARTNER = '/fund-partner';

export const methods: ServiceMethods = {
  'TessvalJSONWCF.svc/GetBigSavingInfo': () =>
    reply(
      '<p><b>Let idle money work</b></p><p>Move what you do not trade with into a liquid fund, and back within a day.</p>' +
        '<ul><li>No entry or exit load</li><li>From Rs. 500</li></ul>',
    ),
};

export const pages: Pages = {
  'GET /pages/tour': () => html('<h1>A tour of the application</h1>'),
  'GET /pages/store': () => html('<h1>The store</h1>'),
  /** Gives the client's details back in a form that only the partner can read. */
  [`POST ${PARTNER}/revevaserver/ssapipostnew/rmf/prod/SimplySave/Encrypt`]: ({ body }) => {
    const details: { value: string }[] = JSON.parse(new URLSearchParams(body).get('data') ?? '[]');
    const EncryptResult = details.map(({ value }) => ({ value: Buffer.from(value).toString('base64') }));
    return json({ EncryptResult });
  },
  [`GET ${PARTNER}/distributorLive/DestInterface/checkUrl`]: ({ query }) =>
    html(`<h1>Fund partner</h1><p>${Buffer.from(query.get('EmailID') ?? '', 'base64')}</p>`),
};
