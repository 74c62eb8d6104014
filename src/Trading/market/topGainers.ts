import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { fn_TopGainerResponse } from '../../communicator/records';
import { fn_TopGainerRequest } from '../../communicator/requests';
import { Movers } from './movers';
import { aimRequest, type MarketChoice } from './moversRequest';

/** Top gainers (1) and losers (2). */
export class fn_TGLModel extends Movers<fn_TopGainerRequest, fn_TopGainerResponse> {
  protected readonly topic = 'TGLRES';
  protected readonly screen = 'Main.TopGL';

  protected request(market: MarketChoice, instrument: string): fn_TopGainerRequest {
    const request = new fn_TopGainerRequest();
    aimRequest(request, market, instrument, '3');
    return request;
  }

  protected send(request: fn_TopGainerRequest): void {
    void ScenaGlobal.MarketDataService.sendTopGainerLoserRequest(request);
  }

  protected listOf({ TopGainerData }: fn_TopGainerResponse) {
    return TopGainerData.filter((row) => row.ChangeMarketIndicator);
  }
}
