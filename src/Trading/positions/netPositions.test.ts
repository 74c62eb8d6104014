import { expect, onTestFinished, test } from 'vitest';
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { openOrderDesk } from '../order/fixture';
import { fn_NetPosModel } from './netPositions';

const desk = openOrderDesk();

test('A trade before the client looks at his positions does not split those that lie on several exchanges', async () => {
  const model = new fn_NetPosModel(ScenaGlobal.RootScope.child());
  onTestFinished(() => model.DestroyView());
  Global.pubsub.publish('OLRES', { MsgCode: '124', MsgData: '' } as never);
  await new Promise((heard) => setTimeout(heard, 50));
  await model.Load();
  expect(model.SelSegment).toBe('ALL Combined');
  expect(desk.broker.received('GetNetPositionCalyrApp').map(({ fields }) => fields['1'])).toEqual(['1']);
});
