import type { Attempt, Ending } from '../../Common/attempt';
import { Constants } from '../../Common/constants';
import { CONVERSION_NOT_SENT } from '../../communicator/requestEndings';
import {
  DeliveryAttempt,
  type DeliveryEnding,
  type DeliveryScope,
  keepWord,
  sharesToAuthorise,
  UNKNOWN_ACCOUNT,
} from '../../DPGateway/delivery';
import type { fn_Scrip } from '../scrips/scrip';
import { GetExchangeName } from '../scrips/segments';

/** A position that becomes a delivery. */
export interface DeliveredConversion {
  scrip: fn_Scrip;
  /** It lies on several exchanges for shares. */
  isCombined?: boolean;
  product: string;
  quantity: number;
  side: string;
}

/** What a conversion that sells shares needs of the client's depository before it can go out. */
async function authoriseConversion(
  { scrip, isCombined, product, quantity, side }: DeliveredConversion,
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
  };
  return new DeliveryAttempt(delivery, scope).run();
}

/** Sends it once its shares may go, unless `why` finds by then that it can't. */
export function deliverConversion<Terms extends object>(
  attempt: Attempt<Terms>,
  conversion: DeliveredConversion,
  scope: DeliveryScope,
  send: (terms: Readonly<Terms>) => Promise<Ending>,
  why: () => Promise<string | undefined> = async () => undefined,
): Promise<Ending | undefined> {
  let release: DeliveryEnding;
  return attempt.send(
    async (terms) => {
      const ending = await send(terms);
      if (release.end === 'free' && release.EDISReqRes && ending.end !== 'refused')
        keepWord(release.EDISReqRes, 'Pos.Conversion', conversion.quantity);
      return ending;
    },
    async () => {
      release = await authoriseConversion(conversion, scope);
      const reason = release.end === 'stopped' ? release.reason : await why();
      return reason === undefined
        ? undefined
        : { end: 'refused', text: `${reason} ${CONVERSION_NOT_SENT}`.trim() };
    },
  );
}
