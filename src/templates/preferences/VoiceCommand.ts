import { micOutline } from 'ionicons/icons';
import { html, type TemplateResult } from 'lit-html';
import type { VoiceCommandScope } from '../../Controllers/preferences/ctrl_VoiceCommand';
import { addIcons, titleBar } from '../../framework';
import './VoiceCommand.css';

addIcons({ micOutline });

export const VoiceCommand = (scope: VoiceCommandScope): TemplateResult => html`
  ${titleBar('Voice Command')}
  <ion-content>
    <div class="page voice">
      <button
        type="button"
        class="main"
        aria-label="Speak now"
        ?disabled=${scope.isListening}
        @click=${scope.recognizeSpeech}
      >
        <ion-icon name="mic-outline" aria-hidden="true"></ion-icon>
      </button>
      <p role="status">${scope.isListening ? 'Speak now' : 'Tap, and say where to go'}</p>
      <button type="button" class="quiet" @click=${scope.getAvailableCommand}>What can I say?</button>
    </div>
  </ion-content>
`;
