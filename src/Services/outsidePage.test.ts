import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { takeFailures } from '../../tests/setup';
import { useDevice } from '../device';
import { FakeDevice } from '../device/fake';
import { openOutsidePage } from './outsidePage';

let phone: FakeDevice;

const open = () => {
  const page = openOutsidePage<string>('https://bank.example/pay?id=1', {
    element: 'status',
    read: (told) => JSON.parse(String(told)).status,
    staysMs: 1500,
  })!;
  return { page, window: phone.windows.at(-1)! };
};
const state = async (promise: Promise<unknown>) => {
  await vi.advanceTimersByTimeAsync(0);
  return Promise.race([promise, 'open']);
};

beforeEach(() => {
  vi.useFakeTimers();
  phone = new FakeDevice();
  useDevice(phone);
});
afterEach(() => void vi.useRealTimers());

test('The first result counts, and the client still sees the page for a while', async () => {
  const { page, window } = open();
  window.answer = () => '';
  await vi.advanceTimersByTimeAsync(1000);
  window.answer = () => '{"status":"paid"}';
  await vi.advanceTimersByTimeAsync(200);
  window.tell('{"status":"refused"}', 'https://bank.example');
  expect(await page.result).toBe('paid');
  expect(await state(page.closed)).toBe('open');
  await vi.advanceTimersByTimeAsync(1500);
  expect([window.closed, await state(page.closed)]).toEqual([true, undefined]);
});

test('Only the page itself may tell a result; what it closes without is not known', async () => {
  const { page, window } = open();
  window.tell('{"status":"paid"}', 'https://other.example');
  window.tell('{"status":"paid"}', 'http://bank.example');
  for (const _ of 'twice') window.tell('no result', 'https://bank.example');
  expect(await state(page.result)).toBe('open');
  expect(takeFailures()).toHaveLength(1);
  page.close();
  expect(await page.result).toBeUndefined();
  window.tell('{"status":"paid"}', 'https://bank.example');
  expect(vi.getTimerCount()).toBeLessThan(2);
  await vi.advanceTimersByTimeAsync(1000);
  expect(vi.getTimerCount()).toBe(0);
});

test('A slow page is asked one question at a time', async () => {
  const { window } = open();
  let questions = 0;
  window.answer = () => {
    questions++;
    return new Promise(() => {});
  };
  await vi.advanceTimersByTimeAsync(5000);
  expect(questions).toBe(1);
  window.close();
});
