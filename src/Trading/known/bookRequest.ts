import { Global } from '../../Common/Global';
import { callService, replyOf, type ServiceResponse } from '../../Common/service';
import { tagValues } from '../../Common/text';

const MOBILE = 6;

export const loadOrders = () => loadBook('GetOrderBookCalyrApp', 0);
export const loadTrades = () => loadBook('GetTradeBookCalyrApp', 1);

/** How many rows a page of a book has on this kind of device. */
export const bookPageSize = (): string =>
  Global.dConfigMaster[
    Global.DeviceType === 'TABLET'
      ? 'ORDTRDBOOK_TABLET_DOWNLOAD_PAGESIZE'
      : 'ORDTRDBOOK_MOBILE_DOWNLOAD_PAGESIZE'
  ] ?? '';

/** One numbered page of a book; its reply tells the number of the last one. */
export async function loadBookPage(method: string, number: number, request: string) {
  const reply = await askBook(method, request);
  return reply && { records: recordsIn(reply), isLast: !(number < Number(reply.TotalRecords)) };
}

export const loadTillDateOrders = (number: number) =>
  loadBookPage(
    'GetGTDBookCalyrApp',
    number,
    bookRequest(0, [
      ['validity', Global.Constants.C_V_ORDER_EQUITY_GTD],
      ['page', number],
      ['pageSize', bookPageSize()],
    ]),
  );

/** The client's whole book. */
async function loadBook(method: string, kind: 0 | 1) {
  const reply = await askBook(method, bookRequest(kind));
  return reply && { records: recordsIn(reply), isLast: true };
}

/** Of all segments, scrips and orders. */
function bookRequest(kind: 0 | 1, page: Parameters<typeof tagValues>[0] = []): string {
  const user = Global.User;
  const request = tagValues([
    ['segment', 0],
    ['userCode', user.UserCode],
    ['token', 0],
    ['gatewayOrder', ''],
    ['text', ''],
    ...(kind === 0 ? ([['exchangeOrder', '']] as const) : []),
    ['isTablet', MOBILE],
    ['manager', user.ManagerVersion],
    ['orderType', kind],
    ...page,
    ['template', user.SITemplateId],
  ]);
  return `${request}/${user.QCToken}`;
}

const askBook = (method: string, request: string) =>
  replyOf(callService(Global.URL_TRADINGWCF, method, request));

const recordsIn = ({ ResponseString: text }: ServiceResponse) => (text === '' ? [] : text.split('$'));
