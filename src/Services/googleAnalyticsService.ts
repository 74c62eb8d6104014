// No screen uses this yet: counts what clients open and do.
import { alert } from '../Common/alerts';
import { type Analytics, device } from '../device';

const TRY_AGAIN_MS = 250;

/** Counts how the application is used. Every call waits until the device has a tracker. */
export const googleAnalyticsService = {
  startTracking(): void {
    withTracker((tracker) => tracker.collect(true)).catch(shown('startTracking'));
  },
  trackView(screen: string): void {
    withTracker((tracker) => tracker.screen(screen)).catch(shown('trackView'));
  },
  trackEvent(event: string, parameters: Record<string, string> = {}): void {
    void withTracker((tracker) => tracker.event(event, parameters));
  },
  addCustomDimension(dimension: string, value: string): void {
    void withTracker((tracker) => tracker.property(dimension, value));
  },
  addCustomDimension1(dimension: string, value: string, screen: string): void {
    void withTracker(async (tracker) => {
      await tracker.property(dimension, value);
      await tracker.screen(screen);
    });
  },
  trackUser(id: string): void {
    void withTracker((tracker) => tracker.user(id));
  },
};

async function withTracker(use: (tracker: Analytics) => Promise<void>): Promise<void> {
  while (!device.analytics) await new Promise((resolve) => setTimeout(resolve, TRY_AGAIN_MS));
  await use(device.analytics);
}

const shown = (operation: string) => (error: Error) => alert(`${operation}: ${error.message}`);
