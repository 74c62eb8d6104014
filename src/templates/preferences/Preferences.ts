import { html, nothing, type TemplateResult } from 'lit-html';
import { Global } from '../../Common/Global';
import type { PreferencesScope, PreferencesTab } from '../../Controllers/preferences/ctrl_Preferences';
import { validNumber } from '../../directives/inputFilters';
import { inWords } from '../../directives/orderLabels';
import { onward } from '../../directives/record';
import { checked, dropdown, entry, field, onOff, placeholder, slideBox, titleBar } from '../../framework';
import type { fn_PushPreferences } from '../../Trading/preferences/pushTopics';
import { changePassword, changePTN } from './changePassword';
import { markets } from './MarketStatus';

const TABS: Record<PreferencesTab, [name: string, page: (scope: PreferencesScope) => unknown]> = {
  general: ['General', (scope) => general(scope)],
  information: ['Information', (scope) => information(scope)],
  application: ['Application', () => application()],
  password: ['Change password', ({ ChangePwdModel }) => changePassword(ChangePwdModel)],
  ptn: ['Change PTN', ({ ChangePTNModel }) => ChangePTNModel && changePTN(ChangePTNModel)],
  market: ['Market status', (scope) => html`<div class="page">${markets(scope)}</div>`],
};

export const Preferences = (scope: PreferencesScope): TemplateResult => html`
  ${titleBar('Preferences')}
  ${slideBox({
    handle: 'scrollTabPref',
    tabs: scope.tabs.map((tab) => TABS[tab][0]),
    pages: scope.tabs.map((tab) => () => TABS[tab][1](scope)),
    moved: scope.onSlideMove,
  })}
`;

const said = (message: { text: string; isGood: boolean } | undefined) =>
  html`<p class="told ${message && !message.isGood ? 'wrong' : ''}" role="status">${message?.text}</p>`;

/** Product and protection belong to the exchange above them. */
const general = (scope: PreferencesScope): TemplateResult => {
  const model = scope.Preferences;
  if (model.state === 'loading') return placeholder('loading');
  if (model.state === 'failed')
    return placeholder('failed', 'Your preferences could not be loaded', {
      text: 'Try again',
      run: model.load,
    });
  return html`<div class="page">
      ${model.SelExchange ? orderDefaults(scope) : nothing}
      ${
        (model.isClient && model.DefaultWatchList.length > 0) || model.ShowTicker
          ? html`<section class="card">${watchList(scope)} ${ticker(scope)}</section>`
          : nothing
      }
      ${said(model.Message)} ${scope.Push.isOffered ? notifications(scope.Push) : nothing}
    </div>
    <div class="order-submit in-reach">
      <button type="button" class="quiet" @click=${scope.CancelPreferencesDetails}>Cancel</button>
      <button type="button" class="main" ?disabled=${model.isSaving} @click=${checked(() => void model.doPreferenceSaveDetails())}>
        Save
      </button>
    </div>`;
};

const orderDefaults = ({ Preferences: model }: PreferencesScope) => html`<section class="card">
  ${entry(
    'Exchange',
    dropdown(model, 'SelExchange', {
      data: model.ArrExchange.map((Value) => ({ Name: Value.ExchangeDesc, Value })),
      changed: model.OnExchangeChange,
      label: 'Exchange',
    }),
  )}
  ${entry(
    'Product',
    dropdown(model, 'SelProduct', {
      data: model.ArrProductTypes.map((Value) => ({ Name: inWords(Value), Value })),
      label: 'Product',
    }),
  )}
  ${entry(
    'Protection %',
    html`<input
      class="input"
      inputmode="decimal"
      autocomplete="off"
      aria-label="Protection percentage"
      ${field(model, 'ProtPerc', validNumber(2))}
    />`,
    { note: 'When a bracket order is closed', wrong: model.fault },
  )}
</section>`;

const watchList = ({ Preferences: model }: PreferencesScope) =>
  model.isClient && model.DefaultWatchList.length > 0
    ? entry(
        'Watch list',
        dropdown(model, 'SelDefautWatchList', {
          data: model.DefaultWatchList.map((Value) => ({ Name: Value.ProfileNameDisplay, Value })),
          label: 'Watch list',
        }),
        model.hasLostList ? { note: 'Yours is gone: this one opens now' } : {},
      )
    : nothing;

const ticker = ({ Preferences: model }: PreferencesScope) =>
  model.ShowTicker
    ? entry(
        'Ticker',
        dropdown(model, 'Ticker', {
          data: [...new Set([model.Ticker, ...model.IDXScripList])].map((Value) => ({ Name: Value, Value })),
          label: 'Ticker',
        }),
      )
    : nothing;

/** Each switch is at work at once. */
const notifications = (push: fn_PushPreferences) => html`<section class="card">
  <div class="head"><h2>Notifications</h2></div>
  ${onOff(push, 'PushNFlag', {
    label: 'On this device',
    disabled: push.isSaving || !push.isAllowed,
    changed: push.onPushFlagChange,
  })}
  ${push.isAllowed ? nothing : html`<p class="told muted">Notifications are not allowed on this phone</p>`}
  ${push.shown.map((topic) =>
    onOff(topic, 'Selected', {
      label: topic.TopicDisplayName,
      disabled: topic.bIsCompalsary || push.isSaving || !push.PushNFlag,
      changed: () => push.change(topic),
    }),
  )}
  ${push.Message ? said(push.Message) : nothing}
</section>`;

const facts = (rows: [name: string, value: unknown][]) => html`<section class="card">
  ${rows.map(([name, value]) => html`<div class="plain"><span>${name}</span><strong>${value}</strong></div>`)}
</section>`;

const information = (scope: PreferencesScope) => {
  const { UserId, UserName, LastLoginTime, QCToken } = Global.User;
  return html`<div class="page">
    ${
      QCToken === ''
        ? nothing
        : facts([
            ['User id', UserId],
            ['Name', UserName],
            ['Last login', LastLoginTime || '–'],
          ])
    }
    <section class="card">
      ${onward({ name: 'Memberships', about: 'Where the broker is registered', open: scope.callMD })}
      ${onward({ name: 'Exchange timings', about: 'When each market is open', open: scope.callET })}
    </section>
  </div>`;
};

const APP_NAME = import.meta.env.VITE_APP_NAME;

const connection = (isConnected: boolean) => (isConnected ? 'Connected' : 'Disconnected');

const application = () => {
  const { User, interactiveSocketConnected, brodcastSocketConnected } = Global;
  const hasOwnPrices = User.MULTIQC === 'ON';
  return html`<div class="page">
    ${facts([
      ['Application', APP_NAME === 'Morvane' ? 'Morvane Capital Mobile' : APP_NAME],
      ['Version', '1.1.1.1'],
      ['Orders', connection(interactiveSocketConnected)],
      ['Prices', connection(hasOwnPrices ? brodcastSocketConnected : interactiveSocketConnected)],
    ])}
  </div>`;
};
