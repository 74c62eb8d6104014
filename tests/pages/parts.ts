/*
 * Shows each example beside its own source by loading the same module twice, once as functions to
 * call and once as raw text to cut up. The text gives the order, the heading and the code, and the
 * name found in it picks the function to draw.
 */
import { filterOutline } from 'ionicons/icons';
import { html } from 'lit-html';
import { ScenaGlobal } from '../../src/Common/ScenaGlobal';
import { addIcons } from '../../src/framework';
import { createFramework } from '../../src/framework/framework';
import type { ScreenScope } from '../../src/framework/types';
import * as examples from './partExamples';
import source from './partExamples.ts?raw';
import '../../src/theme/theme.css';
import './parts.css';

/** The gallery: every part that screens are made of, at work, with the code that draws it. */
addIcons({ filterOutline });

/**
 * `Parts` draws these itself as the bar, the drawer and the foot of the screen, so their sections
 * in the page show just the code.
 */
const FRAME = ['bar', 'filter', 'submit', 'trade'];
/**
 * Catches the description, the name and the code without its last semicolon. The description must
 * be a single line directly above the export, and blocks that don't match, such as imports and
 * helpers, are left out.
 */
const EXAMPLE = /^\/\*\* (.+) \*\/\nexport const (\w+): Example = ([\s\S]+);\s*$/;

const isWide = matchMedia('(min-width: 900px)').matches;

const shown = (scope: ScreenScope) =>
  source.split('\n\n').map((text) => {
    const [, about, name = '', code] = EXAMPLE.exec(text) ?? [];
    if (!about) return '';
    const draw = (examples as Record<string, examples.Example>)[name];
    return html`<section class="example" data-example=${name}>
      <h2>${about.replaceAll('`', '')}</h2>
      <div class="drawn">${FRAME.includes(name) ? '' : draw?.(scope)}</div>
      <details ?open=${isWide}><summary>Code</summary><pre tabindex="0">${code}</pre></details>
    </section>`;
  });

const Parts = (scope: ScreenScope) => html`
  ${examples.bar(scope)}
  <ion-content><div class="page">${shown(scope)}</div></ion-content>
  <ion-footer>${examples.submit(scope)}${examples.trade(scope)}</ion-footer>
  ${examples.filter(scope)}
`;

const services = createFramework(document.body, {
  find: () => ({ controller: async () => () => {}, template: async () => Parts }),
  failed: (operation, error) => console.error(operation, error),
  popupTitle: () => '',
  loginState: '',
  autoLogin: { isSet: () => false, clear: () => {} },
  handOver: () => {},
});
// Done before the screen opens, because the examples look up their drawer through `ScenaGlobal`.
Object.assign(ScenaGlobal, services);
services.State.register({
  name: 'Parts',
  url: '/parts',
  template: 'Parts',
  controller: 'Parts',
  cached: true,
});
void services.State.go('Parts');
