import { beforeEach, expect, test } from 'vitest';
import { takeFailures } from '../../tests/setup';
import { Global } from '../Common/Global';
import { ProcessIndexDetailsResponse, ProcessIndexInfoResponse } from './indices';
import { ProcessMostActiveResponse, ProcessTopGainerResponse } from './movers';
import { HandleOrderResponse, ProcessAlerts, ProcessOrderAck, ProcessPosConvResp } from './notifications';
import { ProcessOrdResp } from './orderNotification';
import {
  ProcessBestFiveResponse,
  ProcessBestFiveResponseForMW,
  ProcessLTPMultiTouchLineResponse,
  ProcessMultiTouchLineResponse,
  ProcessTERResponse,
} from './quotes';
import { ProcessExchangeStatisticsResponse, ProcessTradeTickerResponse } from './ticker';

const readers: ((text: string) => unknown)[] = [
  ProcessMultiTouchLineResponse,
  ProcessLTPMultiTouchLineResponse,
  ProcessBestFiveResponse,
  ProcessBestFiveResponseForMW,
  ProcessTERResponse,
  ProcessIndexInfoResponse,
  ProcessIndexDetailsResponse,
  ProcessTopGainerResponse,
  ProcessMostActiveResponse,
  ProcessOrderAck,
  ProcessPosConvResp,
  ProcessAlerts,
  HandleOrderResponse,
  ProcessTradeTickerResponse,
  ProcessExchangeStatisticsResponse,
  (text) => ProcessOrdResp(text, 'order'),
  (text) => ProcessOrdResp(text, 'trade'),
];

const message =
  '63=DX3.0|64=128|65=300|66=20-Dec-2026 101530|1=1|7=22|31=ABC|32=EQ|33=26mar2026|34=5|35=CE|43=OPTSTK|11=1|12=10|' +
  '13=0|14=245050|15=7|16=2|18=901|19=a@^b|20=5|22=1|23=1|28=7|72=3|101=1|368=B|471=9|399=100|8=245050|54=1.25|9=10|' +
  '73=2026-03-10 101529|74=2026-03-10 101530|2=150|3=245045|5=320|6=245055|79=18|76=242030|80=244012|75=2|77=3|78=4|' +
  '81=5|82=6|93=7|94=8|380=1-2|499=1-2|88=1|465=1|466=1|467=1|26=1|27=995|41=990|325=NESPERALERT|' +
  '36=1|7=22$31=ABC$8=5$92=4$87=+$99=1$34=7|11=1|12=5$14=100$37=1|12=5$14=90$37=1|11=2|12=5$14=110$37=1';

beforeEach(() => {
  Global.IsGuestUser = true;
});

/** Every text and number that a screen could show. */
function shown(record: unknown): unknown[] {
  return record !== null && typeof record === 'object' ? Object.values(record).flatMap(shown) : [record];
}

test('Cut and garbled messages give no nonsense and stop nothing', () => {
  let seed = 1;
  const random = (below: number) => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % below;
  };
  const garbled = Array.from({ length: 1500 }, () => {
    let text = message.slice(random(40) === 0 ? random(message.length) : 0, random(message.length) + 1);
    for (let change = random(6); change > 0; change--) {
      const at = random(text.length + 1);
      const piece = ['', '|', '=', '$', '@', ' ', '-', '.', '#', 'x', '0', '9999999999999999999999'][
        random(12)
      ];
      text = text.slice(0, at) + piece + text.slice(at + random(3));
    }
    return text;
  });
  const nonsense = new Set<string>();
  for (const text of [message, ...garbled]) {
    for (const reader of readers) {
      for (const value of shown(reader(text))) {
        if (/NaN|undefined|Infinity|null/.test(String(value ?? ''))) nonsense.add(`${reader.name}: ${value}`);
      }
    }
  }
  expect([...nonsense]).toEqual([]);
  // only times can be unreadable
  expect(takeFailures().filter((failure) => !failure.message.includes('No time of day'))).toEqual([]);
});
