import { Global } from '../../Common/Global';
import { numberOr } from '../../Common/numbers';
import { fn_BestFiveRequest } from '../../communicator/requests';
import { followLastPrices, followQuotes } from '../market/guestPrices';
import { fn_Scrip, type fn_ScripKey, scripKey } from '../scrips/scrip';
import { GetSpotMarketSegmentId } from '../scrips/segments';
import { type Follow, FollowedScrips } from '../watchlist/priceRows';
import type { QuotedScrip } from './scripRecord';

/** A client has the depth of a scrip, which holds its quote; a guest has the quote alone. */
const followDepth: Follow = (operation, scrips) => {
  if (Global.User.QCToken === '') return followQuotes(operation, scrips);
  for (const key of scrips) {
    const request = new fn_BestFiveRequest();
    request.Scrip = Object.assign(new fn_Scrip(), { ScripDet: key });
    request.OperationType = operation;
    request.ByPassRequestStore = false;
    Global.pubsub.publish('B5REQ', request);
  }
};

/** What the quote follows: the scrip that it shows, and what lies under its contracts. */
export class FollowedQuote {
  private readonly depth = new FollowedScrips(followDepth);
  private readonly spot = new FollowedScrips(followLastPrices);
  /** The underlying; none for shares. */
  SpotScripKey: fn_ScripKey | undefined;

  /** Asks anew also for what it has followed before: its figures begin empty, and in a still market nothing else comes. */
  show(scrip: fn_Scrip): void {
    this.end();
    this.depth.follow([{ ...scrip.ScripDet, scrip }]);
    this.followSpot(underlyingOf(scrip));
  }

  followSpot(key: fn_ScripKey | undefined): void {
    this.SpotScripKey = key;
    this.spot.follow(key ? [key] : []);
  }

  end(): void {
    this.SpotScripKey = undefined;
    this.depth.follow([]);
    this.spot.follow([]);
  }
}

function underlyingOf({
  AssetToken,
  AssetCMOTCode,
  InstrumentName,
  ScripDet,
}: QuotedScrip): fn_ScripKey | undefined {
  const segment = GetSpotMarketSegmentId(Number(ScripDet.MktSegId));
  if (segment < 0 || numberOr(AssetToken, 0) <= 0) return undefined;
  const key = scripKey(segment, AssetToken);
  if (InstrumentName.includes('IDX')) return Object.assign(key, { isIndex: true });
  return AssetCMOTCode ? Object.assign(key, { CMOTCode: AssetCMOTCode }) : key;
}
