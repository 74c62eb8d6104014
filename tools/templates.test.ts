/*
 * Takes the markup out of the application's `html` templates and compares its names with those
 * that exist. The sources are read as text once, and patterns over all of them collect the
 * elements and events that the application defines itself. For each source a syntax tree gives the
 * templates; their tags are then walked with a stack of open elements, while single names are
 * looked up in jsdom and in Ionic's description. One test does this for all sources, and a table
 * of faulty markup shows that faults are still found.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { JSDOM } from 'jsdom';
import { parseSync } from 'vite';
import { expect, test } from 'vitest';
import { root } from './install.mjs';

/**
 * lit checks no names: a misspelt element, property or event does nothing, silently. So every name in every
 * template is looked up here, in the page's own elements and in the descriptions that Ionic ships.
 */
interface Component {
  tag: string;
  props: { name: string; attr?: string }[];
  events: { event: string }[];
}

interface Template {
  type: string;
  tag: { name?: string };
  quasi: { quasis: { value: { cooked: string } }[] };
  start: number;
}

const ionic: { components: Component[] } = createRequire(import.meta.url)('@ionic/core/dist/docs.json');
const components = new Map(ionic.components.map((component) => [component.tag, component]));
const { document } = new JSDOM().window;

/**
 * Only the keys of the glob are used: its values are import functions that nobody calls, so no
 * source runs here.
 */
const sources = Object.keys(import.meta.glob(['../src/**/*.ts', '!../src/**/*.test.ts']))
  .map((path) => path.replace('../', ''))
  .map((path) => ({ path, text: readFileSync(root + path, 'utf8') }));
const everything = sources.map(({ text }) => text).join('\n');
/**
 * A pattern needs the g flag, without which matchAll throws, and the name in its first group.
 */
const namesIn = (pattern: RegExp) => new Set(Array.from(everything.matchAll(pattern), ([, name]) => name!));

/** Elements and events of the application's own, and the Ionic elements that it defines. */
const ownElements = namesIn(/\bdefine\(\s*'([\w-]+)'/g);
const ownEvents = namesIn(/new (?:Custom)?Event(?:<[^>]*>)?\(\s*'(\w+)'/g);
/**
 * An import in any source counts for the templates of all.
 */
const defined = namesIn(/@ionic\/core\/components\/([\w-]+)\.js/g);

const VOID = new Set('area base br col embed hr img input link meta source track wbr'.split(' '));
const PLAIN_ATTRIBUTES = new Set(
  'class for style role part slot is list form colspan rowspan maxlength minlength enterkeyhint autocapitalize autocorrect spellcheck'.split(
    ' ',
  ),
);
const DEVICE_EVENTS = new Set(
  'touchstart touchmove touchend touchcancel focusin focusout beforeinput compositionend animationend transitionend pointerdown pointermove pointerup pointercancel pointerleave scrollend'.split(
    ' ',
  ),
);

/** The markup of each `html` template; "…" stands for an expression. */
function templatesOf(path: string, text: string): { markup: string; line: number }[] {
  const found: { markup: string; line: number }[] = [];
  const visit = (node: unknown): void => {
    if (node === null || typeof node !== 'object') return;
    const { type, tag, quasi, start = 0 } = node as Partial<Template>;
    if (type === 'TaggedTemplateExpression' && tag?.name === 'html' && quasi) {
      // There is one piece of text more than expressions, so <b class=${x}> becomes <b class=…>.
      const markup = quasi.quasis.map((part) => part.value.cooked).join('…');
      found.push({ markup, line: text.slice(0, start).split('\n').length });
    }
    // The walk goes on below a hit, so a template inside an expression is found too, as one of its
    // own that must close its own elements.
    for (const child of Object.values(node)) visit(child);
  };
  visit(parseSync(path, text).program.body);
  return found;
}

function problemsOf(markup: string): string[] {
  const problems: string[] = [];
  const open: string[] = [];
  // Comments and the contents of style and script go, as a < in them could pass for a tag. The
  // closing tag stays, since the stack needs it.
  const text = markup.replace(/<!--.*?-->/gs, '').replace(/(<(style|script)\b[^>]*>).*?(?=<\/\2>)/gs, '$1');
  const tags = /<(\/?)([a-z][\w-]*)((?:\s+[^\s=>"'/]+(?:\s*=\s*(?:"[^"]*"|'[^']*'|[^\s>"']+))?)*)\s*(\/?)>/gi;
  for (const [, closing, tag, attributes, closed] of text.matchAll(tags)) {
    if (closing) {
      // In <div><b>x</div> the end tag takes b from the stack and is reported; div then remains
      // and is reported as open.
      const last = open.pop();
      if (last !== tag) problems.push(`</${tag}> closes <${last}>`);
      continue;
    }
    // Within svg only the nesting is checked, and a tag may close itself there. In HTML the slash
    // of <div/> means nothing, so div counts as open.
    const drawing = open.includes('svg') || tag === 'svg';
    if (!VOID.has(tag!) && !(drawing && closed)) open.push(tag!);
    if (drawing) continue;
    if (!isElement(tag!)) problems.push(`<${tag}> is no element`);
    else if (components.has(tag!) && !defined.has(tag!))
      problems.push(`<${tag}> is not defined: import it from @ionic/core/components/${tag}.js`);
    else
      for (const [, name] of attributes!.matchAll(
        /\s([^\s=>"'/…]+)(?:\s*=\s*(?:"[^"]*"|'[^']*'|[^\s>"']+))?/g,
      ))
        if (!hasName(tag!, name!)) problems.push(`<${tag}> has no ${name}`);
  }
  if (open.length > 0) problems.push(`<${open.join('>, <')}> stays open`);
  return problems;
}

function isElement(tag: string): boolean {
  // For a name with a hyphen createElement gives a plain HTMLElement, known or not, so the lists
  // must decide.
  if (tag.includes('-')) return components.has(tag) || ownElements.has(tag) || tag === 'ion-icon';
  return document.createElement(tag).constructor.name !== 'HTMLUnknownElement';
}

function hasName(tag: string, name: string): boolean {
  const component = components.get(tag);
  const element = document.createElement(tag);
  const bare = name.replace(/^[.@?]/, '');
  // Nothing describes the application's own elements, so whatever is set on them passes.
  if (ownElements.has(tag)) return true;
  if (name.startsWith('@'))
    return (
      component?.events.some(({ event }) => event === bare) ||
      ownEvents.has(bare) ||
      DEVICE_EVENTS.has(bare) ||
      `on${bare}` in element
    );
  if (name.startsWith('.')) return component?.props.some((prop) => prop.name === bare) || bare in element;
  if (/^(aria|data)-/.test(bare) || PLAIN_ATTRIBUTES.has(bare) || tag === 'ion-icon') return true;
  if (component?.props.some((prop) => prop.attr === bare || prop.name === bare)) return true;
  // Finds the property behind an attribute: readonly matches readOnly. The loop needs for…in,
  // because these properties are inherited from prototypes.
  const property = bare.replaceAll('-', '').toLowerCase();
  for (const key in element) if (key.toLowerCase() === property) return true;
  return bare === 'inputmode' || bare === 'inert' || bare === 'popover';
}

test('Templates name only elements, attributes, properties and events that exist', () => {
  const problems = sources.flatMap(({ path, text }) =>
    text.includes('html`')
      ? templatesOf(path, text).flatMap(({ markup, line }) =>
          problemsOf(markup).map((problem) => `${path}:${line} ${problem}`),
        )
      : [],
  );
  expect(problems).toEqual([]);
});

// A row asks only that its problem is among those found; the last markup also leaves <div> open.
// The row for ion-card holds as long as no source imports that component.
test.each([
  ['<ion-contnt></ion-contnt>', '<ion-contnt> is no element'],
  ['<ion-card></ion-card>', '<ion-card> is not defined'],
  ['<ion-button .dsabled=…>x</ion-button>', '<ion-button> has no .dsabled'],
  ['<ion-button @ionFocs=…>x</ion-button>', '<ion-button> has no @ionFocs'],
  ['<input clas="a" @clik=… .value=…>', '<input> has no clas,<input> has no @clik'],
  ['<div><b>x</div>', '</div> closes <b>'],
])('%s: %s', (markup, problem) => {
  expect(problemsOf(markup).join()).toContain(problem);
});
