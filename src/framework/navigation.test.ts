// @vitest-environment jsdom
import { html } from 'lit-html';
import { beforeEach, expect, test } from 'vitest';
import { Navigation } from './navigation';
import { createRootScope, nodeOf } from './scope';
import type { ScreenScope } from './types';

let navigation: Navigation;
let root: ScreenScope;
let built: string[];
let ended: string[];
let offline: boolean;
let notices: number;
let failures: string[];
let entered: (scope: ScreenScope) => void;

beforeEach(() => {
  built = [];
  ended = [];
  failures = [];
  notices = 0;
  offline = false;
  entered = () => {};
  const failed = (operation: string) => void failures.push(operation);
  root = createRootScope(failed);
  const { drawing } = nodeOf(root);
  navigation = new Navigation({
    ground: document.createElement('div'),
    root: nodeOf(root),
    drawing,
    failed,
    handOver: (name, parameter) => {
      root.shared = `${name} ${parameter}`;
    },
    notLoaded: () => notices++,
    find: (state) => {
      if (state.controller === 'Unknown') return undefined;
      return {
        template: async () => () => html`${state.name}`,
        controller: async () => {
          if (offline) throw new Error('offline');
          return (scope: ScreenScope) => {
            built.push(state.name);
            scope.on('ScreenEnter', () => entered(scope));
            scope.on('ScreenUnloaded', () => ended.push(state.name));
          };
        },
      };
    },
  });
});

const register = (name: string, cached = false, controller = name) =>
  navigation.register({ name, url: `/${name}`, template: name, controller, cached });
const still = { animate: false };
const go = (name: string, params = {}) => navigation.go(name, params, still);
const path = () => navigation.history.path.map((visit) => visit.name);

test('States: a screen before its frame, no second one of a name, nothing unknown is opened', async () => {
  expect(register('Main.A')).toBe(true);
  expect(await go('Main.A')).toBe(false);
  navigation.register({
    name: 'Main',
    url: '',
    template: 'M',
    controller: 'M',
    cached: true,
    abstract: true,
  });
  expect(register('Main.A')).toBe(false);
  register('Main.Odd', false, 'Unknown');
  expect([await go('Main'), await go('Main.None'), await go('Main.Odd')]).toEqual([false, false, false]);
  expect(navigation.current.name).toBe('');
  expect(await go('Main.A')).toBe(true);
  expect(built).toEqual(['Main', 'Main.A']);
  expect(failures).toEqual([]);
});

test('At most eight views are kept, the one not shown for longest goes first', async () => {
  const names = ['A', 'B', 'C', 'D', 'E', 'F', 'G', 'H', 'I'];
  for (const name of names) register(name, true);
  for (const name of names.slice(0, 8)) await go(name);
  await go('A');
  await go('I');
  expect(ended).toEqual(['B']);
  await go('A');
  expect(built).toEqual(names);
  navigation.history.clearCache();
  expect(ended).toHaveLength(8);
  await go('C');
  expect(ended.at(-1)).toBe('A');
});

test('The same screen with other parameters is a view of its own; reload builds it anew', async () => {
  register('List', true);
  await go('List');
  expect(await go('List')).toBe(true);
  await go('List', { id: '300' });
  expect(built).toHaveLength(2);
  expect(navigation.current.params).toEqual({ id: '300' });
  await navigation.go('List', { id: '300' }, { ...still, reload: true });
  expect([built.length, ended.length, navigation.history.length]).toEqual([3, 1, 2]);
  // Also a kept view that is not shown: the old one must not live on beside the new one.
  await navigation.go('List', {}, { ...still, reload: true });
  expect([built.length, ended.length]).toEqual([4, 2]);
  // The same list again, for another scrip.
  await navigation.openWith('List', 'GOLD', still);
  expect([built.length, ended.length, root.shared]).toEqual([5, 3, 'List GOLD']);
  navigation.history.clearCache();
  await go('List', { id: 'other' });
  expect(ended).toHaveLength(5);
});

test('The way back', async () => {
  for (const name of ['Market', 'Entry', 'Result', 'Login', 'Funds']) register(name);
  const { history } = navigation;
  expect(history.back()).toBe(false);
  await go('Market');
  await go('Entry');
  history.nextViewOptions({ disableBack: true });
  await go('Result');
  expect([history.hasBackLink, history.previous]).toEqual([false, 'Entry']);
  // Past the finished form, back to where it was opened.
  history.nextViewOptions({ disableAnimate: true });
  history.back(2);
  await settled();
  expect(path()).toEqual(['Market']);

  // To and fro does not lengthen the path.
  await go('Entry');
  await go('Market');
  expect(path()).toEqual(['Market']);

  await go('Entry');
  await navigation.go('Funds', {}, { ...still, replace: true });
  expect(path()).toEqual(['Market', 'Funds']);

  // What the menu has opened keeps its menu button, whichever way the client comes back to it.
  history.nextViewOptions({ disableBack: true });
  await go('Entry');
  for (const again of [() => go('Entry'), () => go('Login').then(() => go('Entry'))]) {
    await again();
    expect([path(), history.hasBackLink]).toEqual([['Market', 'Funds', 'Entry'], false]);
  }

  history.nextViewOptions({ historyRoot: true });
  await go('Entry');
  expect(path()).toEqual(['Entry']);
});

test('What is opened for another scrip is no way back, but over the end of the one before it takes its place', async () => {
  for (const name of ['List', 'Quote', 'Entry', 'Result']) register(name);
  await go('List');
  await navigation.openWith('Quote', 'ABCIND', still);
  await navigation.openWith('Entry', 'ABCIND', still);
  await go('List');
  await navigation.openWith('Entry', 'GOLD', still);
  expect(path()).toEqual(['List', 'Quote', 'Entry', 'List', 'Entry']);
  await navigation.go('Result', {}, { ...still, isEnd: true });
  await navigation.openWith('Entry', 'OMEGABNK', still);
  expect(path()).toEqual(['List', 'Quote', 'Entry', 'List', 'Entry']);
  await navigation.openWith('List', null, still);
  expect(path()).toEqual(['List', 'Quote', 'Entry', 'List']);
});

test('A screen that sends the client on while it is entered is left in good order', async () => {
  register('Gate');
  register('Inside');
  const done: string[] = [];
  root.on('ScreenAfterEnter', (move) => done.push(`after ${move.to}`));
  root.on('ScreenBeforeLeave', (move) => done.push(`leave ${move.from}`));
  entered = () => {
    entered = () => {};
    void navigation.openWith('Inside', 'order', still);
  };
  await go('Gate');
  await settled();
  expect(done).toEqual(['after Gate', 'leave Gate', 'after Inside']);
  expect([path(), root.shared]).toEqual([['Gate', 'Inside'], 'Inside order']);
});

test('A screen whose code cannot be loaded is reported, and tried again', async () => {
  register('A');
  register('B');
  await go('A');
  offline = true;
  expect(await go('B')).toBe(false);
  expect([notices, failures, navigation.current.name]).toEqual([1, ['open B'], 'A']);
  offline = false;
  expect(await go('B')).toBe(true);
});

const settled = () => new Promise((done) => setTimeout(done));

test('A screen that is asked for again or built anew is still the same visit, unless it is opened with something else', async () => {
  register('A');
  await go('A');
  const visited = navigation.current;
  await go('A');
  expect(navigation.current).toBe(visited);
  await navigation.go('A', {}, { ...still, reload: true });
  expect(navigation.current).toBe(visited);
  await navigation.openWith('A', 'another scrip', still);
  expect(navigation.current).not.toBe(visited);
  expect(built).toEqual(['A', 'A', 'A']);
});

test('A screen that is built anew does not lie behind itself, also where what it shows has grown', async () => {
  register('Result');
  const params = { news: ['pending'] };
  await go('Result', params);
  params.news.push('traded');
  await navigation.go('Result', navigation.current.params, { ...still, reload: true });
  expect([built, path()]).toEqual([['Result', 'Result'], ['Result']]);
});
