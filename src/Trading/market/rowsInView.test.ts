import { expect, test } from 'vitest';
import { Global } from '../../Common/Global';
import { fn_Scrip } from '../../communicator/scrip';
import { fn_MWData } from '../watchlist/priceRows';
import { RowsInView } from './rowsInView';

test('A row that comes into view while its screen leaves is not followed', async () => {
  Global.User.QCToken = 'T';
  const requests: string[] = [];
  Global.pubsub.subscribe('LTLREQ', (_, { OperationType, ScripList }) =>
    requests.push(`${OperationType}: ${ScripList.map(({ Token }) => Token)}`),
  );
  const [first, second] = ['22', '23'].map((Token) => {
    const row = new fn_MWData(new fn_Scrip());
    Object.assign(row.ScripDetail.ScripDet, { MktSegId: 1, Token });
    return row;
  });
  const rows = new RowsInView();
  rows.change(first!, true);
  rows.start();
  rows.stop();
  rows.change(second!, true);
  await undefined;
  expect(requests).toEqual(['1: 22', '2: 22']);
});
