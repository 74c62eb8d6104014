import { html, type TemplateResult } from 'lit-html';
import { titled } from '../../directives/record';
import { titleBar } from '../../framework';

const command = (screen: string, phrases: string) => html`<div class="plain">
  ${titled(`To open “${screen}”`, `Speak ${phrases}`)}
</div>`;

export const AvailableVoiceCmd = (): TemplateResult => html`
  ${titleBar('Voice Command')}
  <ion-content>
    <div class="page">
      <section class="card">
        ${command('Market Watch', '“Market Watch” or “Market” or “Watch”')} ${command('Order Book', '“Order Book”')}
        ${command('Order Entry', '“Order Entry”')}
      </section>
    </div>
  </ion-content>
`;
