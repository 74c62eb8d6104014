import { expect, test } from 'vitest';
import { methods } from '../../../practice/services/netPosition';
import { refusal, type ServiceMethod } from '../../../practice/types';
import { turnClock } from '../../../tests/turnedClock';
import { openOrderDesk } from '../order/fixture';
import { DAILY, EXPIRY, readPositions } from './readPositions';

turnClock();

const desk = openOrderDesk();
const METHOD = 'GetNetPositionCalyrApp';

test('A broker who refuses one kind of positions is asked for it once, however often the other is read', async () => {
  const usual = methods[`TradingJSONWCF.svc/${METHOD}`]!;
  const kindOf = ({ fields }: Pick<Parameters<ServiceMethod>[0], 'fields'>) => Number(fields['5023']);
  const answer: ServiceMethod = (call) => (kindOf(call) === EXPIRY ? refusal('Not offered') : usual(call));
  desk.broker.behave(METHOD, { answer });
  for (let reading = 0; reading < 3; reading++) {
    await readPositions(DAILY);
    await new Promise((end) => setTimeout(end, 2000));
  }
  expect(desk.broker.received(METHOD).filter((call) => kindOf(call) === EXPIRY)).toHaveLength(1);
});
