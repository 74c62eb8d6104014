import { CODE } from '../clients';
import {
  type Call,
  html,
  type Pages,
  type Reply,
  reply,
  type ServiceMethods,
  type Texts,
  worldPart,
} from '../types';

const TESSVAL = 'TessvalJSONWCF.svc';

/** Mobile numbers of known guests. */
export const guests = worldPart(() => new Set<string>());

function validateGuest({ fields, world }: Call): Reply {
  const kind = fields['5000'] ?? '';
  const isKnown = guests(world).has(fields['668'] ?? '');
  return reply(`${kind === '0' || kind === '2' || isKnown ? 0 : 3}|${kind}`);
}

function guestCode({ fields }: Call): Reply {
  if (fields['671'] === '1') return reply('0|Sent||0');
  return reply(`0|||${fields['670'] === CODE ? 1 : 2}`);
}

function guestLogin({ fields, world }: Call): Reply {
  guests(world).add(fields['668'] ?? '');
  return reply('0');
}

export const methods: ServiceMethods = {
  [`${TESSVAL}/GetClientPolicyApps`]: () =>
    reply(
      '<p>We keep your mobile number to send you codes.</p><p><a href="https://example.com">More</a></p>',
    ),
  [`${TESSVAL}/GetTermsConditionApps`]: () =>
    reply('<p>Prices are delayed for guests.</p><ul><li>No order can be placed.</li></ul>'),
  [`${TESSVAL}/CountryStateDropdown`]: () => reply('1|Gujarat|1$2|Karnataka|1$3|Maharashtra|1$9|Dubai|2'),
  [`${TESSVAL}/GuestValidation`]: validateGuest,
  [`${TESSVAL}/OTPValidate`]: guestCode,
  [`${TESSVAL}/GuestLogin`]: guestLogin,
};

export const pages: Pages = {
  'GET /pages/open-account': () => html('<h1>Open an account</h1>'),
};

export const configuration: Texts = {
  CLRA_OTPTIMER: '30',
  CLRA_CUSTOMER_CARE: '1800 000 111',
  TREVIAN_OPEN_ACC_URL: '{origin}/pages/open-account',
};
