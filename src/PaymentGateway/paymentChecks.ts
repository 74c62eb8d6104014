import { formatDate } from '../Common/dates';
import { Global } from '../Common/Global';
import { numberOr } from '../Common/numbers';
import type { fn_ToBrokerAccountViewModel } from './toBrokerAccount';

export type PaymentField =
  'product' | 'bank' | 'gateway' | 'route' | 'account' | 'UPIGateway' | 'UPIID' | 'amount' | 'expiry';
export type PaymentFaults = Partial<Record<PaymentField, string>>;

const MOST = 9999999_99;

/** A choice whose list is still on its way counts as none. */
export function findFaults(form: fn_ToBrokerAccountViewModel): PaymentFaults {
  const { BankingOption, route } = form;
  const faults: PaymentFaults = {};
  const refuse = (field: PaymentField, isWrong: boolean, text: string) => {
    if (isWrong) faults[field] ??= text;
  };
  refuse('product', !form.PGProductList.chosen, 'Please select the Product');
  refuse('product', !form.setting('pages'), 'No payments can be made for this product now');
  if (BankingOption === 'DC') refuse('gateway', !route, 'Please select the Gateway');
  else refuse('bank', !form.PGBankList.chosen, 'Please select the Bank Name');
  if (BankingOption === 'NB') refuse('route', !route, 'Please select the Gateway');
  if (BankingOption === 'UP') {
    refuse('UPIGateway', !route, 'Please select the UPI Gateway');
    refuse('UPIID', form.UPIID.trim() === '', 'Please Enter UPI ID');
  }
  if (form.AccountNoSecVisible) {
    const { state, rows, chosen } = form.BankAccList;
    const isNone = state === 'shown' && rows.length === 0;
    refuse('account', isNone, 'Bank account does not exist for selected bank');
    refuse('account', !chosen, 'Please select the Bank Account number');
  }
  const amount = wrongAmount(form);
  refuse('amount', amount !== undefined, amount!);
  if (!route) return faults;

  const bank = BankingOption === 'DC' ? 'gateway' : 'bank';
  refuse(bank, form.isBrokerCodeAsked, 'The code of this bank is still on its way');
  refuse(
    bank,
    route.bankId === 'BOMHOLD' && form.BankBrokerCode === '',
    'Broker Code is mandatory for Bank of Maharashtra transactions',
  );
  refuse(
    BankingOption === 'DC' ? 'gateway' : form.AccountNoSecVisible ? 'account' : 'bank',
    route.bankId === 'HDFCS2S' && customerOf(form) === '',
    'Customer Id for the selected Bank Account is blank',
  );
  if (BankingOption === 'NB' && form.PGBankList.chosen?.sMasterBankId === 'INGHOLD') {
    const expiry = wrongExpiry(form);
    refuse('expiry', expiry !== undefined, expiry!);
  }
  return faults;
}

/** The customer at the bank to whom the chosen account belongs; nothing where no account is named. */
export function customerOf({ AccountNoSecVisible, BankAccList }: fn_ToBrokerAccountViewModel): string {
  const named = AccountNoSecVisible ? BankAccList.chosen?.sAccountNoCustId : undefined;
  return named?.split('#^#')[1] ?? '';
}

function wrongAmount(form: fn_ToBrokerAccountViewModel): string | undefined {
  const { amount, route, BankingOption } = form;
  if (!form.AmountSecVisible) return undefined;
  if (amount === undefined || amount <= 0) return 'Please enter valid Amount';
  const { dConfigMaster, dMsgMaster } = Global;
  if (BankingOption === 'UP' && amount < 100 * numberOr(dConfigMaster['ATOM_MINIMUM_AMOUNT'], 50))
    return dMsgMaster['PG43'] || 'The minimum amount can be transferred is Rs.50';
  if (amount >= MOST) return 'Please enter Amount between 0 to 9999999.99';
  const least = numberOr(form.setting('leastThroughAtom'), 0);
  if (/^ATOMPG(DC)?$/.test(route?.bankId ?? '') && amount < 100 * least)
    return form.setting('leastThroughAtomText') || `At least ₹${least}`;
  return undefined;
}

function wrongExpiry({ ExpiryDate, ExpiryStartDate, ExpiryEndDate }: fn_ToBrokerAccountViewModel) {
  if (!ExpiryDate) return 'Please enter Hold Expiry Date';
  const [day, first, last] = [ExpiryDate, ExpiryStartDate, ExpiryEndDate].map((date) =>
    formatDate(date, 'yyyymmdd'),
  ) as [string, string, string];
  if (day < first) return 'Hold Expiry Date cannot be less than current date';
  const range = expiryRange(ExpiryStartDate, ExpiryEndDate);
  return day > last ? `Hold Expiry Date should be within ${range} days from current date` : undefined;
}

/** "(3/5/2024 to 3/20/2024)": the month comes first. */
function expiryRange(first: Date, last: Date): string {
  const text = (date: Date) => `${date.getMonth() + 1}/${date.getDate()}/${date.getFullYear()}`;
  return `(${text(first)} to ${text(last)})`;
}
