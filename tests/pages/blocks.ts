/*
 * Shows one screen, built on the real framework, with a paged list of messages and a button that
 * opens an outside page. Entering the screen loads the first messages through the service. The
 * button takes the address from this page's own query and writes each stage into `outcome`, which
 * the footer shows as a status. The device is opened before the framework is created, and the
 * state is registered before it is opened.
 */
import { html } from 'lit-html';
import { Global } from '../../src/Common/Global';
import { type ListPage, PagedList } from '../../src/Common/pagedList';
import { callService } from '../../src/Common/service';
import { openDevice } from '../../src/device';
import { pagedRows } from '../../src/directives/pagedRows';
import { titleBar } from '../../src/framework';
import { createFramework } from '../../src/framework/framework';
import type { ScreenScope, Template } from '../../src/framework/types';
import { openOutsidePage } from '../../src/Services/outsidePage';
import '../../src/theme/theme.css';

/** A list in pages, and the page of a depository that tells what the client did there. */
interface BlocksScope extends ScreenScope {
  messages: PagedList<string, ListPage<string>>;
  outcome: string;
  authorise(): Promise<void>;
}

/**
 * Gives undefined when the call fails or the reply has no good status, and otherwise the records
 * between the bars. Fewer than 20 records mark the last page: 19 end the list, 20 leave it open.
 */
async function loadMessages(page: number) {
  const result = await callService('/TradingJSONWCF.svc/', 'GetMessages', `page=${page}`);
  if (result.outcome !== 'reply' || !result.reply.ResponseStatus) return undefined;
  const records = result.reply.ResponseString.split('|');
  return { records, isLast: records.length < 20 };
}

/**
 * The list calls `refresh` through its callback, since it changes after the template was drawn.
 */
const BlocksCtrl = (scope: BlocksScope) => {
  const source = { name: 'GetMessages', load: loadMessages, read: (text: string) => text };
  scope.messages = new PagedList(source, () => scope.refresh());
  scope.outcome = 'Nothing is authorised';
  scope.on('ScreenEnter', () => void scope.messages.more());
  scope.authorise = async () => {
    // The address comes from `?page=` in this page's own URL.
    const address = new URLSearchParams(location.search).get('page') ?? '';
    const page = openOutsidePage<string>(address, {
      element: "document.getElementById('hdfldresponse').value",
      // What is told may be an object with its JSON in `respdata`, or the JSON text itself; either
      // way only its `Status` is kept.
      read: (told) => {
        const posted = told as { messageCode?: string; respdata?: string };
        return JSON.parse(posted.respdata ?? String(told)).Status;
      },
    });
    // Drawn before the wait begins, so 'Waiting' can be seen while the outside page is open.
    scope.outcome = page ? 'Waiting' : 'No window';
    scope.refresh();
    scope.outcome = (await page?.result) ?? 'Not known';
    scope.refresh();
    // The result and the closing are awaited apart, so a status X is shown first and then becomes
    // 'X, closed'.
    await page?.closed;
    scope.outcome += ', closed';
    scope.refresh();
  };
};

const Blocks = (scope: BlocksScope) => html`
  ${titleBar('Messages', { start: 'none' })}
  <ion-content>
    <div class="page">
      ${pagedRows(scope, scope.messages, {
        rows: (rows) =>
          html`<section class="card">${rows.map((row) => html`<div class="plain"><strong>${row}</strong></div>`)}</section>`,
        empty: 'No messages today',
        failed: 'Your messages could not be loaded',
      })}
    </div>
  </ion-content>
  <ion-footer>
    <div class="order-submit"><span role="status">${scope.outcome}</span>
      <button class="main" @click=${scope.authorise}>Authorise</button></div>
  </ion-footer>
`;

await openDevice();
const { Popup, ToastMessage, State } = createFramework(document.body, {
  // Whatever state is asked for, the same controller and template come back.
  find: () => ({ controller: async () => BlocksCtrl, template: async () => Blocks as Template<never> }),
  failed: (operation, error) => console.error(operation, error),
  popupTitle: () => '',
  loginState: '',
  autoLogin: { isSet: () => false, clear: () => {} },
  handOver: () => {},
});
Object.assign(Global, { Popup, ToastMessage });
State.register({
  name: 'Blocks',
  url: '/blocks',
  template: 'Blocks',
  controller: 'BlocksCtrl',
  cached: true,
});
void State.go('Blocks');
