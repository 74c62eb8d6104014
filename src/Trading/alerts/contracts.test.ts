import { expect, test, vi } from 'vitest';
import { Global } from '../../Common/Global';
import { fn_User } from '../../Common/User';
import { scripKey } from '../scrips/scrip';
import { fn_AlertModel } from './alert';
import { nameContracts } from './contracts';
import { deleteRequest, updateRequest } from './requests';

test('An alert is removed with the ways in which the server tells of it, and changed with a message box', () => {
  Global.User = new fn_User();
  const alert = Object.assign(new fn_AlertModel(), { ScripData: scripKey(1, '22') });
  alert.SetSelectedMsgMode(4);
  expect(deleteRequest(alert)).toContain('|Modes Allowed=4|');
  expect(updateRequest(alert)).toContain('|Modes Allowed=12|');
});

test('A server that knows segments by their mapped ids is asked again, and another share of that number is none', async () => {
  Global.User = new fn_User();
  const record = (segment: number, symbol: string) => `1=${segment}$7=500$31=${symbol}$43=EQUITIES$34=-1`;
  const asked: string[] = [];
  vi.stubGlobal('fetch', async (_: string, { body }: { body: string }) => {
    const { strRequest } = JSON.parse(body);
    asked.push(strRequest);
    const ResponseString = strRequest.includes('1=8$')
      ? [record(3, 'WRONG'), record(8, 'ABCIND')].join('|')
      : record(1, 'OTHER');
    return Response.json({ ResponseStatus: true, ResponseString });
  });
  const ofBse = { ScripData: scripKey(3, '500'), AlertDataList: [] };
  expect(await nameContracts([ofBse])).toBe(true);
  expect(ofBse).toMatchObject({ ScripObj: { Symbol: 'ABCIND', ExchangeName: 'BSE' } });
  expect(asked).toHaveLength(2);
});
