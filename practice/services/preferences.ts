/*
 * Answers calls about a user's order preferences, push messages, branches, offers, links and
 * indices, and draws a few pages such as map tiles. The methods table replies in text held
 * together by separators, the pages table in SVG or HTML. Most answers come from the constants
 * here, laid out by one shared helper. Two things change between calls: the preference rows got
 * from orderPreferences, which saving edits in place, and the set of silenced devices, reached
 * through the world.
 */
import {
  html,
  type PageReply,
  type PageRequest,
  type Pages,
  refusal,
  reply,
  type ServiceMethods,
  worldPart,
} from '../types';
import { orderPreferences } from './exchange';

const TESSVAL = 'TessvalJSONWCF.svc';

/** Devices that want no push messages. */
const silenced = worldPart(() => new Set<string>());

/** Code, name, address, longitude, latitude, city, pin, phones, category, status, contact, remark. */
const branches = [
  [
    'M1',
    'Fort',
    '12 Horniman Circle',
    72.8347,
    18.9322,
    'Mumbai',
    400001,
    '+91 22 5550 0101,+91 22 5550 0102',
    1,
    1,
    'Meera Joshi',
    'Head office',
  ],
  [
    'M2',
    'Andheri',
    '4 Station Road',
    72.8464,
    19.1197,
    'Mumbai',
    400058,
    '+91 22 5550 0140',
    2,
    1,
    'Ravi Nair',
    'Branch',
  ],
  [
    'P1',
    'Shivajinagar',
    '88 Jangli Maharaj Road',
    73.8478,
    18.5308,
    'Pune',
    411005,
    '+91 20 5550 0220',
    2,
    1,
    'Asha Kulkarni',
    'Branch',
  ],
  [
    'B1',
    'Indiranagar',
    '100 Feet Road',
    77.6412,
    12.9784,
    'Bengaluru',
    560038,
    '+91 80 5550 0310',
    3,
    1,
    'Kiran Rao',
    'Partner',
  ],
  [
    'D1',
    'Connaught Place',
    '7 Barakhamba Road',
    77.2256,
    28.6304,
    'Delhi',
    110001,
    '+91 11 5550 0400',
    4,
    1,
    'Neha Gupta',
    'Service desk',
  ],
];

/**
 * The colour fills only the background; the pale hills on top are the same in each picture.
 */
const picture = (colour: string): PageReply => ({
  type: 'image/svg+xml',
  body: `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 500 200"><path fill="${colour}" d="M0 0h500v200H0z"/><path fill="#fff" opacity=".3" d="M0 170L120 120L230 140L360 60L500 90V200H0z"/></svg>`,
});

/** Name, picture, link, who sees it, status. */
const offers = [
  [
    'Trade a month without brokerage',
    '{origin}/pages/offers/month.svg',
    'https://example.com/offers/month',
    2,
    1,
  ],
  [
    'Open an account in ten minutes',
    '{origin}/pages/offers/account.svg',
    'https://example.com/offers/account',
    0,
    1,
  ],
  ['Margin funding at 9 %', '{origin}/pages/offers/margin.svg', 'https://example.com/offers/margin', 1, 1],
];

const links = [
  ['NSE', 'https://example.com/nse'],
  ['BSE', 'https://example.com/bse'],
  ['MCX', 'https://example.com/mcx'],
];

/**
 * Cells are joined with "|" and rows with "$" and nothing is escaped, so no cell may contain
 * either sign. The commas between two phone numbers of a branch stay inside their cell. The
 * placeholder is filled in after the join, so it may stand in any column.
 */
const records = (rows: readonly (readonly (string | number)[])[], origin = '') =>
  rows.map((row) => row.join('|').replaceAll('{origin}', origin)).join('$');

/**
 * The number of branches is written out here, so it must be changed by hand when a row is added to
 * or taken from the branches above.
 */
const ABOUT = `<h2>About the practice broker</h2>
<p>It has traded on paper since this morning, on <b>every exchange of the country</b>.</p>
<table><tr><th>Founded</th><td>Today</td></tr><tr><th>Branches</th><td>5</td></tr></table>
<p>Write to <a href="https://example.com/contact">our desk</a>.</p>`;

/** Streets of a city that does not exist, the same at every zoom. */
const tile = ({ path }: PageRequest): PageReply => {
  // Only the last two numbers of the path count, so a path ending in 12/5/3 gives x 5 and y 3 and
  // the zoom of 12 is ignored. A path without numbers gives 0 and 0.
  const [x = 0, y = 0] = (path.match(/\d+/g) ?? []).slice(-2).map(Number);
  // Lies between 40 and 199: for x 5 and y 3 it is 368 % 160 + 40 = 88. At the most, the green
  // block starts at 211 and is 44 wide, so it ends at 255, still inside the tile of 256.
  const shift = ((x * 37 + y * 61) % 160) + 40;
  return {
    type: 'image/svg+xml',
    body: `<svg xmlns="http://www.w3.org/2000/svg" width="256" height="256"><path fill="#e9ecef" d="M0 0h256v256H0z"/><path stroke="#fff" stroke-width="8" d="M0 ${shift}H256M${shift} 0V256"/><path fill="#cfe3d0" d="M${shift + 12} ${shift + 12}h44v30h-44z"/></svg>`,
  };
};

const backOffice = ({ query, world }: PageRequest) =>
  world.session(query.get('Key') ?? '')
    ? html(
        `<title>Back office</title><h1>Back office, page ${Number(query.get('Link'))}</h1><p>You are logged in.</p>`,
      )
    : html('<title>Back office</title><h1>Log in first</h1>');

export const methods: ServiceMethods = {
  [`${TESSVAL}/SaveUserPreferencesForApp`]: ({ fields, session, world }) => {
    if (!session) return refusal('', { ResponseCode: '109' });
    const rows = orderPreferences(world, fields['397']);
    // The watch list is one for all exchanges, so each row gets it, while the two values below go
    // only to the row of the exchange named in field 200.
    for (const row of rows) row.sDefaultWatchList = fields['32'] ?? '';
    const row = rows.find(({ sExchangeName }) => sExchangeName === fields['200']);
    if (!row) return refusal('');
    row.sProductType = fields['368'] ?? '';
    row.nBOProtPerc = Number(fields['486']);
    return reply('');
  },
  // The separators change places here: "$" stands within a record and "|" between records, as in
  // "1$A|1$B".
  [`${TESSVAL}/LoadDefaultIndices`]: ({ world }) =>
    reply(world.indices.map(({ name }) => `1$${name}`).join('|')),
  // A device that was never silenced is not in the set and so counts as switched on.
  [`${TESSVAL}/getPushNotificationStatus`]: ({ fields, world }) =>
    reply(silenced(world).has(fields['31'] ?? '') ? '0' : '1'),
  [`${TESSVAL}/PushNotificationFlagUpdate`]: ({ fields, world }) => {
    const device = fields['31'] ?? '';
    // Only the exact text "true" lifts the silence. Repeating a call changes nothing, as a set
    // holds a device once.
    if (fields['pushNotificationFlag'] === 'true') silenced(world).delete(device);
    else silenced(world).add(device);
    return reply('');
  },
  [`${TESSVAL}/GetAboutUsDetailsApps`]: () => reply(ABOUT),
  [`${TESSVAL}/GetBranchDetailsForApp`]: () => reply(records(branches)),
  // The only table with the origin placeholder, hence the only one that needs the origin of the
  // request.
  [`${TESSVAL}/GetOfferDetailsApps`]: ({ origin }) => reply(records(offers, origin)),
  [`${TESSVAL}/GetExchangeLinksForApp`]: () => reply(records(links)),
};

/**
 * The picture paths must match those in the offers table, or the offers would point at nothing.
 */
export const pages: Pages = {
  'GET /pages/tiles/*': tile,
  'GET /pages/offers/month.svg': () => picture('#2457e6'),
  'GET /pages/offers/account.svg': () => picture('#0f7b55'),
  'GET /pages/offers/margin.svg': () => picture('#7b3fc4'),
  'GET /backoffice/BackOfficeforTessval.aspx': backOffice,
};
