import { expect, test } from 'vitest';
import { openRoad } from '../harness';

const road = openRoad();

test('An error in the page or in the log of the broker fails a road', async () => {
  const page = await road.open();
  await page.evaluate(async () => {
    setTimeout(() => {
      throw new Error('Broken page');
    });
    const body = JSON.stringify({ strRequest: 'MESSAGE=Broken model' });
    await fetch('/TessvalJSONWCF.svc/LogError', { method: 'POST', body });
  });
  expect(road.takeErrors().join()).toMatch(/Broken page.*Broken model/s);
});

test('A client logs in and is joined to both sockets', async () => {
  await road.logIn();
  expect([...road.broker.world.sessions].map((session) => session.account.userId)).toEqual(['ASHA01']);
  await road.broker.receivesMessage('255');
  await road.broker.receivesMessage('101');
});
