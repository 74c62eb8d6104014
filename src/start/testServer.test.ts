import { beforeEach, expect, test, vi } from 'vitest';
import { Global } from '../Common/Global';
import { openDesk } from '../Common/login/fixture';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import type { AddressScope } from '../templates/shell/UAT';
import { askForServer } from './testServer';

const desk = openDesk();
const asked: AddressScope[] = [];

beforeEach(() => {
  asked.length = 0;
  // before a test build knows its server, the services have no address either
  Global.URL_TESSVALWCF = 'TessvalJSONWCF.svc/';
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => desk.stored.get(key) ?? null,
    setItem: (key: string, value: string) => desk.stored.set(key, value),
  });
  ScenaGlobal.ModalDialog.create = ({ scope }) => {
    asked.push(scope as AddressScope);
    return { show() {}, hide() {}, remove() {} } as never;
  };
});

test('A test address that leads to no server is asked for again at the next start, to be mended', async () => {
  const typo = `${desk.broker.address}/elsewhere/`;
  desk.stored.set('UAT', typo);
  const server = askForServer();
  await vi.waitFor(() => expect(asked[0]?.address).toBe(typo));
  asked[0]!.address = desk.broker.address;
  asked[0]!.save();
  await server;
  expect(ScenaGlobal.UAT_URL).toBe(`${desk.broker.address}/`);

  await askForServer();
  expect([ScenaGlobal.UAT_URL, asked.length]).toEqual([`${desk.broker.address}/`, 1]);
});
