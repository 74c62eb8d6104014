import type { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import type { OrderRow } from '../known/orderRecord';
import { isAtExchange } from '../known/orderStatus';
import { productCode } from './requestCodes';

type Request = Readonly<fn_OrderEntryRequest>;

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
