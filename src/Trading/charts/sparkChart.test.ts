import { afterEach, expect, test, vi } from 'vitest';
import { takeFailures } from '../../../tests/setup';
import { Global } from '../../Common/Global';
import { fn_Scrip, scripKey } from '../scrips/scrip';
import { fn_MWData } from '../watchlist/priceRows';
import { fn_SparkChart } from './sparkChart';

const row = (segment: number, token: string) =>
  new fn_MWData(Object.assign(new fn_Scrip(), { ScripDet: scripKey(segment, token) }));

const bars = (...closes: (number | null)[]) =>
  JSON.stringify(closes.map((Close, minute) => ({ Date: `2026-03-10T10:0${minute}:00`, Close })));

const requests: string[] = [];
let answer = '';

vi.stubGlobal('fetch', async (address: string, { body }: RequestInit) => {
  requests.push(`${address.split('/').at(-1)} ${JSON.parse(String(body)).strRequest}`);
  return Response.json({ ResponseStatus: true, ResponseString: answer });
});

afterEach(() => {
  requests.length = 0;
});

test('One request brings the day of every row; a line stays until a newer one has come', async () => {
  Global.dConfigMaster['ZORVA_SPARKCHART_ENABLE'] = '1';
  Global.User.SITemplateId = 'HTML5';
  const refresh = vi.fn();
  const charts = new fn_SparkChart({ refresh });
  const rows = [row(1, '22'), row(3, '532'), row(1, '7'), row(1, '8')] as const;
  const [rising, broken, flat, damaged] = rows;
  answer = `1|22|${bars(10, 11, 12)}$8|532|${bars(5, 4, null, 6, 5)}$1|8|[{"Date$9|1|[]$1|7|${bars(3, 3)}$`;
  await charts.SendSparkChartRequest(rows);
  expect(requests).toEqual([
    'GetChartMultiTokenDataApps 7=1,22$8,532$1,7$1,8$|74=0|20=0|21=1|22=1|23=0|24=0|25=|26=5|5015=HTML5',
  ]);
  expect(refresh).toHaveBeenCalled();
  const shown = () => [rising.Chart?.path, broken.Chart?.path, flat.Chart?.path];
  const lines = ['M0 280L280 140L560 0', 'M0 140L140 280M420 0L560 140', 'M0 280L560 280'];
  expect(shown()).toEqual(lines);
  expect(damaged.Chart?.path).toBe('');
  expect(takeFailures()).toHaveLength(1);

  answer = '1|22|$8|532|';
  await charts.SendSparkChartRequest(rows);
  expect(shown()).toEqual(lines);

  // minutes without a trade
  answer = `1|22|${bars(0, 11, 0, 12, 13)}$`;
  await charts.SendSparkChartRequest(rows);
  expect(rising.Chart?.path).toBe('M140 280M420 140L560 0');
});

test.each([
  { why: 'It is switched off', offered: '0', accord: false, token: 'TOKEN' },
  { why: 'A guest whose content comes from elsewhere', offered: '1', accord: true, token: '' },
])('$why: nothing is asked', async ({ offered, accord, token }) => {
  Global.dConfigMaster['ZORVA_SPARKCHART_ENABLE'] = offered;
  Global.AccordAllowed = accord;
  Global.User.QCToken = token;
  await new fn_SparkChart({ refresh: vi.fn() }).SendSparkChartRequest([row(1, '22')]);
  expect(requests).toEqual([]);
});
