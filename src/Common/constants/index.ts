import { account } from './account';
import { features } from './features';
import { messages } from './messages';
import { orders } from './orders';
import { plans } from './plans';
import { type Segments, segments } from './segments';
import { renamedAtLogin, setAtStart } from './settable';
import { tags } from './tags';
import { watchlist } from './watchlist';

type Fixed = Readonly<
  typeof messages &
    typeof tags &
    Segments &
    typeof orders &
    typeof account &
    typeof watchlist &
    typeof features
>;
type Settable = typeof renamedAtLogin & typeof setAtStart;

/** A class whose instances are filled with the members of the given tables. */
const tableOf = <Members extends object>(...families: object[]) =>
  class {
    constructor() {
      Object.assign(this, ...families);
    }
  } as new () => Members;

/**
 * The application's shared vocabulary. Whether a member is a text or a number is part of its meaning, and
 * its prefix does not tell: codes from a received text are compared with texts, by strict equality.
 */
export class fn_Constants extends tableOf<Fixed & Settable>(
  messages,
  tags,
  segments,
  orders,
  account,
  watchlist,
  features,
  renamedAtLogin,
  setAtStart,
) {}

export class fn_EQSIPConstants extends tableOf<Readonly<typeof plans>>(plans) {}

export const Constants = new fn_Constants();
export const EQSIPConstants = new fn_EQSIPConstants();

/** Undoes what the last login renamed, so that no client sees the names of another. */
export function resetRenamedConstants(): void {
  Object.assign(Constants, renamedAtLogin);
}
