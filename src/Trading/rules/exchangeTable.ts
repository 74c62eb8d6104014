import type { SegmentId } from '../../Common/segments';
import type { ContractKinds } from './contracts';
import type { OrderProfile } from './orderProfiles';
import type { Protection } from './protection';
import type { FieldSwitch } from './types';

/** The switches that a choice turns on or off; the others stay as earlier choices left them. */
export type Switches = Partial<Record<FieldSwitch, boolean>>;

/** Whether a choice leaves the disclosed quantity open; without an answer the field stays as it is. */
export interface Disclosing {
  withOrderType(orderType: string, instrument: string): boolean | undefined;
  withValidity(validity: string, instrument: string, orderType: string): boolean | undefined;
}

/** Everything in which one exchange differs from another. */
export interface ExchangeTable {
  /** The name of the exchange in the broker's error log. */
  source: string;
  /** Instrument to market segment. */
  segments: Readonly<Record<string, SegmentId>>;

  /** Fields that the order form does not start with, and those that only some exchanges know. */
  firstSwitches: Switches;
  /** Which fields an instrument has. */
  fields: Readonly<Record<string, Switches | undefined>>;
  otherFields?: Switches;
  /** Order types that leave trigger price and disclosed quantity alone. */
  ignoresOrderType?(orderType: string, instrument: string): boolean;
  disclosing: Disclosing;
  /** Whose day orders can be cancelled on logout. */
  cancelsOnLogout?(instrument: string): boolean;
  protection: Protection;

  scrips: ContractKinds;
  orders: OrderProfile;

  /** Segments that take orders, and have a market status. */
  statusOf: readonly SegmentId[];
  /** Those with a decimal locator, where they are others. */
  pricedOf?: readonly SegmentId[];
  /** The segment that can trade on after hours. */
  extended?: SegmentId;
  preOpen?: SpecialPreOpen;
  auctions?: Auctions;
}

/** The special pre-open session of a cash segment: what each market type says when it is on and when not. */
export interface SpecialPreOpen {
  segment: SegmentId;
  texts: Readonly<Record<string, readonly [on: string, off: string] | undefined>>;
}

export interface Auctions {
  segment: SegmentId;
  sessions: readonly AuctionKind[];
}

export interface AuctionKind {
  name: string;
  marketType: string;
  /** The session is always the same one. */
  fixedNumber?: string;
  isSpecialPreOpen?: true;
}
