import { resetRenamedConstants } from '../constants';
import { Global } from '../Global';
import type { fn_HashTable } from '../HashTable';
import { ScenaGlobal } from '../ScenaGlobal';

/** The names that brokers may give their products, and the constant that holds each. */
const PRODUCT_TEXTS = {
  MARGIN: 'C_S_PRODUCTTYPE_MARGIN_TEXT',
  DELIVERY: 'C_S_PRODUCTTYPE_DELIVERY_TEXT',
  MTF: 'C_S_PRODUCTTYPE_MTF_TEXT',
  MARGINPLUS: 'C_S_PRODUCTTYPE_MP_TEXT',
  PTST: 'C_S_PRODUCTTYPE_PTST_TEXT',
  INTRADAY: 'C_S_PRODUCTTYPE_INTRADAY_TEXT',
  CARRYFORWARD: 'C_S_PRODUCTTYPE_CARRYFORWARD_TEXT',
  'AMO MARGIN': 'C_S_PRODUCTTYPE_AMO_MARGIN_TEXT',
  'AMO DELIVERY': 'C_S_PRODUCTTYPE_AMO_DELIVERY_TEXT',
  'AMO INTRADAY': 'C_S_PRODUCTTYPE_AMO_INTRADAY_TEXT',
  'AMO CARRYFORWARD': 'C_S_PRODUCTTYPE_AMO_CARRYFORWARD_TEXT',
  OFS: 'C_S_PRODUCTTYPE_OFS_TXT',
  'BRACKET ORDER': 'C_S_PRODUCTTYPE_BRACKET_ORDER_TXT',
} as const;

/** A client starts with the built-in names and terms, not with those of the client before. */
export function forgetLoginTerms(): void {
  resetRenamedConstants();
  Global.dcProductTypeOldNewName.clear();
  ScenaGlobal.ProductWiseGTDAllowed.clear();
}

/** The names and terms that a login reply brings. */
export function takeLoginTerms(reply: fn_HashTable<string>): void {
  forgetLoginTerms();
  const renames = reply.getItem('PRODUCTTYPENEWNAME');
  if (renames !== undefined) fn_UpdateProductType(renames);
  const [terms, products] = [reply.getItem(5093), reply.getItem(5094)];
  if (terms !== undefined && products !== undefined) fn_SetGTDConfigDetails(terms, products);
}

/** "MARGIN:Leverage;OFS:Offer for sale" */
export function fn_UpdateProductType(renames: string): void {
  for (const entry of renames.split(';')) {
    const [name = '', shown] = entry.split(':');
    if (shown === undefined || !Object.hasOwn(PRODUCT_TEXTS, name)) continue;
    Global.Constants[PRODUCT_TEXTS[name as keyof typeof PRODUCT_TEXTS]] = shown;
    Global.dcProductTypeOldNewName.Add(name, shown);
  }
}

/**
 * How long orders may stay open: "30$7$GTD1" (most days, default days, name of the validity), and on which
 * segments each product allows it: "D:1$8,M:1".
 */
export function fn_SetGTDConfigDetails(terms: string, products: string): void {
  const constants = Global.Constants;
  if (terms !== '') {
    const [mostDays, defaultDays, validity] = terms.split('$');
    constants.C_S_GTD_MAX_DAYS = mostDays ?? constants.C_S_GTD_MAX_DAYS;
    constants.C_S_GTD_DEFAULT_DAYS = defaultDays ?? constants.C_S_GTD_DEFAULT_DAYS;
    constants.C_S_VALUE_EQUITY_GTD = validity ?? constants.C_S_VALUE_EQUITY_GTD;
    constants.C_S_GTD_ALLOWED = '1';
  }
  if (products === '') return;
  for (const entry of products.split(',')) {
    const [product = '', segments] = entry.split(':');
    if (segments !== undefined) ScenaGlobal.ProductWiseGTDAllowed.Add(product, segments);
  }
}
