import { expect, test } from 'vitest';
import { readOrderRow } from './orderRecord';
import { fn_NetPosition } from './position';
import { readTrade } from './tradeRecord';

/** As servers write them that leave out what they may. */

test('An order that has traded in part', () => {
  const contract =
    'B,NSE,OPTSTK,ABC,NA,27Jan2027,350000,CE,250,1500,5,24.50,100,1234,0,0,0,0.00,RL,CARRYFORWARD';
  const row = readOrderRow(
    `True|True|||B||1,500|24.50|PENDING|1,200|901|CARRYFORWARD|0.00|RL|10:15:30||0|DAY|2|20-12-2026|N||||||2|||||||||${contract},DAY,0,7`,
  );
  expect(row).toMatchObject({ Buy_Sell: 'BUY', Qty: '1,500', Pending_Qty: '1,200', orderGatewayID: '7' });
  expect(row.ScriptName).toMatchObject({ StrikePrice: '3500.00', Series: 'NA', OptionType: 'CE' });
});

test('A trade', () => {
  const trade = 'S||1,500|2,450.50|10:16:02|DELIVERY|901|55|EQUITIES|1234|NSE|ABC|EQ|NA|NA|NA|0||1';
  const { Buy_Sell, ScriptName, Exc_Ord_No } = readTrade(trade);
  expect([Buy_Sell, Exc_Ord_No, ScriptName.DecimalLocator]).toEqual(['SELL', '901', '100']);
});

test('A position where each exchange clears for itself', () => {
  const contract = 'BSE,EQUITIES,ABC,A,NA,NA,NA,DELIVERY,1,5,0.00,0.00,0,3,500001,-1500,0';
  const position = new fn_NetPosition(
    `|-1,500|2,450.50|0|0|DELIVERY|0.00|36,75,750.00|0|1,500|0.00|2,450.50|-36,75,750.00||100|8|500001|EQUITIES|1|1|1|1|1|${contract}|0`,
  );
  expect(position).toMatchObject({ Net_Qty: -1500, Sell_Value: 3675750, SegmentId: 3, Preferred: undefined });
  position.take({ LTP: '2440.50' });
  expect(position.MTM).toBe(15000);
});
