import { searchOutline } from 'ionicons/icons';
import { html, nothing } from 'lit-html';
import { settings } from '../../Common/settings';
import type { GuestScope } from '../../Controllers/login/ctrl_GuestLogin';
import { submitted } from '../../directives/submitted';
import { addIcons, barButton, choice, dropdown, field, named, sentenceCase, titleBar } from '../../framework';
import './signIn.css';

addIcons({ searchOutline });

const COUNTRIES = [
  { Name: 'India', Value: '1' },
  { Name: 'Other', Value: '0' },
];
const CAPITALS = { filter: (text: string) => text.replace(/[^\w\s[\\\]^`]/g, '').toUpperCase() };
const NUMBER = { filter: (text: string) => text.replace(/[^\d+]/g, '') };

/** Asks the broker to open a trading account. */
export const CreateAccount = (scope: GuestScope) => {
  const { GuestObj: model } = scope;
  const form = model.UserData;
  const { wrongFields } = model;
  const isWrong = (member: keyof typeof form) => wrongFields.includes(member);
  return html`
    ${titleBar('Open an account', { end: barButton('Search', 'search-outline', scope['goSymbolLookUp']) })}
    <ion-content>
      <form class="page sign-in" @submit=${submitted(scope.CreateAccount)}>
        ${choice({
          label: 'Country',
          values: COUNTRIES,
          chosen: model.DefaultCountrys,
          choose: (country) => model.chooseCountry(country),
        })}
        <label class="named">
          User name
          <input class="input" maxlength="20" autocomplete="name" ${field(form, 'name', CAPITALS)} />
        </label>
        ${
          model.IsVisible
            ? html`${named('State', dropdown(model, 'selectState', { data: model.FilterStateData, label: 'State' }))}
                <label class="named">
                  PIN code
                  <input
                    class="input"
                    inputmode="numeric"
                    maxlength="6"
                    aria-invalid=${isWrong('pin')}
                    ${field(form, 'pin', NUMBER)}
                  />
                  <small>Six digits</small>
                </label>`
            : html`<label class="named">
                Country name
                <input class="input" autocomplete="country-name" ${field(model, 'selectOtherCountry')} />
              </label>`
        }
        <label class="named">
          E-mail
          <input
            class="input"
            type="email"
            maxlength="50"
            autocomplete="email"
            aria-invalid=${isWrong('email')}
            ${field(form, 'email')}
          />
          <small>This is no e-mail address</small>
        </label>
        <label class="named">
          ${model.IsVisible ? 'Mobile number' : 'Mobile number with country code'}
          <input
            class="input"
            type="tel"
            maxlength="20"
            autocomplete="tel"
            aria-invalid=${isWrong('mobile')}
            ${field(form, 'mobile', NUMBER)}
          />
          <small>${model.IsVisible ? 'Ten digits' : 'Between 10 and 19 digits'}</small>
        </label>
        <div class="tick">
          <label><input type="checkbox" aria-labelledby="account-terms" ${field(form, 'terms')} /></label>
          <button type="button" class="quiet" id="account-terms" @click=${scope.TermsAndCondition}>
            ${sentenceCase('I Agree to the terms & Conditions')}
          </button>
        </div>
        <button class="main" ?disabled=${model.isSending || !model.isAccountFormComplete}>${sentenceCase('Submit Form')}</button>
        ${
          settings.eKYCAddress
            ? html`<button type="button" class="quiet" @click=${scope.OpenEKYCSite}>Open it online yourself</button>`
            : nothing
        }
        <button type="button" class="quiet" @click=${scope.ClientPolicy}>Privacy policy</button>
      </form>
    </ion-content>
  `;
};
