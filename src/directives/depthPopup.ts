// No screen uses this yet: the market depth of a scrip in a list, as a popup.
import { html, type TemplateResult } from 'lit-html';
import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import type { fn_BestFiveResponse } from '../communicator/records';
import { fn_BestFiveRequest, SUBSCRIBE, UNSUBSCRIBE } from '../communicator/requests';
import type { ScreenScope } from '../framework/types';
import { contractOnExchange } from '../Trading/scrips/contractNames';
import { type fn_Scrip, sameScrip } from '../Trading/scrips/scrip';
import { depthTable } from './marketDepth';

/** An arrow beside a scrip that opens its market depth: `${marketDepth(scope, scope.scrip)}`. */
export const marketDepth = (scope: ScreenScope, scrip: fn_Scrip): TemplateResult =>
  html`<button class="icon" aria-label="Market depth" @click=${() => ShowPopUpForMarketDepth(scope, scrip)}>
    <ion-icon name="chevron-down"></ion-icon>
  </button>`;

interface DepthScope extends ScreenScope {
  ScripObj: fn_Scrip;
  depth: fn_BestFiveResponse | undefined;
  closeModal(): void;
}

/** Live while it is open, for a client; a guest gets the depth of this moment. */
export function ShowPopUpForMarketDepth(screen: ScreenScope, ScripObj: fn_Scrip): void {
  const scope = screen.child<DepthScope>({ ScripObj, depth: undefined });
  const subscription = Global.pubsub.subscribe('B5RES', (_, depth: fn_BestFiveResponse) => {
    if (!depth.Scrip || !sameScrip(depth.Scrip.ScripDet, ScripObj.ScripDet)) return;
    scope.depth = depth;
    scope.refreshSoon();
  });
  // however the popup closes, and whoever ends the screen
  scope.own(() => {
    SendBest5Request(ScripObj, UNSUBSCRIBE);
    Global.pubsub.unsubscribe(subscription);
  });
  SendBest5Request(ScripObj, SUBSCRIBE);
  const popup = Global.Popup.show({
    template: MarketDepth,
    scope,
    tapOutsideCloses: true,
    closed: () => scope.end(),
  });
  scope.on('ScreenBeforeLeave', popup.close);
  scope.closeModal = popup.close;
}

function SendBest5Request(scrip: fn_Scrip, operation: number): void {
  const isClient = Global.User.QCToken !== '';
  const request = new fn_BestFiveRequest();
  request.Scrip = scrip;
  request.OperationType = operation;
  request.ByPassRequestStore = !isClient;
  if (isClient) Global.pubsub.publish('B5REQ', request);
  else if (operation === SUBSCRIBE) ScenaGlobal.MarketDataService.sendBestFiveRequest(request);
}

const MarketDepth = (scope: DepthScope): TemplateResult => html`<div class="market-depth">
  <div class="head">
    <h2>${contractOnExchange(scope.ScripObj)}</h2>
    <button id="btnCloseDepth" class="close" aria-label="Close" @click=${scope.closeModal}>
      <ion-icon name="close"></ion-icon>
    </button>
  </div>
  ${depthTable(scope.depth, Global.User.QCToken !== '')}
</div>`;
