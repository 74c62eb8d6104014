/*
 * Puts widgets from several screens on one page, with sample scrips and three inputs in place of a
 * real screen's data. The framework's services are spread over `Global` and `ScenaGlobal` before
 * the first screen opens, so that widgets which look there find them.
 */
import { html } from 'lit-html';
import { Global } from '../../src/Common/Global';
import { ScenaGlobal } from '../../src/Common/ScenaGlobal';
import { fn_Scrip } from '../../src/communicator/scrip';
import { noSpecialChar, uppercased, validNumber } from '../../src/directives/inputFilters';
import { loginRegister } from '../../src/directives/loginRegister';
import { scripDetail } from '../../src/directives/scripDetail';
import { field, titleBar } from '../../src/framework';
import { createFramework } from '../../src/framework/framework';
import type { ScreenScope, Template } from '../../src/framework/types';
import { marketItemservice } from '../../src/Services/marketItemservice';
import { scripKey, TradingGlobal } from '../../src/Trading/tradingMethods';
import '../../src/theme/theme.css';

/** Widgets that screens share, by themselves. */
const { FormatScripDisplayName } = TradingGlobal.TradingMethods;

/**
 * The key is assigned last and wins over `fields`. No series is filled in here, so each scrip
 * below names its own.
 */
function scrip(segment: number, fields: Partial<fn_Scrip>): fn_Scrip {
  return FormatScripDisplayName(Object.assign(new fn_Scrip(), fields, { ScripDet: scripKey(segment, 1) }));
}

/**
 * One scrip for each shape of name: a share on either exchange, an option with expiry, strike and
 * type, and a future that also has a description.
 */
const scrips = [
  scrip(1, { Symbol: 'ABCIND', Series: 'EQ', ExchangeName: 'NSE', InstrumentName: 'EQUITIES' }),
  scrip(3, { Symbol: 'PRISMGLAS', Series: 'NA', ExchangeName: 'BSE', InstrumentName: 'EQUITIES' }),
  scrip(2, {
    ...{ Symbol: 'NIFTY', ExchangeName: 'NSE', InstrumentName: 'OPTIDX', Series: 'NA' },
    ...{ ExpiryDate: '26MAR2026', StrikePrice: '24800.00', OptionType: 'CE' },
  }),
  scrip(5, {
    ...{ Symbol: 'GOLD', ExchangeName: 'MCX', InstrumentName: 'FUTCOM', Series: 'NA' },
    ...{ ExpiryDate: '26MAR2026', SecurityDesc: 'Gold 1 kg' },
  }),
];

/**
 * Each input edits its own key, so the filters can be tried without affecting one another.
 */
const typed = { price: '', code: '', symbol: '' };

/**
 * The key is the screen's name throughout: the loop at the end registers each key, and `find`
 * looks the template up by it. A further entry here becomes a screen of its own, at a slash and
 * its name.
 */
const templates: Record<string, Template<ScreenScope>> = {
  Widgets: () => html`
    ${titleBar('Widgets')}
    <ion-content>
      <div class="page">
        <section class="card">
          ${scrips.map((each) => html`<div class="plain">${scripDetail(each, { description: true })}</div>`)}
        </section>
        <label class="named">Price<input class="input" ${field(typed, 'price', validNumber(2))} /></label>
        <label class="named">Code<input class="input" ${field(typed, 'code', { filter: noSpecialChar })} /></label>
        <label class="named">Symbol<input class="input" ${field(typed, 'symbol', { filter: uppercased })} /></label>
        <section class="card">${loginRegister()}</section>
      </div>
    </ion-content>
  `,
};

const { Popup, ToastMessage, ...services } = createFramework(document.body, {
  find: ({ name }) => ({ controller: async () => () => {}, template: async () => templates[name]! }),
  failed: (operation, error) => console.error(operation, error),
  popupTitle: () => '',
  loginState: '',
  autoLogin: { isSet: () => false, clear: () => {} },
  handOver: () => {},
});
// These two are taken out of the services and go to `Global`, while the rest go to `ScenaGlobal`.
Object.assign(Global, { Popup, ToastMessage, SecurePort: { Protocol: 'ws' } });
Object.assign(Global, { URL_TRADINGWCF: '/TradingJSONWCF.svc/' });
Object.assign(ScenaGlobal, services, { MarketDataService: marketItemservice });
for (const name of Object.keys(templates))
  services.State.register({ name, url: `/${name}`, template: name, controller: name, cached: true });
void services.State.go('Widgets');
