import { Global } from '../Common/Global';
import { plainAmount } from './amount';
import { productKind } from './banks';
import { customerOf } from './paymentChecks';
import type { Payment, Road } from './payments';
import type { Route } from './routes';
import type { fn_ToBrokerAccountViewModel } from './toBrokerAccount';

/** What the client has read, and what goes out for it. The form has no faults. */
export function paymentOf(form: fn_ToBrokerAccountViewModel): Payment {
  const route = form.route!;
  const { isRelease } = form;
  const isCharged = form.setting('addsCharge') === 'ON';
  const paise = form.amount! + (isCharged && form.AmountSecVisible ? form.charge : 0);
  const { sProductId } = form.PGProductList.chosen!;
  const road = roadOf(form, route);
  return {
    road,
    bankId: route.bankId,
    masterBankId: route.masterBankId,
    product: sProductId,
    amount: plainAmount(paise),
    isRelease,
    address: `${form.setting('pages')}PaymentGateway/ProcessSendData.aspx?${query(form, route, plainAmount(paise), isRelease, road)}`,
    total: form.AmountSecVisible ? form.total! : 0,
    source: sourceOf(form, route),
  };
}

/** "Omega Bank •••• 4821" */
function sourceOf(form: fn_ToBrokerAccountViewModel, route: Route): string {
  if (form.BankingOption === 'DC') return route.name;
  const account = form.AccountNoSecVisible ? ` ${form.BankAccList.chosenName}` : '';
  return `${form.PGBankList.chosenName}${account}`;
}

function roadOf({ BankingOption }: fn_ToBrokerAccountViewModel, { bankId, masterBankId, name }: Route): Road {
  if (bankId === 'INDIAN' || bankId === 'INGHOLD') return 'checked';
  if (bankId === 'BOB') return 'direct';
  const isSilent = BankingOption === 'UP' ? name === 'UPI - RAZORPAY' : masterBankId === 'BOM';
  return isSilent ? 'silent' : 'page';
}

/** Only what would end or change a value is escaped: the page reads all others as they stand. */
const pageValue = (value: unknown) =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what must not get into an address
  String(value ?? '').replace(/[%&+#\u0000-\u001f\u007f]/g, encodeURIComponent);

function query(
  form: fn_ToBrokerAccountViewModel,
  route: Route,
  amount: string,
  isRelease: boolean,
  road: Road,
): string {
  const { UserId, GroupId, ManagerIP } = Global.User;
  const { sProductId, sProductName } = form.PGProductList.chosen!;
  const { BankingOption } = form;
  const account = form.AccountNoSecVisible ? form.BankAccList.chosen!.sAccountNoCustId.split('#^#')[0] : '';
  const fields: [string, unknown][] = [
    ['BankID', route.bankId],
    ['AgencyID', route.AgencyID],
    ['ProductId', sProductId],
    ['ProductName', sProductName],
    ['Amount', amount],
    ['BankGroupId', route.BankGroupId],
    ['UserID', UserId],
    ['UserGroupID', GroupId],
    ['Product', productKind(sProductId, 'ZORVA')],
    ['ManagerId', ManagerIP],
    ['BankAcctNo', BankingOption === 'DC' ? '0' : account],
    ['BlockThirdParty', BankingOption === 'UP' ? '1' : route.BlockThirdParty],
    ['BankBrokerCode', form.BankBrokerCode],
    ['AccCustid', customerOf(form)],
    ['MappedBankId', route.MappedBankId],
  ];
  const mode = isRelease ? 'RELEASE' : 'HOLD';
  const { bankId } = route;
  if (bankId === 'PNBHOLD') fields.push(['PNBHoldRelease', mode]);
  if (bankId === 'INGHOLD')
    fields.push(
      ['INGHoldRelease', mode],
      ['ExpiryDate', form.ExpiryDate && dayText(form.ExpiryDate)],
      ['BankName', form.PGBankList.chosen?.sBankName],
    );
  if (road === 'page' || road === 'silent' || HOLDS.has(bankId)) fields.push(['HoldRelease', mode]);
  const pairs = fields.map(([name, value]) => `${name}=${pageValue(value)}`);
  if (BankingOption === 'UP') pairs.splice(15, 0, `UPIID=${encodeURIComponent(form.UPIID)}`);
  return pairs.join('&');
}

const HOLDS = new Set(['CBIHOLD', 'INDIANHOLD', 'HDFCS2S', 'UBIHOLD', 'BOB', 'ANDHRA']);

const dayText = (day: Date) => `${day.getDate()}-${day.getMonth() + 1}-${day.getFullYear()}`;
