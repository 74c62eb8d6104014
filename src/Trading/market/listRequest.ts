import { callService, type ServiceResponse } from '../../Common/service';
import type { ScreenScope } from '../../framework/types';
import type { ListState } from './segments';

/** One list of a service: asked for once, and again only when it is no longer right. */
export class ListRequest {
  state: ListState = 'loading';
  private isCurrent = false;
  private isWaiting = false;
  private questions = 0;

  constructor(private readonly scope: Pick<ScreenScope, 'refresh'>) {}

  /** `show` tells whether the reply was a list. What is shown already stays when none comes. */
  async ask(
    service: string,
    method: string,
    request: string,
    show: (reply: ServiceResponse) => boolean,
  ): Promise<void> {
    if (this.isCurrent || this.isWaiting) return;
    this.isWaiting = true;
    if (this.state === 'failed') this.state = 'loading';
    const question = ++this.questions;
    const result = await callService(service, method, request);
    if (question !== this.questions) return;
    this.isWaiting = false;
    this.isCurrent = result.outcome === 'reply' && show(result.reply);
    if (this.isCurrent) this.state = 'shown';
    else if (this.state === 'loading') this.state = 'failed';
    this.scope.refresh();
  }

  /** What is shown has grown old: it is asked for again, unless an answer is on its way. */
  expire(): void {
    this.isCurrent = false;
  }

  /** The next question goes out, whatever is there; a late answer to an earlier one is dropped. */
  forget(): void {
    this.questions++;
    this.isCurrent = false;
    this.isWaiting = false;
  }
}
