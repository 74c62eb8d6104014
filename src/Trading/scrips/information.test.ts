import { expect, test } from 'vitest';
import { GetContractInfo } from './contractInfo';
import { CheckNonBlankNonZero, FormatToPercentage, fn_CheckForNonMinusOne } from './percentages';
import { GetLifeTimeHighCaption, GetLifeTimeLowCaption, GetSecurityInfo } from './securityInfo';
import type { ServerRecord } from './serverRecord';

const JAN_5_2021 = (Date.UTC(2021, 0, 5, 1) - Date.UTC(1980, 0, 1)) / 1000;

test('the details of a share', () => {
  const reply: ServerRecord = {
    sSecurityDesc: 'TCS LTD',
    nPriceTick: '5',
    nFaceValue: '1000',
    nFreezePercent: '2000',
    nMarginMultiplier: 1250,
    nIssuedCapital: '1234567',
    SPOS: '12',
    SPOSTYPE: ' 12 ',
    nBookClosureStartDate: 0,
    nExDate: JAN_5_2021,
    sRemarks: 'DIVIDEND',
  };
  expect(GetSecurityInfo({ ...reply }, 1)).toMatchObject({
    ...{ SecurityName: 'TCS LTD', PriceTick: '0.05', FaceValue: '10.00', QtyFreeze: '20.00%' },
    ...{ Margin: '12.50%', IssuedCapital: '12,34,567.00', SPOS: 'Yes', CallAuction: 'YES' },
    ...{ StartDate: 'NA', ExDate: '05 JAN 2021', Purpose: 'DIVIDEND' },
  });
  expect(GetSecurityInfo({ ...reply, SPOSTYPE: '', nPriceQuotFactor: '5' }, 9)).toMatchObject({
    ...{ SPOS: 'No', CallAuction: 'YES', StartDate: '' },
  });
});

const CONTRACT: ServerRecord = {
  sInstrumentName: 'FUTCOM',
  nPriceTick: '5',
  nDecimalLocator: '0',
  nMarketSegmentId: 16,
  nStrikePrice: '0',
  nPriceQuotFactor: '10',
  sPriceQuotUnit: 'GRMS',
  nMarginTypeIndicator: 2,
  nMarginMultiplier: '450',
  nIntrinsicValue: '100',
  nIssueMaturityDate: JAN_5_2021,
  nExpiryDate: JAN_5_2021,
  nIssuePDate: JAN_5_2021,
  nIssueStartDate: JAN_5_2021,
  nExerciseStartDate: JAN_5_2021,
  nExerciseEndDate: JAN_5_2021,
  nNoDeliveryStartDate: '0',
  nNoDeliveryEndDate: '',
  nPreExpiryMargin: '5',
  nAdditionalLongMargin: 6,
  nSpecialCashLongMargin: 1,
  nSpecialCashShortMargin: '2',
  nMaxSingleTransactionValue: '-1',
};
const contract = (segment: number, fields: ServerRecord = {}) =>
  GetContractInfo({ ...CONTRACT, ...fields }, segment);

test('the terms of a commodity future', () => {
  expect(contract(5)).toMatchObject({
    ...{ PriceTick: '0.05', nStrikePrice: '', PriceQuote: '10 GRMS', Margin: '4.50', ExMultiplier: '100' },
    ...{ Maturity: '05 JAN 2021', ExDate: '05 JAN 2021', IPDate: '05 JAN 2021' },
    ...{ ContractStartDate: '05 JAN 2021 01:00:00', ContractEndDate: '05 JAN 2021 01:00:00' },
    ...{ TenderStartDate: '05 JAN 2021', TenderEndDate: '05 JAN 2021', DelStartDate: 'NA', DelEndDate: 'NA' },
    ...{ InLongMargin: '5.00 %', InShortMargin: '6.00 %', AppLongMargin: '6.00 %', AppShortMargin: '8.00 %' },
    ...{ OLongMargin: '1.00 %', OShortMargin: '2.00 %', ExMargin: 'NA', NearMonthId: 'NA' },
    ...{ MaxOrderValue: 'Unlimited', LotUnit: 'NA' },
  });
});

test('contracts without delivery or expiry leave those dates out', () => {
  expect(contract(5, { sInstrumentName: 'FUTIDX' })).toMatchObject({
    ...{ IPDate: 'NA', TenderEndDate: 'NA', ContractEndDate: '05 JAN 2021 01:00:00' },
  });
  expect(contract(7, { sInstrumentName: 'COMDTY', nMarginTypeIndicator: 1 })).toMatchObject({
    ...{
      ExDate: '',
      IPDate: ' ',
      TenderStartDate: ' ',
      TenderEndDate: ' ',
      DelStartDate: ' ',
      DelEndDate: ' ',
    },
    ...{ Margin: '4.50', ContractEndDate: '' },
  });
  expect(contract(4, { nMarginTypeIndicator: '1' })).toMatchObject({
    ...{ ContractStartDate: 'NA', TenderStartDate: 'NA', ExMultiplier: '0.01', Margin: '450.00%' },
  });
  expect(contract(1)).toMatchObject({ MaxOrderValue: 'NA', AppLongMargin: 'NA' });
});

test.each([
  [2048, 'OPTCUR', '725000', '10000', '72.5000'],
  [2048, 'OPTCUR', '725000000', '0', '72.5000'],
  [1024, 'OPTCUR', '725000', '10000', '72.5'],
  [2, 'OPTIDX', 15000, '100', '150'],
  [2, 'FUTIDX', 'NA', '100', ''],
])('on %s a strike of an %s of %s by %s is %j', (mapped, instrument, strike, locator, shown) => {
  const fields = { nMarketSegmentId: mapped, sInstrumentName: instrument, nDecimalLocator: locator };
  expect(contract(2, { ...fields, nStrikePrice: strike }).nStrikePrice).toBe(shown);
});

test('a margin that is not given makes the total unknown', () => {
  expect(contract(5, { nSpecialCashLongMargin: '-1.0000' })).toMatchObject({
    ...{ OLongMargin: 'NA', AppLongMargin: 'NA', AppShortMargin: '8.00 %' },
  });
  const ncdex = { nExposureMarginAdditional: 3, nAdditionalShortMargin: -1 };
  expect(contract(7, ncdex)).toMatchObject({ AppLongMargin: 15, AppShortMargin: 'NA', ExMargin: '3.00 %' });
});

test('margins and neighbouring months that the reply names itself', () => {
  const fields = {
    ...{ 'Initial Margin Long': '7 %', 'Initial Margin Short': '', 'Total Margin Long': '9 %' },
    ...{ NearMonthSymbol: 'GOLD', NearMonthExpiry: JAN_5_2021, FarMonthSymbol: 'GOLD', FarMonthExpiry: '0' },
  };
  expect(contract(5, fields)).toMatchObject({
    ...{ InLongMargin: '7 %', InShortMargin: 'NA', AppLongMargin: '9 %', AppShortMargin: 'NA' },
    ...{ NearMonthId: 'GOLD 5JAN2021', FarMonthId: 'NA' },
  });
  expect(contract(4, fields).InLongMargin).toBe('NA');
});

test('captions of highs and lows', () => {
  expect([2, '33', 3].map(GetLifeTimeHighCaption)).toEqual(['LT H', '52W H', '52W H']);
  expect(GetLifeTimeLowCaption(2)).toBe('LT L');
});

test('values that stand for none', () => {
  expect(['0', '', undefined, '0.00', '5'].map(CheckNonBlankNonZero)).toEqual([
    false,
    false,
    false,
    true,
    true,
  ]);
  expect(['', '7', '0.125', -1].map(FormatToPercentage)).toEqual(['', '7.00 %', '0.13 %', '-1.00 %']);
  expect([-1, '-1.00', '-0.999', 0, 'none'].map(fn_CheckForNonMinusOne)).toEqual([
    false,
    false,
    false,
    true,
    true,
  ]);
});
