import { html, nothing, type TemplateResult } from 'lit-html';
import type { OfferScope } from '../../Controllers/preferences/ctrl_Offer';
import { listed } from '../../directives/brokerList';
import { placeholder, titleBar } from '../../framework';
import { isMeant, type OfferRecord } from '../../Trading/preferences/links';
import './Offer.css';

const NONE = 'No offers at the moment';

export const Offer = (scope: OfferScope): TemplateResult => html`
  ${titleBar('Offers')}
  <ion-content>
    <div class="page">
      ${listed(scope, scope.Offers, NONE, (offers) => {
        const meant = offers.filter(isMeant);
        return meant.length > 0
          ? html`${meant.map((offer) => offerCard(offer, scope))}`
          : html`<div class="card">${placeholder('empty', NONE)}</div>`;
      })}
    </div>
  </ion-content>
`;

const isPicture = (address: string) => /^https?:\/\//i.test(address);

/** One without a page of its own leads nowhere. */
function offerCard({ sOfferName, sImgSource, LinkAddress }: OfferRecord, scope: OfferScope): TemplateResult {
  const content = html`${isPicture(sImgSource) ? html`<img src=${sImgSource} alt="" />` : nothing}
    <strong>${sOfferName}</strong>`;
  if (!LinkAddress) return html`<div class="card promotion">${content}</div>`;
  return html`<button type="button" class="card promotion" @click=${() => scope.openOfferLink(LinkAddress)}>
    ${content}
  </button>`;
}
