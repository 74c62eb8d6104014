import { html, type TemplateResult } from 'lit-html';
import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import type { fn_BestFiveResponse } from '../communicator/records';
import { fn_BestFiveRequest, SUBSCRIBE, UNSUBSCRIBE } from '../communicator/requests';
import type { ScreenScope } from '../framework/types';
import { contractOnExchange } from '../Trading/scrips/contractNames';
import { type fn_Scrip, sameScrip } from '../Trading/scrips/scrip';
import { depthTable } from './marketDepth';

interface DepthScope extends ScreenScope {
  ScripObj: fn_Scrip;
  depth: fn_BestFiveResponse | undefined;
  isClient: boolean;
  closeModal(): void;
}

/** Live while it is open, for a client; a guest gets the depth of this moment. */
export function ShowPopUpForMarketDepth(ScripObj: fn_Scrip): void {
  const { User } = Global;
  const isClient = User.QCToken !== '';
  const scope = ScenaGlobal.RootScope.child<DepthScope>({ ScripObj, depth: undefined, isClient });
  const subscription = Global.pubsub.subscribe('B5RES', (_, depth: fn_BestFiveResponse) => {
    if (!depth.Scrip || !sameScrip(depth.Scrip.ScripDet, ScripObj.ScripDet)) return;
    scope.depth = depth;
    scope.refreshSoon();
  });
  const send = (OperationType: number) => {
    const request = Object.assign(new fn_BestFiveRequest(), { Scrip: ScripObj, OperationType });
    request.ByPassRequestStore = !isClient;
    if (isClient) Global.pubsub.publish('B5REQ', request);
    else if (OperationType === SUBSCRIBE) ScenaGlobal.MarketDataService.sendBestFiveRequest(request);
  };
  // however the popup closes, also while his session is being renewed; who has logged out has nothing left to release
  scope.own(() => {
    if (User === Global.User) send(UNSUBSCRIBE);
    Global.pubsub.unsubscribe(subscription);
  });
  send(SUBSCRIBE);
  const popup = Global.Popup.show({
    template: MarketDepth,
    scope,
    tapOutsideCloses: true,
    onlyShows: true,
    closed: () => scope.end(),
  });
  scope.on('ScreenChangeStart', (move) => move.cancelled || popup.close());
  scope.closeModal = popup.close;
}

const MarketDepth = (scope: DepthScope): TemplateResult => html`<div class="market-depth">
  <div class="head">
    <h2>${contractOnExchange(scope.ScripObj)}</h2>
    <button id="btnCloseDepth" class="close" aria-label="Close" @click=${scope.closeModal}>
      <ion-icon name="close"></ion-icon>
    </button>
  </div>
  ${depthTable(scope.depth, scope.isClient)}
</div>`;
