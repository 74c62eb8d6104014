import type { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import { productCodes } from '../known/orderCodes';
import type { OrderRow } from '../known/orderRecord';
import { isAtExchange } from '../known/orderStatus';
import { tradedAs } from '../known/productNames';
import { productCode } from './requestCodes';

type Request = Readonly<fn_OrderEntryRequest>;

/** With it comes another product: a request that leaves without them finds no order at the broker. */
export function asOpened(request: Request, row: OrderRow | undefined): Request {
  const { exchangeNumber = '', product = '' } = row?.ScriptData ?? {};
  if (isAtExchange(request.ExchangeOrderNo) || !isAtExchange(exchangeNumber)) return request;
  const codes = productCodes(product, request.MarketSegID);
  const code = tradedAs(request.ProductType);
  // one name may mean several
  const isKnown = codes.size > 1 && codes.has(code);
  return {
    ...request,
    ExchangeOrderNo: exchangeNumber,
    ProductType: (isKnown ? code : productCode(product, 'OPEN', request.MarketSegID)) || request.ProductType,
  };
}
