import { type Account, type Call, worldPart } from './types';

/** What the broker knows of a client beside his account. */
export interface Client {
  account: Account;
  /** Second factor at login: 1 and 2 send a code, 3 is a PTN, 4 a cipher. */
  vendor: '0' | '1' | '2' | '3' | '4';
  code: string;
  hasExpired: boolean;
  isLocked: boolean;
  lastLogin?: number;
  notices: Notice[];
  depository: 'CDSL' | 'NSDL';
  /** Without it, the client himself lets his shares go, each day anew. */
  hasAttorney: boolean;
  /** The broker reserves the shares of each order by himself. */
  hasAutoHold: boolean;
  /** The segment in which he trades shares that are listed in several; none where each exchange clears for itself. */
  preferredCash: 1 | 3 | undefined;
}

export interface Notice {
  id: string;
  title: string;
  text: string;
  checkBox?: string;
  /** Shown to a client who rejects it: he is then logged off. */
  logOffMessage?: string;
}

const NOTICES: Notice[] = [
  {
    id: '11',
    title: 'Trading hours',
    text: 'The evening session of MCX ends at 11:30 pm from Monday.\r\nOrders that are open then are <b>cancelled</b>.',
  },
  {
    id: '12',
    title: 'Risk disclosure',
    text: 'Nine of ten clients lose money with derivatives. <a href="https://example.com/risk">Read more</a>',
    checkBox: 'I have read the <b>risk disclosure</b>',
  },
  {
    id: '13',
    title: 'Terms of use',
    text: 'The terms of this application have changed.',
    logOffMessage: 'You cannot trade without the terms of use. Log off?',
  },
];

/** What everybody types who was sent a code. */
export const CODE = '123456';

/** One client for each road into the application; every password is "practice1". */
const ROADS: Record<string, { name: string } & Partial<Client>> = {
  CODE01: { name: 'Meera Iyer', vendor: '1' },
  CODE02: { name: 'Arjun Nair', vendor: '2' },
  PTN03: { name: 'Kavya Menon', vendor: '3', code: '4321' },
  CIPHER04: { name: 'Rohan Das', vendor: '4' },
  EXPIRED05: { name: 'Leela Joshi', hasExpired: true },
  LOCKED06: { name: 'Nikhil Jain', isLocked: true },
  NOTICE07: { name: 'Priya Pillai', notices: NOTICES },
  CDSL08: { name: 'Anil Kulkarni', hasAttorney: false },
  NSDL09: { name: 'Farah Khan', hasAttorney: false, depository: 'NSDL' },
  HOLD10: { name: 'Dev Malhotra', hasAttorney: false, hasAutoHold: true },
  BSE11: { name: 'Tara Bose', preferredCash: 3 },
};

export const clients = worldPart((world) => {
  const known = new Map<string, Client>();
  const add = (account: Account, road: Partial<Client> = {}) =>
    known.set(account.userId, {
      account,
      vendor: '0',
      code: CODE,
      hasExpired: false,
      isLocked: false,
      depository: 'CDSL',
      hasAttorney: true,
      hasAutoHold: false,
      preferredCash: 1,
      ...road,
      notices: [...(road.notices ?? [])],
    });
  for (const account of world.accounts) add(account);
  for (const [userId, { name, ...road }] of Object.entries(ROADS)) {
    const userCode = String(2000 + known.size);
    const account = { userId, password: 'practice1', groupId: 'HO', userCode, groupCode: '11', name };
    world.accounts.push(account);
    add(account, road);
  }
  return known;
});

/** The client whom a request names. */
export const clientOf = ({ fields, world }: Call): Client | undefined =>
  clients(world).get((fields['67'] ?? '').toUpperCase());
