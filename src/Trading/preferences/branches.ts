import { readNumber } from '../../Common/numbers';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { BrokerList } from '../../Services/brokerList';

export interface BranchRecord {
  BranchCode: string;
  BranchName: string;
  BranchAddress: string;
  Longitude: string;
  Latitude: string;
  City: string;
  Pincode: string;
  /** One or more, joined by ",". */
  ContactNumber: string;
  /** "1" to "4" have a colour on the map. */
  Category: string;
  Status: string;
  ContactPerson: string;
  BranchRemark: string;
}

export interface BranchCity {
  City: string;
  items: readonly BranchRecord[];
}

/** Fetched once a run. */
const known: BranchRecord[] = [];

export const branches = (): BrokerList<BranchRecord> =>
  new BrokerList(known, readBranch, (replied, failed) =>
    ScenaGlobal.MarketDataService.loadBranchLocatorDetails(replied, failed),
  );

const NAMES = [
  'BranchCode',
  'BranchName',
  'BranchAddress',
  'Longitude',
  'Latitude',
  'City',
  'Pincode',
  'ContactNumber',
  'Category',
  'Status',
  'ContactPerson',
  'BranchRemark',
] as const;

const readBranch = (fields: string[]) =>
  Object.fromEntries(
    NAMES.map((name, position) => [name, fields[position] ?? '']),
  ) as unknown as BranchRecord;

/** In the order in which the broker names them. */
export function citiesOf(all: readonly BranchRecord[]): BranchCity[] {
  const cities = new Map<string, BranchRecord[]>();
  for (const branch of all) {
    const items = cities.get(branch.City);
    if (items) items.push(branch);
    else if (branch.City !== '') cities.set(branch.City, [branch]);
  }
  return Array.from(cities, ([City, items]) => ({ City, items }));
}

export type Place = readonly [latitude: number, longitude: number];

/** Nothing where the broker has written no place that can be. */
export function placeOf({ Latitude, Longitude }: BranchRecord): Place | undefined {
  const [latitude, longitude] = [readNumber(Latitude), readNumber(Longitude)];
  if (latitude === undefined || longitude === undefined) return undefined;
  return Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180 ? [latitude, longitude] : undefined;
}

export const numbersOf = ({ ContactNumber }: BranchRecord): string[] =>
  ContactNumber.split(',')
    .map((number) => number.trim())
    .filter((number) => /\d/.test(number));

/** The nearest first. On a country's scale the sphere is flat enough. */
export function nearestFirst(all: readonly BranchRecord[], [latitude, longitude]: Place): BranchRecord[] {
  const distance = (branch: BranchRecord) => {
    const place = placeOf(branch);
    if (!place) return Number.POSITIVE_INFINITY;
    const across = (place[1] - longitude) * Math.cos((latitude * Math.PI) / 180);
    return Math.hypot(place[0] - latitude, across);
  };
  return all
    .map((branch) => ({ branch, distance: distance(branch) }))
    .sort((one, other) => one.distance - other.distance)
    .map(({ branch }) => branch);
}
