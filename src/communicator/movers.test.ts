import { expect, test } from 'vitest';
import {
  ProcessMASResponse,
  ProcessMostActiveResponse,
  ProcessTGLResponse,
  ProcessTopGainerResponse,
  type ScripTexts,
} from './movers';

const asSent: ScripTexts = {
  GetSeries: (series) => series || 'NA',
  GetInstrName: (instrument) => instrument || 'EQUITIES',
  GetExpiryDate: (expiry) => expiry || 'NA',
  GetOptionType: (optionType) => optionType || 'NA',
};

const gainer = '7=22$31=ABC$32=EQ$8=10550$92=10000$87=+$99=5.5$79=900$91=12.5$399=0$47=1$48=5';
const loser = '7=23$31=XYZ$32=EQ$8=9900$92=10000$87=-$99=1$79=x$399=1000$34=25000';
const header = '63=DX3.0|64=158|65=1|66=2026-03-10 101530|1=1|38=2|36=2';

test('Gainers and losers from a socket', () => {
  const record = ProcessTopGainerResponse(`${header}|${gainer}|31=NOTOKEN|${loser}|`);
  expect(record).toMatchObject({ SegmentId: '1', NoOfRecords: '2', MarketType: 2, ResponseType: '1' });
  expect(record.TopGainerData).toMatchObject([
    {
      TradedPrice: '105.50',
      PercentChanged: '+ 5.50',
      NetChangeInRs: '(+5.50)',
      ScripDetail: { Symbol: 'ABC' },
    },
    { TradedPrice: '9.900', ScripDetail: { StrikePrice: '25.000', DecimalLocator: '1000' } },
  ]);
  expect(ProcessTopGainerResponse(`${header}|${loser}`).ResponseType).toBe('2');
});

test('The most active scrips from a socket', () => {
  const record = ProcessMostActiveResponse(`${header}|95=2|${gainer}|${loser}`);
  expect(record.Mode).toBe(2);
  expect(record.MostActiveData.map((row) => [row.Value, row.Volume])).toEqual([
    ['12.50', '900.00'],
    ['0.00', '0.00'],
  ]);
});

test('Over HTTP the rows are ready for the screens', () => {
  const gainers = ProcessTGLResponse(`64=161|1=1|38=1#36=1|${loser}#36=2|${gainer}|${loser}`, asSent);
  expect(gainers).toMatchObject({ SegmentId: '1', NoOfRecords: '2', ResponseType: '1' });
  expect(gainers.TopGainerData).toMatchObject([
    {
      Volume: '900',
      PriceFormat: 2,
      ScripDetail: { ExchangeName: 'NSE', StrikePrice: 'NA', MarketLot: '1' },
    },
    { ScripDetail: { Series: 'EQ', InstrumentName: 'EQUITIES', StrikePrice: '25.000' } },
  ]);
  expect(ProcessTGLResponse('64=161|1=1|38=1', asSent)).toMatchObject({
    TopGainerData: [],
    NoOfRecords: undefined,
  });

  const currency = '7=9$31=USDINR$43=OPTCUR$34=83.5$8=1055000$92=1000000$87=+$99=5.5$399=1000$91=7$79=8';
  const active = ProcessMASResponse(`64=162|1=13|38=1#36=1|${currency}#36=1|${currency}`, asSent);
  expect(active).toMatchObject({ Mode: '2' });
  expect(active.MostActiveData).toHaveLength(2);
  expect(active.MostActiveData[0]).toMatchObject({
    TradedPrice: '0.1055',
    Value: '7',
    Volume: '8',
    ScripDetail: { StrikePrice: '83.5000', DecimalLocator: '10000000' },
  });
});
