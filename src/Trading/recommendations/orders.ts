import { hideBusy, whileBusy } from '../../Common/busy';
import { guardedAsync } from '../../Common/failures';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { recommendedOrder } from './recommendedOrder';
import type { Recommendation } from './terms';

/** Opens order entry for what a list advises. Of two taps the last one counts, and none once the client has gone on. */
export class RecommendedOrders {
  private asked = 0;

  async open(advice: Recommendation): Promise<void> {
    const question = ++this.asked;
    const isAwaited = () => question === this.asked;
    const order = await whileBusy(
      guardedAsync('PopulateOEFromB5', 'fn_Notification', undefined, () =>
        recommendedOrder(advice, isAwaited),
      ),
    );
    const { State } = ScenaGlobal;
    if (order && isAwaited() && !State.isCovered) await State.openWith('Main.OrderEntry', order);
  }

  drop(): void {
    this.asked++;
    hideBusy();
  }
}
