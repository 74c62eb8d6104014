import { Global } from '../Common/Global';
import type { EventTopic } from '../Common/pubsub';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { webAddress } from '../device/addresses';

/** Who waits for the depository's authorisation, by the screen that opened its page. */
const LISTENERS: Record<string, EventTopic | undefined> = {
  'Main.OrderEntry': 'EDIS_OE',
  'Main.MOrderBook': 'EDIS_NP',
  'Main.eDISAuthentication': 'EDIS_Summary',
};

/** The depository's page posts its result to the window that opened it. */
export function relayDepositoryResults(): void {
  if (typeof window === 'undefined') return;
  window.addEventListener('message', ({ data, origin }: MessageEvent) => {
    if (data?.messageCode !== 'EDISResp' || !isDepository(origin)) return;
    const topic = LISTENERS[ScenaGlobal.State.current.name];
    if (topic) Global.pubsub.publish(topic, data);
  });
}

function isDepository(origin: string): boolean {
  const given = Global.User.DPDetails?.[0]?.['URL'];
  const address = typeof given === 'string' && given !== '' ? webAddress(given) : undefined;
  return address !== undefined && new URL(address).origin === origin;
}
