import { Global } from '../../Common/Global';
import { sessionOf } from '../exchange/marketSession';
import { GetProductTypeValue } from './orderCodes';
import type { OrderRow } from './orderRecord';
import { countsAsPending } from './orderStatus';

const ENDS_WITH_DAY = ['DAY', 'EOSESS', 'EOTODY', 'EOS', 'IOC', 'FILLORKILL'];

/** The close ends an order of the day; the book shows it as pending until midnight. */
export function stillTrades({ Status, Validity, ScriptName, Product_Type }: OrderRow): boolean {
  if (!countsAsPending(Status)) return false;
  const isAfterMarket = Status.startsWith('AMO') || isAmo(Product_Type);
  if (isAfterMarket || !ENDS_WITH_DAY.includes(Validity.toUpperCase())) return true;
  return sessionOf(Global.ExchManager?.GetMktStatus(ScriptName.ScripDet.MktSegId)) === 'OPEN';
}

const isAmo = (product: string) => ['AM', 'AD'].includes(GetProductTypeValue(product));
