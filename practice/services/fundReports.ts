/*
 * Plays a fund partner that hands out a passkey, ties a login to an investor number and then
 * serves portfolio reports. A report request must carry both values in its path, so the passkey
 * and login calls come first. The reports are computed once, when the module loads, from one table
 * of schemes, so their totals and shares agree with each other.
 */
import { json, type PageRequest, type Pages, type Texts } from '../types';

/** The partner who keeps clients' mutual funds: only the first client has some. */

export const configuration: Texts = {
  MFINVESTWELL_MEMBER_USERNAME: 'practice-broker',
  MFINVESTWELL_MEMBER_PASSWORD: 'fund-pass-01',
};

/**
 * Given out by GeneratePasskeyV2 and looked for as a whole path segment in each report request.
 */
const PASSKEY = 'KEY-2026';
const INVESTOR = 'CID-1';

/**
 * The columns are read by position. The first row gains 318420.5 - 250000 = 68420.5, an absolute
 * return of 27.37. The casts are needed because a row mixes texts and numbers.
 */
const schemes = [
  ['Banyan Flexi Cap Fund', 250000, 318420.5, 14.2, 5120.331, 'Equity'],
  ['Monsoon Small Cap Fund', 120000, 171905.25, 19.8, 2210.4, 'Equity'],
  ['Kaveri Liquid Fund', 80000, 84210, 6.4, 30.125, 'Liquid'],
  ['Himal Gold Fund', 50000, 47880.75, -2.1, 2500, 'Gold'],
].map(([SchemeName, InitialValue, CurrentValue, CAGR, Unit, Objective], place) => ({
  SchemeName,
  InitialValue: InitialValue as number,
  CurrentValue: CurrentValue as number,
  Gain: (CurrentValue as number) - (InitialValue as number),
  AbsoluteReturn: (((CurrentValue as number) / (InitialValue as number) - 1) * 100).toFixed(2),
  CAGR,
  Change: 0,
  FolioNo: `77${place}4412`,
  FCode: place,
  SCode: place,
  Exlcode: '',
  Unit,
  Holdingdays: 410 + place * 90,
  Objective: Objective as string,
  UCC: 'ASHA01',
  HoldingPercentage: '25',
}));

const sum = (value: (scheme: (typeof schemes)[number]) => number) =>
  schemes.reduce((all, scheme) => all + value(scheme), 0);
/**
 * The base for the percentages in parts, so it must be computed before the pages are built.
 */
const present = sum(({ CurrentValue }) => CurrentValue);
const invested = sum(({ InitialValue }) => InitialValue);

const parts = (name: string) =>
  [...new Set(schemes.map(({ Objective }) => Objective))].map((kind) => {
    // The two equity funds merge into one part of 490325.75, which is 78.78 percent of the
    // 622416.5 in total.
    const own = schemes.filter(({ Objective }) => Objective === kind);
    const Amount = own.reduce((all, { CurrentValue }) => all + CurrentValue, 0);
    return {
      [name]: kind,
      Amount: Amount.toFixed(2),
      HoldingPercentage: ((Amount / present) * 100).toFixed(2),
    };
  });

const good = { Status: 'True', ServiceMSG: '' };
const refused = (ServiceMSG: string) => json({ Status: 'False', ServiceMSG });

/** He lets browsers keep his answers. */
const KEEP = { 'Cache-Control': 'max-age=600' };

/**
 * The details are fixed when the route is set up; the path is checked on each request. Only a good
 * answer carries the caching header, so browsers are not told to keep a refusal.
 */
const forInvestor =
  (details: object) =>
  ({ path }: PageRequest) =>
    path.includes(`/${PASSKEY}/`) && path.endsWith(`/${INVESTOR}`)
      ? { ...json({ ...good, ...details }), headers: KEEP }
      : refused('This key has ended');

export const pages: Pages = {
  'POST /fund-reports/Investwell.svc/GeneratePasskeyV2': ({ body, world }) => {
    const { Username, Password } = JSON.parse(body);
    // Compared with the world's configuration at the time of the request, so changed credentials
    // there take effect at once.
    const isKnown =
      Username === world.configuration['MFINVESTWELL_MEMBER_USERNAME'] &&
      Password === world.configuration['MFINVESTWELL_MEMBER_PASSWORD'];
    return json(isKnown ? { Status: 'True', Passkey: PASSKEY } : { Status: 'False' });
  },
  'GET /fund-reports/Investwell.svc/LoginAuthenticationV3/*': ({ path, world }) =>
    path.endsWith(`/${world.accounts[0]?.userId}`)
      ? json({ ...good, CID: INVESTOR, Name: world.accounts[0]?.name })
      : refused('You have no mutual funds with us yet'),
  'GET /fund-reports/Portfolio.svc/dbSnapshotV2/*': forInvestor({
    DBSnapshotDetail: [
      {
        InitialValue: invested.toFixed(2),
        CurrentValue: present.toFixed(2),
        Gain: (present - invested).toFixed(2),
        CAGR: '13.9',
      },
    ],
  }),
  'GET /fund-reports/Portfolio.svc/MFTransactionV2/*': forInvestor({ MFTransactionDetail: schemes }),
  'GET /fund-reports/Portfolio.svc/PAllocationV2/*': forInvestor({
    PortfolioAllocationDetail: parts('Asset'),
  }),
  'GET /fund-reports/Portfolio.svc/AllocationByCategoryV2/*': forInvestor({
    AllocationCategoryDetail: parts('Objective'),
  }),
};
