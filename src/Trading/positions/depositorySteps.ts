import type { Attempt, Ending } from '../../Common/attempt';
import { Constants } from '../../Common/constants';
import { CONVERSION_NOT_SENT } from '../../communicator/requestEndings';
import {
  DeliveryAttempt,
  type DeliveryEnding,
  type DeliveryScope,
  type EDISReqRes,
  keepWord,
  sharesToAuthorise,
  UNKNOWN_ACCOUNT,
} from '../../DPGateway/delivery';
import { ReleasedShares } from '../../DPGateway/releasedShares';
import type { fn_Scrip, ScripId } from '../scrips/scrip';
import { GetExchangeName } from '../scrips/segments';

/** A position that becomes a delivery. */
export interface DeliveredConversion {
  scrip: fn_Scrip;
  /** The last exchange on which it is converted, where the scrip may be that of another one. */
  place?: ScripId | undefined;
  /** It lies on several exchanges for shares. */
  isCombined?: boolean;
  product: string;
  /** More of it may trade until the client has said yes. */
  quantity: number;
  side: string;
}

/** What a conversion that sells shares needs of the client's depository before it can go out. */
async function authoriseConversion(
  { scrip, isCombined, product, quantity, side }: DeliveredConversion,
  ahead: number,
  scope: DeliveryScope,
): Promise<DeliveryEnding> {
  const { MktSegId, MapMktSegId, Token } = scrip.ScripDet;
  if (side !== 'SELL') return { end: 'free' };
  const wanted = await sharesToAuthorise(MktSegId, product, side, false, '', quantity);
  if (wanted === undefined) return { end: 'stopped', reason: UNKNOWN_ACCOUNT };
  if (wanted === 0) return { end: 'free' };
  const delivery = {
    quantity: wanted,
    token: Token,
    segment: isCombined ? Constants.C_V_COMBINED_CASH : MapMktSegId,
    exchange: isCombined ? GetExchangeName(MktSegId) : scrip.ExchangeName,
    pageSegment: MktSegId,
    instrument: scrip.InstrumentName,
    shownExchange: scrip.DisplayExchange,
    orderSegment: MktSegId,
    ahead,
  };
  return new DeliveryAttempt(delivery, scope).run();
}

/**
 * Sends it once its shares may go, unless `why` finds by then that it can't; an empty text is the client's own "No".
 * `refused` hears how much of it the gateway or the exchange has refused.
 */
export function deliverConversion<Terms extends object>(
  attempt: Attempt<Terms>,
  conversion: DeliveredConversion,
  scope: DeliveryScope,
  send: (terms: Readonly<Terms>, refused: (quantity: number) => void) => Promise<Ending>,
  why: () => Promise<string | undefined> = async () => undefined,
): Promise<Ending | undefined> {
  const words: { word: EDISReqRes; quantity: number }[] = [];
  const refused = (reason: string): Ending => ({
    end: 'refused',
    text: `${reason} ${CONVERSION_NOT_SENT}`.trim(),
  });
  const stopped = async (): Promise<Ending | undefined> => {
    for (let released = 0; released < conversion.quantity; ) {
      const quantity = conversion.quantity - released;
      const release = await authoriseConversion({ ...conversion, quantity }, released, scope);
      if (release.end === 'stopped') return refused(release.reason);
      if (release.EDISReqRes) words.push({ word: release.EDISReqRes, quantity });
      released += quantity;
      const reason = await why();
      if (reason !== undefined) return reason === '' ? { end: 'refused', isHis: true } : refused(reason);
    }
    return undefined;
  };
  const { MktSegId: sMktsegId, Token: sToken } = conversion.place ?? conversion.scrip.ScripDet;
  // the number may have been given for another exchange
  const place = { sMktsegId, sToken };
  return attempt.send(async (terms) => {
    const released = ReleasedShares.ofClient();
    // what was free before may leave with it
    released.allow([]);
    const taken = words.map((each) => ({ ...each, sold: released.sell(each.word, each.quantity) }));
    /** It is still blocked under the number that it had. */
    const giveBack = (refused: number) => {
      let left = refused;
      for (const { word, sold } of taken) {
        const back = Math.min(left, sold.quantity);
        left -= back;
        if (back > 0) released.settle(word, sold, { quantity: sold.quantity - back, isDoubtful: true });
      }
    };
    const ending = await send(terms, giveBack);
    const hasLeft = ending.end !== 'refused';
    for (const { word, quantity, sold } of taken) {
      released.settle(word, sold, hasLeft ? { isDoubtful: ending.end === 'unknown' } : { quantity: 0 });
      if (hasLeft) keepWord({ ...word, ...place }, 'Pos.Conversion', quantity);
    }
    return ending;
  }, stopped);
}
