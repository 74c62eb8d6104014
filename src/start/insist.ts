import { html } from 'lit-html';
import { guardedAsync } from '../Common/failures';
import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { device } from '../device';

/** Carries out a step of the start until it succeeds; in between the client decides. */
export async function insist(problem: string, attempt: () => Promise<boolean>): Promise<void> {
  while (!(await guardedAsync(problem, 'Start', false, attempt))) await askToRetry(problem);
}

interface Question {
  problems: string[];
  answer: Promise<void>;
}

let question: Question | undefined;

/** One dialog for all steps that wait. It settles when the client, or the returning network, wants to go on. */
export function askToRetry(problem: string, title = 'Could not reach the server'): Promise<void> {
  if (question) {
    question.problems.push(problem);
    ScenaGlobal.RootScope.refresh();
  } else {
    const problems = [problem];
    question = { problems, answer: ask(title, problems) };
    void question.answer.then(() => {
      question = undefined;
    });
  }
  return question.answer;
}

async function ask(title: string, problems: string[]): Promise<void> {
  for (;;) {
    let leaves = false;
    const dialog = Global.Popup.show({
      title,
      template: () => html`${problems.map((problem) => html`<p>${problem}</p>`)}`,
      scope: ScenaGlobal.RootScope,
      buttons: [
        {
          text: 'Exit',
          action: () => {
            leaves = true;
            device.life.exit();
          },
        },
        { text: 'Retry' },
      ],
    });
    const unwatch = device.network.watch((online) => online && dialog.close());
    await dialog.closed;
    unwatch();
    if (!leaves) return;
    // Where the platform ends no application, the client is still here and may go on.
    await new Promise((resolve) => setTimeout(resolve, 1000));
  }
}
