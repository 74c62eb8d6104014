import { askGateway, clientHead, tablesOf } from './gateway';
import type { RouteRow } from './routes';

/** What the lists say while nothing is chosen; the server sends some of them as rows. */
export const NOTHING = {
  product: 'Select Product',
  gateway: 'Select Gateway',
  UPIGateway: 'Select UPI Gateway',
};

export interface ProductRow {
  sProductId: number | string;
  sProductName: string;
}

export interface UPIDetail {
  Name: string;
  sBankId: string;
  sProductId: number | string;
}

export interface ActiveBank {
  sMasterBankId: string;
  sBankName: string;
}

/** What the server says about payments, by its place in a list. */
enum Setting {
  showsCharge = 0,
  holdDays = 1,
  leastThroughAtom = 2,
  leastThroughAtomText = 3,
  charge = 4,
  addsCharge = 5,
  pages = 6,
  showsReleasable = 8,
  tellsBalance = 10,
  hasUPI = 11,
}

export class PaymentSettings {
  constructor(private readonly values: readonly string[] = []) {}

  get areKnown(): boolean {
    return this.values.length > 0;
  }

  get(name: keyof typeof Setting): string {
    return this.values[Setting[name]] ?? '';
  }
}

export const isUPI = (bank: string): boolean => bank.startsWith('UPI');

/** The banks that take part, and what the broker has to say of them; asked without a client. */
export async function askActiveBanks(): Promise<{ banks: ActiveBank[]; disclaimer: string } | undefined> {
  const reply = await askGateway('GetActiveBanks', []);
  if (!reply?.ResponseStatus) return undefined;
  const [list = '', disclaimer = ''] = reply.ResponseString.split('#');
  const banks = list
    .split('$')
    .map((bank) => bank.split('|'))
    .flatMap(([sMasterBankId = '', sBankName = '']) =>
      sMasterBankId && !isUPI(sMasterBankId) ? [{ sMasterBankId, sBankName }] : [],
    );
  return { banks, disclaimer };
}

export async function askProducts() {
  const reply = await askGateway('GetToBrokerAccountProductList', clientHead());
  if (!reply) return undefined;
  const tables = tablesOf<{ Table: ProductRow[]; Table1: { Value: string }[]; UPIDetails: UPIDetail[] }>(
    reply,
  );
  return {
    rows: (tables.Table ?? []).filter(({ sProductName }) => sProductName !== NOTHING.product),
    settings: new PaymentSettings((tables.Table1 ?? []).map(({ Value }) => String(Value ?? ''))),
    UPIDetails: tables.UPIDetails ?? [],
  };
}

export async function askGateways(product: number | string) {
  const reply = await askGateway('GetGatewayListForSelectedProduct', [...clientHead(), product, 'DC']);
  if (!reply) return undefined;
  const { Table1 = [] } = tablesOf<{ Table1: RouteRow[] }>(reply);
  const rows = Table1.filter(({ sBankName }) => sBankName !== NOTHING.gateway);
  return { rows, chosen: rows[0] };
}

export async function askRoutes(product: number | string, bank: string) {
  const reply = await askGateway('GetMappedBankListForSelectedBank', [...clientHead(), product, bank]);
  if (!reply) return undefined;
  const { Table1: rows = [] } = tablesOf<{ Table1: RouteRow[] }>(reply);
  return { rows, chosen: rows[0] };
}
