import { tellNoAnswer } from '../alerts';
import { Global } from '../Global';
import { callService } from '../service';
import { plainField } from '../text';

/** A picture that the server draws, and the key under which it checks what the client reads there. */
export class Captcha {
  answer = '';
  /** Address of the picture; empty while there is none. */
  picture = '';
  private key = '';

  constructor(
    private readonly allowedCharacters: string,
    private readonly changed: () => void,
  ) {}

  async renew(): Promise<void> {
    const answer = await callService(Global.URL_TESSVALWCF, 'GetCaptcha', this.allowedCharacters);
    if (answer.outcome !== 'reply') tellNoAnswer();
    else if (answer.reply.ResponseStatus) {
      const [key = '', picture = ''] = answer.reply.ResponseString.split('|');
      this.key = key;
      this.picture = /^[A-Za-z\d+/]+=*$/.test(picture) ? `data:image/jpeg;base64,${picture}` : '';
      this.answer = '';
    }
    this.changed();
  }

  /** Hands a refusal's text over; it may be empty. */
  async isRight(refused: (text: string) => void): Promise<boolean> {
    const request = `${this.key}|${plainField(this.answer.toUpperCase())}`;
    const answer = await callService(Global.URL_TESSVALWCF, 'ValidateCaptcha', request);
    if (answer.outcome !== 'reply') tellNoAnswer();
    else if (answer.reply.ResponseStatus) return true;
    else refused(answer.reply.ResponseString);
    return false;
  }
}
