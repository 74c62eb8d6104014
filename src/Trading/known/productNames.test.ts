import { afterEach, expect, test } from 'vitest';
import { fn_UpdateProductType, forgetLoginTerms } from '../../Common/login/loginTerms';
import { productCode } from '../order/requestCodes';
import { inWords } from '../scrips/termWords';
import { keptProduct, offeredProducts, productName, tellProductsApart } from './productNames';

afterEach(forgetLoginTerms);

const [SHARES, FUTURES] = [1, 2];

/** As the books name them, and as the login lists them. */
test.each([
  ['DELIVERY:MARGIN', SHARES, ['MARGIN', 'DELIVERY'], 'MARGIN$MARGIN', ['Margin', 'Margin (Delivery)']],
  ['MARGIN:DELIVERY', SHARES, ['MARGIN', 'DELIVERY'], 'DELIVERY$DELIVERY', ['Delivery (Margin)', 'Delivery']],
  ['DELIVERY:Margin', SHARES, ['MARGIN', 'DELIVERY'], 'MARGIN$Margin', ['Margin', 'Margin (Delivery)']],
  [
    'DELIVERY:Normal;MARGIN:Normal;CARRYFORWARD:Normal',
    SHARES,
    ['MARGIN', 'DELIVERY'],
    'Normal$Normal',
    ['Normal', 'Normal (Delivery)'],
  ],
  [
    'DELIVERY:Normal;CARRYFORWARD:Normal',
    FUTURES,
    ['INTRADAY', 'CARRYFORWARD'],
    'INTRADAY$Normal',
    ['Intraday', 'Normal'],
  ],
  [
    'DELIVERY:Normal;CARRYFORWARD:Normal;INTRADAY:Normal',
    FUTURES,
    ['INTRADAY', 'CARRYFORWARD'],
    'Normal$Normal',
    ['Normal', 'Normal (Carry forward)'],
  ],
  ['AMO MARGIN:MARGIN', SHARES, ['AMO MARGIN', 'DELIVERY'], 'MARGIN$DELIVERY', ['Margin', 'Delivery']],
])(
  'With "%s" each product on segment %i is known, and goes out, as itself',
  (renames, segment, booked, listed, read) => {
    fn_UpdateProductType(renames);
    tellProductsApart();
    const names = booked.map(productName);
    expect(names.map(inWords)).toEqual(read);
    expect(names.map((name) => productCode(name, 'OPEN', segment))).toEqual(['M', 'D']);
    expect(offeredProducts(listed.split('$'), segment).toSorted()).toEqual(names.toSorted());
    // the server reads its own names alone
    expect(names.map(keptProduct).map(productName)).toEqual(names);
    expect(names.map(keptProduct).join()).not.toContain('(');
  },
);
