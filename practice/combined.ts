import type { Scrip, World } from './types';

/** Segments that clear together: combined id, name, mapped segments with the preferred one first. */
export const COMBINED = [
  { id: 521, name: 'CASH', shown: 'EQ Combined', members: [1, 8, 512] },
  { id: 4102, name: 'FNO', shown: 'FNO Combined', members: [2, 4, 4096] },
  { id: 268438528, name: 'CDS', shown: 'CDS Combined', members: [2048, 268435456, 1024] },
];

export const combinedSegmentOf = ({ mappedSegment }: Scrip) =>
  COMBINED.find(({ members }) => members.includes(mappedSegment));

/** A scrip by a mapped segment id, which may be a combined one. */
export function scripOf(
  world: World,
  mappedSegment: string | undefined,
  token: string | undefined,
): Scrip | undefined {
  const combined = COMBINED.find(({ id }) => id === Number(mappedSegment));
  for (const segment of combined?.members ?? [mappedSegment]) {
    const scrip = world.scripOfMapped(segment, token);
    if (scrip) return scrip;
  }
  return undefined;
}

/** The same share or contract on every exchange that lists it, the one that a client prefers first. */
export function counterparts(world: World, scrip: Scrip, preferred?: number): Scrip[] {
  const members = combinedSegmentOf(scrip)?.members ?? [];
  const isSame = (other: Scrip) =>
    scrip.isin || other.isin
      ? other.isin === scrip.isin
      : other.symbol === scrip.symbol &&
        other.expiry === scrip.expiry &&
        other.optionType === scrip.optionType &&
        other.instrument === scrip.instrument &&
        other.strike / other.locator === scrip.strike / scrip.locator;
  const place = ({ segment, mappedSegment }: Scrip) =>
    segment === preferred ? -1 : members.indexOf(mappedSegment);
  return world.scrips
    .filter((other) => isSame(other) && members.includes(other.mappedSegment))
    .sort((one, other) => place(one) - place(other));
}
