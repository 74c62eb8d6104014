import { expect, test } from 'vitest';
import type { Scrip } from '../../../practice/types';
import { FIELDS } from '../../Common/requestFields';
import { CreateOrderEntryRequest } from '../../communicator/orderMessage';
import type { EnteredTerms } from './contractTerms';
import { detailsOf } from './detailsOfForm';
import { fillOrderRequest } from './fillOrderRequest';
import { openOrderDesk } from './fixture';
import type { fn_OrderEntryViewModel as Order } from './model';

const orders = openOrderDesk();

interface Way {
  scrip?: Partial<Scrip>;
  /** Where the form offers the field. */
  chosen?: { SelProduct?: string; SelValidity?: string; SelOrderTypeMod?: string; SelTrailingSL?: boolean };
  entered: string | boolean | number;
  /** What then stands in the message, and where. */
  sent: [field: number, value: string];
}

const SHARE = { segment: 1, symbol: 'ABCIND' };
const OPTION = { segment: 2, symbol: 'ABCIND', optionType: 'CE' };
const BRACKET = { SelProduct: 'BRACKET ORDER' };
const TRAILING = { ...BRACKET, SelTrailingSL: true };

/** What a client enters reaches the exchange, or says here why not. */
const WAYS: Record<keyof EnteredTerms, Way | string> = {
  SelDiscQty: { entered: '40', sent: [FIELDS.disclosedQuantity, '40'] },
  SelTriggerPrice: {
    chosen: { SelOrderTypeMod: 'SL LMT' },
    entered: '2391.05',
    sent: [FIELDS.triggerPrice, '239105'],
  },
  enteredProtection: {
    chosen: { ...BRACKET, SelOrderTypeMod: 'MARKET' },
    entered: '3',
    sent: [FIELDS.protection, '300'],
  },
  SelDay: { scrip: OPTION, chosen: { SelValidity: 'GTD' }, entered: 4, sent: [FIELDS.days, '4'] },
  SelDate: 'it is the day that SelDay counts to',
  SelCOL: { scrip: OPTION, entered: true, sent: [FIELDS.cancelsOnLogout, '2'] },
  SelCutOff: 'the price says it',
  SelMPPrice: { chosen: BRACKET, entered: '2391.05', sent: [FIELDS.stopLossPrice, '239105'] },
  SelMPTriggerPrice: { chosen: BRACKET, entered: '2391.05', sent: [FIELDS.stopLossTrigger, '239105'] },
  SelProfitOrderPrice: { chosen: BRACKET, entered: '2491.05', sent: [FIELDS.targetPrice, '249105'] },
  SelSLJumpPrice: { chosen: TRAILING, entered: '1.05', sent: [FIELDS.stopLossJump, '105'] },
  SelLTPJumpPrice: { chosen: TRAILING, entered: '1.05', sent: [FIELDS.lastPriceJump, '105'] },
  proposed: 'it is what the form proposes',
};

async function messageOf(scrip: Partial<Scrip>, chosen: Way['chosen'], enter: (form: Order) => void) {
  const form = await orders.open(orders.scrip(scrip));
  Object.assign(form, { SelQty: '100' }, chosen);
  enter(form);
  const text = CreateOrderEntryRequest(fillOrderRequest(detailsOf(form), 'Open')) ?? '';
  return new Map(text.split('|').map((field) => field.split('=') as [string, string]));
}

test.each(Object.entries(WAYS).filter((way): way is [string, Way] => typeof way[1] !== 'string'))(
  '%s stands in the message of the order',
  async (name, { scrip = SHARE, chosen, entered, sent: [field, value] }) => {
    const message = await messageOf(scrip, chosen, (form) => Object.assign(form, { [name]: entered }));
    expect(message.get(String(field))).toBe(value);
  },
);
