import type { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import type { OrderRow } from '../known/orderRecord';
import { productCode } from './requestCodes';

type Request = Readonly<fn_OrderEntryRequest>;

/** An after-market order gets its number at the exchange as the market opens. */
export const isAtExchange = (number: unknown): boolean => !['', '0'].includes(String(number).trim());

/** With it comes another product: a request that leaves without them finds no order at the broker. */
export function asOpened(request: Request, row: OrderRow | undefined): Request {
  const { exchangeNumber = '', product = '' } = row?.ScriptData ?? {};
  if (isAtExchange(request.ExchangeOrderNo) || !isAtExchange(exchangeNumber)) return request;
  return {
    ...request,
    ExchangeOrderNo: exchangeNumber,
    ProductType: productCode(product, 'OPEN', request.MarketSegID) || request.ProductType,
  };
}
