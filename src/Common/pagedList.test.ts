import { beforeEach, expect, test } from 'vitest';
import { takeFailures } from '../../tests/setup';
import { type ListPage, type ListSource, PagedList } from './pagedList';

type Answer = ListPage<string> | undefined;
interface Question {
  page: number;
  answer(records?: string, isLast?: boolean): Promise<void>;
}

let questions: Question[];
let changes: string[];
let list: PagedList<string, ListPage<string>>;

const settled = () => new Promise<void>((done) => setTimeout(done));

const source = (name: string): ListSource<string, ListPage<string>> => ({
  name,
  load: (page) =>
    new Promise<Answer>((resolve) => {
      questions.push({
        page,
        answer(records, isLast = false) {
          resolve(records === undefined ? undefined : { records: records.split(''), isLast });
          return settled();
        },
      });
    }),
  read(record) {
    if (record === '?') throw new Error('no row');
    return record;
  },
  key: (row) => row.toLowerCase(),
});

const shown = () => `${list.state} ${list.rows.join('')}${list.hasMore ? '...' : ''}`;
const pending = () => questions.splice(0).map(({ page }) => page);

/** Answers the only question that is open. */
async function answer(records?: string, isLast?: boolean): Promise<void> {
  const [question] = questions;
  expect(pending()).toHaveLength(1);
  await question!.answer(records, isLast);
}

beforeEach(() => {
  questions = [];
  changes = [];
  list = new PagedList(source('Orders'), () => changes.push(shown()));
});

test('Pages come one at a time, a lost one when it is asked for again', async () => {
  void list.more();
  void list.more();
  await answer('abc');
  void list.more();
  await answer();
  void list.more();
  expect(shown()).toBe('shown abc...');
  expect(questions[0]!.page).toBe(2);
  await answer('de', true);
  void list.more();
  expect(pending()).toEqual([]);
  expect(changes).toEqual(['shown abc...', 'failed abc', 'shown abc...', 'shown abcde']);
});

test('New rows on top of the server’s list neither repeat rows nor hide older ones', async () => {
  void list.more();
  await answer('abc');
  void list.more();
  await answer('ABC');
  expect(shown()).toBe('shown abc...');
  await answer('Cde');
  expect(shown()).toBe('shown ABCde...');
});

test('A server that never ends its list is not asked for ever', async () => {
  void list.more();
  await answer('abc');
  void list.more();
  for (let repeats = 0; questions.length > 0; repeats++) {
    expect(repeats).toBeLessThan(10);
    await answer('abc');
  }
  expect(shown()).toBe('shown abc');
});

test('A renewal asks for every page, keeps the rows until all have come, and counts in a burst', async () => {
  void list.more();
  await answer('ab');
  void list.more();
  await answer('cd', true);
  const notify = () => {
    list.expire();
    void list.more();
  };
  notify();
  notify();
  await answer('xa');
  expect(shown()).toBe('shown abcd');
  notify();
  await answer('bcd', true);
  expect(shown()).toBe('shown xabcd');
  await answer();
  expect(shown()).toBe('failed xabcd');
  void list.more();
  expect(questions[0]!.page).toBe(1);
  await answer('', true);
  expect(shown()).toBe('empty ');
});

test('Whoever renews it has his answer, though it is renewed on and on', async () => {
  void list.more();
  let hasAnswer = false;
  list.renew().then(() => {
    hasAnswer = true;
  });
  void list.renew();
  await answer('a', true);
  expect(hasAnswer).toBe(false);
  void list.renew();
  await answer('ab', true);
  expect(hasAnswer).toBe(true);
  expect(pending()).toEqual([1]);
});

test('Whoever has come to its end has the next page, though it is renewed on and on', async () => {
  void list.more();
  await answer('ab');
  void list.renew();
  void list.next();
  void list.renew();
  await answer('xa');
  await answer('bc');
  expect(shown()).toBe('shown xabc...');
  await answer('yx');
  await answer('ab');
  expect(pending()).toEqual([]);
});

test('Only the newest question counts', async () => {
  void list.more();
  const [old] = questions.splice(0);
  void list.ask(source('Trades'));
  await old!.answer('old');
  expect(shown()).toBe('loading ...');
  await answer('new', true);
  list.forget();
  expect(shown()).toBe('loading ...');
});

test('A record that cannot be read is left out; where none can, the page is lost', async () => {
  void list.more();
  await answer('a?b?', true);
  expect(shown()).toBe('shown ab');
  expect(takeFailures()).toMatchObject([{ operation: 'Orders', message: expect.stringContaining('2 of 4') }]);
  list.expire();
  void list.more();
  await answer('??', true);
  expect(shown()).toBe('failed ab');
  expect(takeFailures()).toHaveLength(1);
});
