import { beforeEach, describe, expect, test } from 'vitest';
import { takeFailures } from '../../../tests/setup';
import { Global } from '../../Common/Global';
import { fn_HashTable } from '../../Common/HashTable';
import { fn_User } from '../../Common/User';
import { type Entered, orderDetails } from '../order/orderDetails';
import { createRules } from './index';
import type { ExchangeRules, FieldSwitch } from './types';

const EXCHANGES = [
  'NSE',
  'BSE',
  'MSE',
  'DSE',
  'NSECDS',
  'BSECDS',
  'NSE-OTS',
  'MCX',
  'NCDEX',
  'NMCE',
  'NSEL',
  'UCX',
  'BFX',
];
const rulesOf = (exchange: string): ExchangeRules => createRules(exchange, 'EQUITIES$FUTCOM')!;

beforeEach(() => {
  Global.User = new fn_User();
});

test('an exchange without rules has none', () => {
  expect(createRules('DGCX', '')).toBeUndefined();
});

/** Instruments whose segments no order reaches. */
const SPOT = new Set([6, 8, 10, 12, 14, 20, 26, 39]);

describe.each(EXCHANGES)('%s', (exchange) => {
  test('takes an order made of the very fields that its form offers', () => {
    const rules = rulesOf(exchange);
    for (const instrument of rules.dcMarketSegementId.keys()) {
      const segment = rules.dcMarketSegementId.getItem(instrument)!;
      expect(rules.dcMapMarketSegementId.getItem(segment), instrument).toBeGreaterThan(0);
      if (SPOT.has(segment)) continue;
      const { items: has } = rules.EnableDisable(instrument);
      const validity = instrument.startsWith('AUC') ? 'EOS' : 'DAY';
      rules.GetDetailsForOrderType('RL', instrument);
      rules.GetDetailsForValidity(validity, instrument, 'RL');
      const order = orderDetails({
        SelInstrument: instrument,
        MarketSegmentId: segment,
        SelSymbol: 'GOLD',
        SelSeries: has.hasSeries ? 'EQ' : '',
        SelExpire: has.hasExpire ? '27JUN2024' : '',
        SelStrikePrice: has.hasStrikePrice ? '95.00' : '',
        SelOptionType: has.hasOptionType ? 'CE' : '',
        SelOperation: instrument === 'AUCBI' ? 'SELL' : 'BUY',
        SelOrderTypes: 'RL',
        SelValidity: validity,
        SelProduct: 'DELIVERY',
        SelQty: 10,
        SelDiscQty: has.hasDiscQty ? 10 : '',
        SelPrice: '100.00',
        SelToken: '1',
        SelMarketLot: '1',
        SelPriceTick: '5',
        SelDecimalloc: rules.dcDecimalLoc.getItem(segment),
      });
      expect(rules.ValidateOrder(order), `${instrument}: ${Global.Validations.GetErrorMessage()}`).toBe(
        false,
      );
    }
  });

  test('answers for its segments only', () => {
    const rules = rulesOf(exchange);
    const segments = [...new Set(rules.dcMarketSegementId.values())].filter((segment) => !SPOT.has(segment));
    for (const segment of segments) {
      expect(rules.GetStatus(segment)).toBe('Unavailable');
      rules.PopulateMarketStatus(String(segment), '1', '1', undefined);
      expect(rules.GetStatus(segment)).toBe('Open');
      rules.PopulateMarketStatus(String(segment), '7', '1', undefined);
      expect(rules.GetStatus(String(segment))).toBe('AMO');
    }
    rules.PopulateMarketStatus('99', '1', '1', undefined);
    expect(rules.GetStatus(99)).toBe('');
    expect(rules.GetStatus('')).toBe('');
  });

  test('keeps the lists that it was given last', () => {
    const rules = rulesOf(exchange);
    rules.PopulateOrderTypes('RL$SL');
    rules.PopulateProductTypes('DELIVERY');
    rules.PopulateValidity('DAY$IOC');
    rules.PopulateValidity(undefined as unknown as string);
    expect(takeFailures()).toMatchObject([{ operation: 'PopulateValidity' }]);
    expect([rules.ArrInst, rules.ArrOrderType, rules.ArrProductType, rules.ArrValidity]).toEqual([
      ['EQUITIES', 'FUTCOM'],
      ['RL', 'SL'],
      ['DELIVERY'],
      ['DAY', 'IOC'],
    ]);
  });
});

/** What the form is asked for in turn: an instrument, then order types (by "RL", "SL", "CA") and validities. */
type Form = [exchange: string, instrument: string, choices: string, fields: string];

const SHORT: Record<string, FieldSwitch> = {
  series: 'hasSeries',
  expiry: 'hasExpire',
  strike: 'hasStrikePrice',
  option: 'hasOptionType',
  protection: 'hasProdPer',
  disclosed: 'hasDiscQty',
  trigger: 'hasTriggerPrice',
  day: 'hasDay',
  cancel: 'hasCOL',
};

/** Nearly always there: named with a minus where they are not. */
const COMMON: Record<string, FieldSwitch> = {
  '-side': 'hasBuySell',
  '-type': 'hasOrderType',
  '-product': 'hasProductType',
  '-validity': 'hasValidity',
};

describe('fields of the order form', () => {
  const forms: Form[] = [
    ['NSE', 'EQUITIES', 'SL DAY', 'series trigger'],
    ['NSE', 'EQUITIES', 'CA GTD1', 'series disclosed day'],
    ['NSE', 'EQUITIES', 'SL', 'series trigger day'],
    ['NSE', 'FUTIDX', '', 'expiry trigger cancel'],
    ['NSE', 'OPTIDX', 'RL IOC', 'expiry strike option'],
    ['NSE', 'OPTIDX', 'RL IOC DAY', 'expiry strike option cancel'],
    ['BSE', 'EQUITIES', 'RL EOSESS', 'series disclosed'],
    ['BSE', 'OPTIDX', '', 'expiry strike option protection trigger'],
    ['BSE', 'FUTIDX', 'SL', 'expiry protection disclosed trigger'],
    ['BSE', 'FUTIDX', 'SL RL GTD', 'expiry protection day'],
    ['MSE', 'FUTCUR', 'SL GTD1', 'expiry disclosed trigger'],
    ['MSE', 'CUR', 'RL IOC', ''],
    ['DSE', 'EQUITIES', 'RL IOC EOS', 'series disclosed'],
    ['BSECDS', 'FUTCUR', '', 'expiry disclosed trigger day cancel'],
    ['BSECDS', 'OPTCUR', '', 'expiry strike option disclosed trigger day cancel'],
    ['BSECDS', 'CUR', 'RL', 'series disclosed day'],
    ['NSECDS', 'UNDCUR', 'SL', 'disclosed trigger day cancel'],
    ['NSECDS', 'FUTCUR', '', 'expiry disclosed trigger day cancel'],
    ['NSECDS', 'OPTCUR', '', 'expiry strike option disclosed trigger day'],
    ['NSECDS', 'OPTCUR', 'RL IOC', 'expiry strike option'],
    ['NSE-OTS', 'EQUITIES', '', 'series day -side -type -product -validity'],
    ['NSE-OTS', 'EQUITIES', 'SL CA DAY', 'series trigger -side -type -product -validity'],
    ['MCX', 'OPTFUT', '', 'expiry strike option trigger day'],
    ['MCX', 'OPTFUT', 'RL DAY', 'expiry strike option disclosed'],
    ['MCX', 'AUCTSO', 'RL GTD', 'trigger day'],
    ['NCDEX', 'COMDTY', '', 'trigger day -type -validity'],
    ['NCDEX', 'COMDTY', 'SL', 'disclosed trigger day -type -validity'],
    ['NCDEX', 'COMDTY', 'SL DAY', 'trigger -type -validity'],
    ['NCDEX', 'FUTCOM', 'RL', 'expiry disclosed day'],
    ['NMCE', 'FUTCOM', 'SL GTD', 'expiry trigger day'],
    ['NSEL', 'SPTCOM', 'RL DAY', 'disclosed'],
    ['UCX', 'SPOT', 'RL DAY', 'expiry strike option disclosed'],
    ['BFX', 'FUTCUR', 'RL GTC', 'expiry disclosed'],
  ];

  test.each(forms)('%s %s, %s: %s', (exchange, instrument, choices, fields) => {
    const rules = rulesOf(exchange);
    const switches = rules.EnableDisable(instrument);
    let orderType = '';
    for (const choice of choices.split(' ').filter(Boolean)) {
      if (['RL', 'SL', 'CA'].includes(choice)) {
        orderType = choice;
        rules.GetDetailsForOrderType(choice, instrument);
      } else {
        rules.GetDetailsForValidity(choice, instrument, orderType);
      }
    }
    const shown = Object.keys(SHORT).filter((name) => switches.items[SHORT[name]!]);
    const missing = Object.keys(COMMON).filter((name) => !switches.items[COMMON[name]!]);
    expect([...shown, ...missing].join(' ')).toBe(fields);
  });

  test('a session starts with every field, on commodity exchanges without those of a contract', () => {
    const start = (exchange: string) => {
      const { items } = rulesOf(exchange).dcEnableDisableFields;
      const off = Object.keys(items).filter((name) => !items[name as FieldSwitch]);
      return [Object.keys(items).length - off.length, ...off];
    };
    const contract = ['hasSeries', 'hasOptionType', 'hasExpire', 'hasProdPer', 'hasStrikePrice'];
    expect(start('BFX')).toEqual([17, 'hasCOL', 'hasCutOff']);
    expect(start('BSECDS')).toEqual([19, 'hasCutOff']);
    expect(start('NMCE')).toEqual([12, ...contract, 'hasCOL', 'hasCutOff']);
  });

  test('of the spot segments only that of NCDEX has a decimal locator', () => {
    const locator = (exchange: string, segment: number) => rulesOf(exchange).dcDecimalLoc.getItem(segment);
    expect([locator('NCDEX', 7), locator('NCDEX', 8), locator('MCX', 6)]).toEqual([100, 100, undefined]);
  });

  test('a future on NCDEX can choose order type and validity again after another instrument', () => {
    const rules = rulesOf('NCDEX');
    rules.EnableDisable('COMDTY');
    expect(rules.EnableDisable('FUTCOM').items).toMatchObject({ hasOrderType: true, hasValidity: true });
  });

  test('the login decides over cancel on logout and the volatility future on NSE', () => {
    expect(rulesOf('NSE').dcEnableDisableFields.items).toMatchObject({
      hasCOLEnabled: false,
      hasCutOff: false,
    });
    Global.User.IsNSEFAOCOLAllowed = true;
    Global.dConfigMaster['VERSION_IS_SP16B_DECODED'] = 'OFF';
    const rules = rulesOf('NSE');
    delete Global.dConfigMaster['VERSION_IS_SP16B_DECODED'];
    expect(rules.dcEnableDisableFields.items.hasCOLEnabled).toBe(true);
    expect(rules.dcMarketSegementId.getItem('FUTIVX')).toBe(2);
    expect(rulesOf('NSE').dcMarketSegementId.hasItem('FUTIVX')).toBe(false);
    expect(rulesOf('BSE').dcEnableDisableFields.hasItem('hasCOLEnabled')).toBe(false);
  });
});

describe('market protection', () => {
  type Asked = [exchange: string, mapped: number, price: Entered, leg: Entered, product: string];
  const BRACKET = 'BRACKET ORDER';
  const cases: [Asked, shown: boolean, applied: Entered, proposed: Entered][] = [
    [['NSE', 1, 0, '0.00', BRACKET], true, '', 0],
    [['NSE', 1, 0, 0, 'MARGINPLUS'], false, '', ''],
    [['NSE', 1, 0, undefined, BRACKET], false, '', ''],
    [['BSE', 8, '', 5, 'DELIVERY'], true, '', 0],
    [['BSE', 8, 250, 245, BRACKET], false, '', ''],
    [['BSE', 8, 250, 0, 'MARGINPLUS'], true, '', 0],
    [['BSE', 8, 250, 0, 'DELIVERY'], false, '', ''],
    [['BSECDS', 268435456, undefined, 5, 'DELIVERY'], true, '', 0],
    [['MSE', 512, 0, 5, 'MARGINPLUS'], true, 2.5, 2.5],
    [['MSE', 512, '101.50', 5, 'DELIVERY'], false, '', ''],
    [['MSE', 4096, 100, '', BRACKET], true, '', 3],
    [['MCX', 16, '0.00', 5, 'DELIVERY'], true, 1.5, 1.5],
    [['MCX', 32, 0, 5, 'DELIVERY'], false, '', ''],
    [['NCDEX', 64, 0, 5, 'MARGINPLUS'], false, '', ''],
    [['NCDEX', 64, 100, undefined, BRACKET], true, '', 0],
    [['NMCE', 16384, 0, 5, 'DELIVERY'], false, '', ''],
    [['BFX', 262144, 0, 5, 'MARGINPLUS'], true, '', 3],
    [['BFX', 262144, undefined, 5, 'MARGINPLUS'], false, '', ''],
    [['NSEL', 256, 100, 0, BRACKET], true, '', 3],
    [['NSE-OTS', 536870912, 0, 0, BRACKET], false, '', ''],
  ];

  const ask = ([exchange, mapped, price, leg, product]: Asked) => {
    const rules = rulesOf(exchange);
    rules.dcEnableDisableFields.Add('hasProdPer', false);
    const [switches, ...percentages] = rules.GetDetailsForMktProtPerc(mapped, price, 7, leg, product);
    return [switches.items.hasProdPer, ...percentages];
  };

  test.each(cases)('%j', (asked, ...expected) => {
    Global.User.MarketProtPercList.Add(512, '250');
    Global.User.MarketProtPercList.Add(16, '150');
    Global.User.OrderPrefDic = new fn_HashTable();
    Global.User.OrderPrefDic.Add(7, { sPrefType: 'USER', nProtPerc: 3 });
    expect(ask(asked)).toEqual(expected);
  });

  test.each(['MSE', 'DSE', 'NSECDS', 'NSEL', 'BFX'])('%s proposes what the client prefers', (exchange) => {
    const proposed = () => ask([exchange, 0, 0, 0, BRACKET]);
    expect(proposed(), 'preferences that have not arrived').toEqual([true, '', 0]);
    Global.User.OrderPrefDic = new fn_HashTable();
    expect(proposed()).toEqual([true, '', 0]);
    Global.User.OrderPrefDic.Add(7, { sPrefType: 'DEFAULT', nProtPerc: 3 });
    expect(proposed()).toEqual([true, '', '']);
    Global.User.OrderPrefDic.Add(7, { sPrefType: 'USER', nProtPerc: 3 });
    expect(proposed()).toEqual([true, '', 3]);
  });
});

describe('special sessions', () => {
  test('BSE and MCX-SX tell how their special pre-open stands', () => {
    const cases: [string, string, [type: string, flag: string, text: string][]][] = [
      [
        'BSE',
        '3',
        [
          ['10', '1', 'SPOS Open'],
          ['12', '1', 'Matching Open'],
          ['12', '0', 'Matching Close'],
          ['13', '1', 'SPOS Close'],
          ['2', '1', 'SPOS Close'],
        ],
      ],
      [
        'MSE',
        '15',
        [
          ['10', '0', 'SPOS Open'],
          ['13', '1', 'SPOS Close'],
        ],
      ],
    ];
    for (const [exchange, segment, records] of cases) {
      const rules = rulesOf(exchange);
      expect(rules.GetSPOSStatus!()).toBe('-');
      for (const [type, flag, text] of records) {
        rules.PopulateMarketStatus(segment, type, flag, undefined);
        expect(rules.GetSPOSStatus!()).toBe(text);
      }
    }
  });

  test('auctions have a number and a status each', () => {
    const nse = rulesOf('NSE');
    nse.PopulateMarketStatus('1', '12', '1', '2');
    nse.PopulateMarketStatus('1', '6', '0', '9');
    nse.PopulateMarketStatus('2', '12', '0', '3');
    expect(nse.GetAuctionStatusData!()).toEqual([
      { SessionType: 'Call Auction', SessionNumber: '2', SessionStatus: 'Open' },
      { SessionType: 'Call Auction 2', SessionNumber: '6', SessionStatus: 'Close' },
    ]);
    const nsel = rulesOf('NSEL');
    nsel.PopulateMarketStatus('9', '11', '1', '4');
    nsel.SetAuctionSessions!([{ SessionNumber: '1', SessionStatus: 'Close' }]);
    expect(nsel.GetAuctionStatusData!().map((row) => Object.values(row).join(' '))).toEqual([
      'Auction Buy In 1 Close',
      'Auction Sell Out - -',
      'Auction Trading Buy In - -',
      'Auction Trading Sell out 4 Open',
    ]);
  });

  test('only the derivatives of NSE trade on in the extended market', () => {
    for (const [exchange, segment, text] of [
      ['NSE', '2', 'Extended Market'],
      ['NSE', '1', 'Unavailable'],
      ['BSE', '4', 'Unavailable'],
    ] as const) {
      const rules = rulesOf(exchange);
      rules.PopulateMarketStatus(segment, '2', '1', undefined);
      expect(rules.GetStatus(segment)).toBe(text);
    }
  });
});

test('a chosen scrip is checked by the kind of its contract', () => {
  const find = (exchange: string, scrip: Record<string, unknown>) => {
    const selection = new fn_HashTable<unknown>();
    for (const [key, value] of Object.entries(scrip)) selection.Add(key, value);
    expect(rulesOf(exchange).ValidateScripDetails(selection)).toBe(Global.Validations.HasErrors);
    return Global.Validations.errorList.keys().join(' ');
  };
  const option = { SelInstrument: 'OPTFUT', SelSymbol: 'GOLD', SelExpDate: '27JUN2024' };
  expect(find('NSE', {})).toBe('Symbol');
  expect(find('MCX', option)).toBe('StrikePrice OptionType');
  expect(find('NCDEX', option)).toBe('');
  expect(find('NSE', { ...option, SelInstrument: 'FUTIVX', SelSeries: 'EQ', SelStrikePrice: 0 })).toBe(
    'Series StrikePrice',
  );
  expect(find('BSE', { SelInstrument: 'EQUITIES', SelSymbol: 'GOLD ' })).toBe('Series Symbol1');
});
