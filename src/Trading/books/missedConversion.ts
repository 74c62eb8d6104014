import { Global } from '../../Common/Global';
import { sameId } from '../../Common/numbers';
import { clientId } from '../../communicator/orderNumbers';
import { fn_OnlineResponse } from '../../communicator/records';
import type { fn_PosConvRequest } from '../../communicator/requests';
import { ResponseStore } from '../../communicator/responseStore';
import { GetCurrentTime } from '../../communicator/times';
import { GetProductTypeValue } from '../order/orderCodes';
import { afterGap } from './tradeNews';

const ACKNOWLEDGED = '251';
const ENDED = '252';

/** Conversions of which nothing has been told, the oldest first. */
let awaited: { client: string; request: Readonly<fn_PosConvRequest> }[] = [];

/**
 * What becomes of a conversion is told once, and no book lists it. After a gap the positions say it: where shares are
 * still what they were, the client must not believe that they stay overnight.
 */
export function followConversions(): void {
  Global.pubsub.subscribe('POSCONVREQ', (_topic, request: fn_PosConvRequest) => {
    awaited.push({ client: clientId(), request });
  });
  Global.pubsub.subscribe('OLRES', (_topic, { MsgCode, isRefusal, Token }: fn_OnlineResponse) => {
    if (MsgCode !== ENDED && !(MsgCode === ACKNOWLEDGED && isRefusal)) return;
    const told = ofClient().find(({ request }) => Token === '' || sameId(request.Token, Token));
    awaited = awaited.filter((one) => one !== told);
  });
  afterGap(askPositions);
}

const ofClient = () => awaited.filter(({ client }) => client === clientId());

async function askPositions(): Promise<boolean | undefined> {
  const mine = ofClient();
  if (mine.length === 0) return undefined;
  const [{ EXPIRY, readPositions }, { fn_NetPosition }] = await Promise.all([
    import('../positions/readPositions'),
    import('../positions/position'),
  ]);
  const records = await readPositions(EXPIRY);
  if (!records) return false;
  const positions = records.map((record) => new fn_NetPosition(record));
  for (const { request } of mine.filter((one) => awaited.includes(one))) {
    const { Token, MktSegID, Symbol: symbol, SourceProductType, ProductType } = request;
    const held = positions.filter(
      (each) => sameId(each.Token, Token) && sameId(each.SegmentId, MktSegID) && each.Net_Qty !== 0,
    );
    const isHeldAs = (product: string) =>
      held.some(({ Product_Type }) => GetProductTypeValue(Product_Type) === product);
    const isOld = isHeldAs(SourceProductType) && !isHeldAs(ProductType);
    const parts = held.map(({ Net_Qty, Product_Type }) => `${Math.abs(Net_Qty)} ${Product_Type}`);
    const record = new fn_OnlineResponse();
    record.MsgCode = ENDED;
    record.MsgTime = GetCurrentTime();
    record.MsgCategory = 'ACK';
    record.Token = String(Token);
    record.isRefusal = isOld;
    record.MsgData = isOld
      ? `Position not converted: ${symbol} is still ${parts.join(', ')}`
      : `Position Conversion: ${symbol} is now ${parts.join(', ') || 'closed'}`;
    ResponseStore.SendOnlineResponse(record);
  }
  return true;
}
