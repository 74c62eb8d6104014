import { html, nothing } from 'lit-html';
import type { fn_AddendumNoticeDisplayModel } from '../../Common/login/AddendumNotice';
import { followLink } from '../../directives/followLink';
import { field, markup } from '../../framework';
import type { ScreenScope } from '../../framework/types';
import './AddendumNotice.css';

export interface AddendumNoticeScope extends ScreenScope {
  model: fn_AddendumNoticeDisplayModel;
}

/** A notice of the broker that the client must answer before he goes on. */
export const AddendumNotice = ({ model }: AddendumNoticeScope) => {
  const { notice } = model;
  if (!notice) return html``;
  return html`
    <ion-content>
      <article class="notice" @click=${followLink}>
        <h1><small>Notice Title:</small>${notice.title}</h1>
        <div>${markup(notice.text, 'links')}</div>
      </article>
    </ion-content>
    <ion-footer class="notice-answer">
      ${model.bCongMsg ? logOffQuestion(model, notice.logOffMessage) : answers(model, notice.checkBox)}
    </ion-footer>
  `;
};

const answers = (model: fn_AddendumNoticeDisplayModel, checkBox: string | undefined) => html`
  ${
    checkBox === undefined
      ? nothing
      : html`<label>
          <input type="checkbox" ${field(model, 'IsChkboxSelected', { changed: () => model.CheckBoxtoggle() })} />
          <span>${markup(checkBox)}</span>
        </label>`
  }
  ${model.lblChkErrorMsg ? html`<p role="alert">${model.lblChkErrorMsg}</p>` : nothing}
  <div class="actions">
    <button ?disabled=${model.isSaving} @click=${() => model.RejectClick()}>Reject</button>
    <button class="accept" ?disabled=${model.isSaving} @click=${() => model.btnAccept_Click()}>Accept</button>
  </div>
  ${
    model.notices.length > 1
      ? html`<div class="turn">
          <button class="quiet" ?disabled=${model.currentNotice === 0} @click=${() => model.PreviousClick()}>
            Previous
          </button>
          <span>${model.currentNotice + 1}/${model.notices.length}</span>
          <button
            class="quiet"
            ?disabled=${model.currentNotice === model.notices.length - 1}
            @click=${() => model.btnNextClick()}
          >
            Next
          </button>
        </div>`
      : nothing
  }
`;

const logOffQuestion = (model: fn_AddendumNoticeDisplayModel, question: string) => html`
  <p>${markup(question)}</p>
  <div class="actions">
    <button @click=${() => model.btnNoClick()}>NO</button>
    <button class="accept" @click=${() => model.btnYesClick()}>YES</button>
  </div>
`;
