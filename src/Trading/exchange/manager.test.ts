import { beforeEach, describe, expect, test } from 'vitest';
import { takeFailures } from '../../../tests/setup';
import { Global } from '../../Common/Global';
import { fn_User } from '../../Common/User';
import { orderDetails } from '../order/orderDetails';
import { fn_ExchManager } from './manager';

function logIn(trading: string, lookUp = trading, products = ''): fn_ExchManager {
  Global.User = Object.assign(new fn_User(), {
    LoginAllowedVal: trading,
    ExchangeAllowedVal: lookUp,
    OEProductString: products,
  });
  return new fn_ExchManager();
}

beforeEach(() => {
  Global.dConfigMaster = Object.create(null);
});

describe('what a login allows', () => {
  test.each([
    ['both lists in the order of the screens', '33$3$1', '1$2$5', ['NSE', 'BSE', 'NSE-OTS'], ['NSE', 'MCX']],
    ['one exchange for its three segments', '11$15$16', '11$15$16', ['MSE'], ['MSE']],
    ['ids as they are written', ' 1$01$11', '99$6', ['MSE'], []],
    ['nothing to look up for who may trade nothing', '', '1', [], []],
  ])('%s', (_case, trading, lookUp, orderExchanges, lookUpExchanges) => {
    const manager = logIn(trading, lookUp);
    expect(manager.PopulateExchanges()).toEqual(orderExchanges);
    expect(manager.ArrExch).toEqual(lookUpExchanges);
  });

  test('every known segment reads ON or OFF, by number or text', () => {
    const { LoginAllowed } = logIn('11$6');
    expect(LoginAllowed.Count()).toBe(18);
    expect([LoginAllowed.getItem(11), LoginAllowed.getItem('1'), LoginAllowed.getItem(6)]).toEqual([
      'ON',
      'OFF',
      undefined,
    ]);
  });

  test('one rules object for each exchange; one without rules keeps none from the others', () => {
    const manager = logIn('1', '1$5$15$21$25$33');
    const withRules = [...manager.ArrExch].filter((exchange) => manager.GetCurrentExchange(exchange));
    expect(manager.ArrExch).toContain('DGCX');
    expect(withRules).toEqual(['NSE', 'MCX', 'MSE', 'BFX', 'NSE-OTS']);
    expect(manager.GetCurrentExchange('MCXSX')).toBe(manager.GetCurrentExchange('MSE'));
    expect(manager.GetMarketSegmentId('NSE', 'FUTSTK')).toBe(2);
    expect(manager.GetMarketSegmentId('NSE', 'SPOT')).toBeUndefined();
    expect(takeFailures()).toEqual([]);
    expect(manager.GetMarketSegmentId('DGCX', 'FUTCOM')).toBeUndefined();
    expect(takeFailures()).toHaveLength(1);
  });
});

describe('instruments of order entry', () => {
  const all = { MCXSX_FUTINT_ACTIVE: 'ON', MCXSX_OPTCUR_ACTIVE: 'ON', INTEGRATED_MANAGER_B2: 'ON' };
  test.each([
    ['NSE', '2', '1$2', { VERSION_IS_SP16B_DECODED: 'OFF' }, 'FUTIDX FUTIVX FUTSTK OPTIDX OPTSTK'],
    ['NSE', '1$2', '1', {}, 'EQUITIES'],
    ['MSE', '11$16', '11$15$16', {}, 'FUTCUR FUTIRF CUR FUTIDX FUTSTK OPTIDX OPTSTK'],
    ['MSE', '11$15', '11$15', all, 'EQUITIES FUTCUR FUTIRF FUTINT OPTCUR CUR'],
    ['MCX', '5', '5', all, 'FUTCOM OPTFUT FUTIDX OPTCOM AUCBI AUCSO AUCTBI AUCTSO'],
    ['NSEL', '9', '9', {}, 'SPTCOM'],
  ])('%s: trading %s, look-up %s, %o', (exchange, trading, lookUp, configuration, expected) => {
    Object.assign(Global.dConfigMaster, configuration);
    expect(logIn(trading, lookUp).PopulateInstrument(exchange)).toEqual(expected.split(' '));
  });
});

describe('lists of a segment', () => {
  const products = '1:DELIVERY$BRACKET ORDER$MARGIN;2:CARRYFORWARD$INTRADAY;';

  test('come from the masters, and never from the segment before', () => {
    const manager = logIn('1$2$3', '1$2$3', products);
    expect(manager.PopulateValidity('NSE', 1)).toEqual(['DAY', 'IOC']);
    expect(manager.PopulateOrderTypes('NSE', 1)).toEqual(['RL', 'SL', 'CA']);
    expect(manager.PopulateProductTypes('NSE', 1)).toEqual(['DELIVERY', 'BRACKET ORDER', 'MARGIN']);
    expect(manager.PopulateProductTypes('NSE', '1', true)).toEqual(['DELIVERY', 'MARGIN']);
    expect(manager.PopulateProductTypes('BSE', 3)).toEqual([]);
    expect(manager.PopulateValidity('NSE', 99)).toEqual([]);
    expect(manager.PopulateOrderTypes('NSE', 99)).toEqual([]);
  });

  test('a list handed out stays as it was when another segment is asked for', () => {
    const manager = logIn('1$2', '1$2', products);
    const shares = manager.PopulateProductTypes('NSE', 1);
    manager.PopulateProductTypes('NSE', 2);
    expect(shares).toEqual(['DELIVERY', 'BRACKET ORDER', 'MARGIN']);
  });
});

test('the broker can take two validities from DGCX', () => {
  const validities = () => logIn('21').ValidityMaster.getItem(21);
  expect(validities()).toBe('DAY$IOC$GTD$GTC$GTT$FillOrKill');
  Global.dConfigMaster['DGCX_CINNOBAR'] = 'OFF';
  expect(validities()).toBe('DAY$IOC$GTD$GTC');
});

test('option types come from a scrip master without a question to the server', () => {
  const manager = logIn('2');
  const option = (symbol: string, type: string) => `1|${symbol}|${type}||||OPTIDX`;
  const scrips = [option('NIFTY', 'CE'), option('NIFTY', 'PE'), option('BANKNIFTY', 'CA'), '1|NIFTY|XX'];
  expect(manager.FillScripMaster('NSE', scrips.join('#'))).toHaveLength(4);
  const optionTypes = (symbol: string) => manager.GetOptionType('NSE', 2, 'OPTIDX', symbol);
  expect([optionTypes('NIFTY'), optionTypes('NIFTY'), optionTypes('BANKNIFTY')]).toEqual([
    ['CE', 'PE'],
    ['CE', 'PE'],
    ['CE', 'PE', 'CA'],
  ]);
});

describe('a contract in its short description', () => {
  const JAN_5_2021 = (Date.UTC(2021, 0, 5) - Date.UTC(1980, 0, 1)) / 1000;
  const reply = {
    sInstrumentName: 'OPTFUT',
    nIssuePDate: JAN_5_2021,
    nIssueMaturityDate: 0,
    nIssueStartDate: JAN_5_2021,
    nExerciseEndDate: JAN_5_2021,
    nOtherLongMargin: -1,
    nOtherShortMargin: '3',
    nSpecialCashLongMargin: 9,
    nPreExpiryMargin: 5,
  };
  test.each([
    [5, 'OPTFUT', { IPDate: 'NA', TenderEndDate: 'NA', ContractEndDate: '', OShortMargin: '3.00 %' }],
    [5, 'FUTCOM', { IPDate: '5JAN2021', TenderEndDate: '5JAN2021', OLongMargin: 'NA', AppLongMargin: 'NA' }],
    [5, 'FUTIDX', { ContractEndDate: '' }],
    [2, 'FUTIDX', { Maturity: '1JAN1980', ContractStartDate: '5JAN2021', ContractEndDate: 'NA' }],
  ])('on segment %i, %s', (segment, sInstrumentName, shown) => {
    expect(logIn('5').GetContractInfo({ ...reply, sInstrumentName }, segment)).toMatchObject(shown);
  });

  test('and a share', () => {
    expect(logIn('1').GetSecurityInfo({ nExDate: JAN_5_2021 }, 1)).toMatchObject({ ExDate: '5JAN2021' });
  });
});

test('exchange choices follow the look-up list and the configuration', () => {
  const manager = logIn('1', '2$11$17');
  const names = () => manager.GetExcInstWithMappedSegmentId().map((choice) => choice.MappedExcInstName);
  expect(names()).toEqual(['NSE FUT', 'NSE OPT', 'MSE F CUR']);
  Global.dConfigMaster['MCXSX_FUTINT_ACTIVE'] = 'ON';
  expect(names()).toEqual(['NSE FUT', 'NSE OPT', 'MSE F CUR', 'MSE F INT']);
  expect(manager.GetExcInstWithMappedSegmentId()[2]).toMatchObject({
    ExchangeDesc: 'MSEI CURRENCY',
    MappedMarketSegmentId: 1024,
  });
});

describe('the disclosed quantity', () => {
  const isNew = orderDetails({ ModifyFlag: false });
  const isChange = orderDetails({ ModifyFlag: true });
  test.each([
    [1, 'DAY', 'RL', isNew, false],
    [1, 'DAY', 'RL', isChange, true],
    [1, 'IOC', 'RL', isChange, false],
    [1, 'DAY', 'SL', isChange, false],
    [1, 'DAY', 'RL', undefined, false],
    ['2', 'DAY', 'SL', isNew, true],
    [2, 'DAY', 'CA', isNew, false],
    [4, 'DAY', 'RL', undefined, true],
    [13, 'DAY', 'RL', isNew, false],
  ])(
    'follows the quantity on segment %s with %s, %s: %#',
    (segment, validity, orderType, details, follows) => {
      expect(logIn('1').GetDiscQtyFillValue(segment, validity, orderType, details)).toBe(follows);
    },
  );
});

test('quantities count lots where the exchange does, whether the segment is a number or a text', () => {
  const manager = logIn('1');
  expect([11, '11', 1, undefined].map((id) => manager.GetQtyLotCaption(id))).toEqual([
    'Lot',
    'Lot',
    'Qty',
    'Qty',
  ]);
  expect(manager.GetQtyIncVal('5', 100)).toBe(1);
  expect(manager.GetQtyIncVal(2, 50)).toBe(50);
  expect(manager.FillQuantity(2, 50)).toBe('50');
  expect(manager.ExchInLOT).toEqual([5, 9, 11, 13, 38, 21, 25, 19, 15, 16]);
});
