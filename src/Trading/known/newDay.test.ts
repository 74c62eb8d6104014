import { expect, onTestFinished, test, vi } from 'vitest';
import { Global } from '../../Common/Global';
import { afterNews } from './tradeNews';

test('A book that is open over night is asked for once when the day of India begins, asleep or awake', () => {
  vi.useFakeTimers({ now: new Date('2026-03-10T23:58:30+05:30') });
  onTestFinished(() => void vi.useRealTimers());
  const ask = vi.fn();
  const end = afterNews(ask);
  vi.advanceTimersByTime(60_000);
  expect(ask).not.toHaveBeenCalled();
  vi.advanceTimersByTime(10 * 60_000);
  expect(ask).toHaveBeenCalledTimes(1);
  vi.setSystemTime(new Date('2026-03-12T09:00:00+05:30'));
  Global.pubsub.publish('APPRESUME');
  Global.pubsub.publish('APPRESUME');
  vi.advanceTimersByTime(60_000);
  expect(ask).toHaveBeenCalledTimes(2);
  end();
  vi.advanceTimersByTime(24 * 60 * 60_000);
  expect(ask).toHaveBeenCalledTimes(2);
});
