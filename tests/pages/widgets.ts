import { html } from 'lit-html';
import { ScenaGlobal } from '../../src/Common/ScenaGlobal';
import { fn_Scrip } from '../../src/communicator/scrip';
import { noSpecialChar, uppercased, validNumber } from '../../src/directives/inputFilters';
import { loginRegister } from '../../src/directives/loginRegister';
import { scripDetail } from '../../src/directives/scripDetail';
import { field, titleBar } from '../../src/framework';
import { createFramework } from '../../src/framework/framework';
import type { ScreenScope } from '../../src/framework/types';
import { scripKey, TradingGlobal } from '../../src/Trading/helpers';
import '../../src/theme/theme.css';

/** Widgets that screens share, by themselves. */
function scrip(segment: number, fields: Partial<fn_Scrip>): fn_Scrip {
  const record = Object.assign(new fn_Scrip(), fields, { ScripDet: scripKey(segment, 1) });
  return TradingGlobal.TradingMethods.FormatScripDisplayName(record);
}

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

const typed = { price: '', code: '', symbol: '' };

const Widgets = (_scope: ScreenScope) => html`
  ${titleBar('Widgets')}
  <ion-content>
    <div class="page">
      <section class="card">
        ${scrips.map((each) => html`<div class="plain">${scripDetail(each, { description: true })}</div>`)}
      </section>
      <label class="named">Price<input class="input" ${field(typed, 'price', { filter: validNumber(2) })} /></label>
      <label class="named">Code<input class="input" ${field(typed, 'code', { filter: noSpecialChar })} /></label>
      <label class="named">Symbol<input class="input" ${field(typed, 'symbol', { filter: uppercased })} /></label>
      <section class="card">${loginRegister()}</section>
    </div>
  </ion-content>
`;

const { State } = createFramework(document.body, {
  find: () => ({ controller: async () => () => {}, template: async () => Widgets }),
  failed: (operation, error) => console.error(operation, error),
  popupTitle: () => '',
  loginState: '',
  autoLogin: { isSet: () => false, clear: () => {} },
  handOver: () => {},
});
Object.assign(ScenaGlobal, { State });
State.register({ name: 'Widgets', url: '/widgets', template: '', controller: '', cached: false });
void State.go('Widgets');
