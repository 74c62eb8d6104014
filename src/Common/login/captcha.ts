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
  private asked: unknown;

  constructor(
    private readonly allowedCharacters: string,
    private readonly changed: () => void,
  ) {}

  /** The old picture goes at once: what somebody copied from it until the new one comes would be lost. */
  async renew(): Promise<void> {
    const asked = callService(Global.URL_TESSVALWCF, 'GetCaptcha', this.allowedCharacters);
    this.asked = asked;
    this.picture = this.answer = '';
    this.changed();
    const answer = await asked;
    if (asked !== this.asked) return;
    if (answer.outcome !== 'reply') tellNoAnswer();
    else if (answer.reply.ResponseStatus) {
      const [key = '', picture = ''] = answer.reply.ResponseString.split('|');
      this.key = key;
      this.picture = /^[A-Za-z\d+/]+=*$/.test(picture) ? `data:image/jpeg;base64,${picture}` : '';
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
