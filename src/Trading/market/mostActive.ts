import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { fn_MostActiveResponse } from '../../communicator/records';
import { fn_MostActiveRequest } from '../../communicator/requests';
import { Movers } from './movers';
import { aimRequest, type MarketChoice } from './moversRequest';

const SHARES = 'EQUITIES';

/** The most active scrips by traded volume (1) and by value (2). */
export class fn_MASModel extends Movers<fn_MostActiveRequest, fn_MostActiveResponse> {
  protected readonly topic = 'MASRES';
  protected readonly screen = 'Main.MAS';

  protected request(market: MarketChoice, instrument: string): fn_MostActiveRequest {
    const request = new fn_MostActiveRequest();
    aimRequest(request, market, instrument, 'F');
    if (instrument !== SHARES) request.Series = '';
    return request;
  }

  protected send(request: fn_MostActiveRequest): void {
    void ScenaGlobal.MarketDataService.sendMostActiveRequest(request);
  }

  protected listOf({ MostActiveData }: fn_MostActiveResponse) {
    return MostActiveData;
  }
}
