import { add, expandOutline, notificationsOutline, statsChartOutline } from 'ionicons/icons';
import { html, nothing, type TemplateResult } from 'lit-html';
import { Global } from '../../Common/Global';
import { maySee } from '../../Common/maySee';
import { type QuoteScope, SECTIONS } from '../../Controllers/quote/ctrl_QuoteDetails';
import { basicChart } from '../../directives/basicChart';
import { depthTable } from '../../directives/marketDepth';
import { scripDetail } from '../../directives/scripDetail';
import { openAlert } from '../../directives/scripPopups';
import { addIcons, barButton, choice, placeholder, slideBox, swipe, titleBar } from '../../framework';
import type { fn_BestFiveModel } from '../../Trading/quote/model';
import { withSign } from '../../Trading/scrips/amounts';
import { groupDigits } from '../../Trading/scrips/prices';
import { companySection } from './company';
import { contractDrawer } from './contracts';
import { day } from './day';
import { information } from './information';
import { research } from './research';
import './QuoteDetails.css';

addIcons({ add, expandOutline, notificationsOutline, statsChartOutline });

export const QuoteDetails = (scope: QuoteScope): TemplateResult => {
  const model = scope.QuoteDetailsModel;
  if (!model)
    return html`${titleBar('Quote')}<ion-content>${placeholder('empty', 'Choose a scrip from a list')}</ion-content>`;
  const { Research } = model;
  const { sections } = model.Company;
  return html`
    ${titleBar(scripDetail(model.UIScripObject), {
      end: html`${barButton('Set an alert', 'notifications-outline', () => openAlert(model.UIScripObject))} ${barButton('Add to a watch list', 'add', scope.addToList)}`,
      below: header(scope, model),
    })}
    ${slideBox({
      handle: SECTIONS,
      tabs: [
        'Overview',
        ...(Research ? ['Recommendations'] : []),
        ...sections.map(({ about }) => about.name),
      ],
      pages: [
        () => overview(scope, model),
        ...(Research ? [() => research(scope, Research)] : []),
        ...sections.map((section) => () => companySection(section)),
      ],
      moved: scope.GetDetailsForSelectedSlide,
    })}
    <ion-footer>
      <div class="trade actions">
        <button class="buy" @click=${() => model.PopulateOEFromB5('BUY')}>Buy</button>
        <button class="sell" @click=${() => model.PopulateOEFromB5('SELL')}>Sell</button>
      </div>
    </ion-footer>
    ${contractDrawer(model)}`;
};

/** Sideways it leads to the neighbours in the list. */
function header(scope: QuoteScope, model: fn_BestFiveModel): TemplateResult {
  const { figures, MultiScrip, TabIndex } = model;
  const isTraded = Number(figures.ScripLTP) !== 0;
  return html`<section
    class="quote-header"
    ${swipe('left', () => model.move(1))}
    ${swipe('right', () => model.move(-1))}
  >
    <span class="quote-price">
      <strong>${isTraded ? groupDigits(figures.ScripLTP) : '–'}</strong>
      <small class=${figures.ScripChangeCssClass}>
        ${isTraded ? `${withSign(groupDigits(figures.NetChangeInRs))} ${withSign(figures.ScripPercChange)}` : nothing}
      </small>
      <time>${figures.timeOfPrice}</time>
    </span>
    <span class="quote-sides">
      ${sides(scope, model)}
      ${MultiScrip.length > 1 ? html`<small class="muted">${TabIndex + 1} of ${MultiScrip.length}</small>` : nothing}
    </span>
  </section>`;
}

const CONTRACTS_NAME = 'FNO';

/** The exchanges of a share, and the contracts on it. */
function sides(scope: QuoteScope, model: fn_BestFiveModel): unknown {
  const { Counterparts, Information, Picker, UIScripObject: scrip } = model;
  const other = Counterparts.ToggleExchangeName(scrip);
  const isShare = Information.isSecurityInfo;
  const values: string[] = other ? (isShare ? [scrip.ExchangeName, other] : [other]) : [];
  // each keeps its place when the client changes
  values.sort().reverse();
  if (Picker.isOffered(scrip) && Picker.isExpiryLoaded && !Counterparts.mayBeNamesake(scrip))
    values.push(CONTRACTS_NAME);
  if (values.length === 0) return nothing;
  return choice({
    label: 'Exchange',
    values,
    chosen: isShare ? scrip.ExchangeName : CONTRACTS_NAME,
    choose: (name) => {
      if (name === CONTRACTS_NAME) scope.openModal();
      else if (name === other) void model.ToggleExchange();
    },
  });
}

function chart({ QuoteChart, ShowChart, enlargeChart }: QuoteScope): unknown {
  if (!QuoteChart) return nothing;
  const button = (label: string, icon: string, run: () => void) =>
    html`<button class="icon" aria-label=${label} @click=${run}><ion-icon name=${icon}></ion-icon></button>`;
  return html`<section class="card quote-chart">
    <div class="head">
      <h2>Chart</h2>
      <span>
        ${button('All ranges', 'stats-chart-outline', ShowChart)}
        ${enlargeChart ? button('Enlarge the chart', 'expand-outline', enlargeChart) : nothing}
      </span>
    </div>
    ${basicChart(QuoteChart, { ranges: ['Intraday', '5D', '1M', '3M', '1Y', 'Max'] })}
  </section>`;
}

/** A guest's quote follows no depth: an empty table would say that nobody bids. */
function depth({ figures }: fn_BestFiveModel): TemplateResult {
  if (Global.User.QCToken === '')
    return html`<div class="head"><h2>Market depth</h2></div>
      <p class="told muted">Log in to see the best bids and offers live.</p>`;
  const { B5Data: BestFiveData, TotalBidQty: TotBuyQty, TotalAskQty: TotSellQty } = figures;
  return depthTable({ BestFiveData, TotBuyQty, TotSellQty }, true);
}

function overview(scope: QuoteScope, model: fn_BestFiveModel): TemplateResult {
  return html`<div class="page">
    ${chart(scope)}
    ${maySee('CLRA_B5_ALLOWED') ? html`<section class="card">${depth(model)}</section>` : nothing}
    ${day(model)} ${maySee('CLRA_SCRIP_INFO_ALLOWED') ? information(model) : nothing}
  </div>`;
}
