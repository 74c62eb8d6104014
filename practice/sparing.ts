import type { Call, NamedNumbers, Reply, World } from './types';

/**
 * A broker that writes no more than he must, and otherwise than this one does where he may: `isSparing` when he
 * starts, or `broker.world.isSparing` for a while. What his books write of contracts stands in `orders/words.ts`. Which
 * numbers of an order any broker's news name says `broker.world.numbersInNews`: 'own', 'gateway', 'both' or 'none'.
 */

/** Whose status says nothing: whoever asks reads the text alone. */
const ONLY_TEXT = new Set([
  ...['GetOrderBookCalyrApp', 'GetTradeBookCalyrApp', 'GetGTDBookCalyrApp', 'GetNetPositionCalyrApp'],
  ...['GetBannedScriptsStatus', 'LoadScripExpDateNStrikePriceForApp', 'GetSecurityInfoForApps'],
  ...['GetIndexDetails', 'LoadBlockIndices', 'GetUserAlertSummary', 'GetExchangeMessagesApps'],
  ...['GetProductBalanceTable', 'GetFundAllocationWithdrawalComboItems', 'GetScripDetailsCalyra'],
  ...['getFundWithdrawalCancellationTable', 'GetLedgerReport', 'GetToBrokerAccountProductList'],
]);

/** The places of quantities and amounts in the records of a book. */
const POSITION = [1, 2, 3, 4, 6, 7, 8, 9, 10, 11, 12, 25];
const NUMBERS: Record<string, readonly number[] | undefined> = {
  GetOrderBookCalyrApp: [6, 7, 9, 12, 16, 29, 30, 31, 32, 33],
  GetTradeBookCalyrApp: [2, 3, 17],
  GetGTDBookCalyrApp: [5, 10, 14],
  GetOrderActivityForApps: [1, 2],
  GetNetPositionCalyrApp: POSITION,
  GetBulkOrderEntryScripCalyrApp: POSITION,
};

/** The same in answers of names and values. */
const AMOUNTS =
  /("(?:QuantityToHold|ClosePrice|nLTP|nHoldPrice|8|76|5043)":")(\d{4,}(?:\.\d+)?)|(?<=[|$]|^)((?:8|76|50[013]\d|5043)=)(\d{4,}(?:\.\d+)?)(?=[|$]|$)/g;

const grouped = (number: string) => {
  const [, sign = '', whole = '', rest = ''] = /^(-?)(\d+)(\.\d+)?$/.exec(number) ?? [];
  return whole ? sign + Number(whole).toLocaleString('en-IN') + rest : number;
};

function withSeparators(method: string, text: string): string {
  const places = NUMBERS[method];
  if (!places)
    return text.replace(AMOUNTS, (_, name, value, tag, of) => (name ?? tag) + grouped(value ?? of));
  return text
    .split('$')
    .map((record) => {
      const fields = record.split('|');
      for (const place of places) if (fields[place]) fields[place] = grouped(fields[place]);
      return fields.join('|');
    })
    .join('$');
}

/** Numbers have separators unless the request wants none; those of messages never have any. */
export function sparingReply({ method, body, session }: Call, reply: Reply): Reply {
  const wantsNone = !session || method === 'ProcessCommRequest' || /"isThouSepReq":"?0/.test(body);
  const { ResponseString: text } = reply;
  return {
    ...reply,
    ResponseStatus: reply.ResponseStatus && !ONLY_TEXT.has(method),
    ResponseString: wantsNone ? text : withSeparators(method, text),
  };
}

/** News of orders: without the client's own number; a trade names only that of the exchange, a refusal of the gateway none. */
const NEWS = /^64=(?:[14]2[23]|124|150)\|/;
const TRADE = /^64=(?:124|150)\|/;
const REFUSED = /^64=[14]23\|.*\|19=[^|]+\|22=1\|/;

function sparingNews(text: string): string {
  if (!NEWS.test(text)) return text;
  const unsaid = TRADE.test(text) || REFUSED.test(text) ? /\|(?:10|28)=[^|]*/g : /\|10=[^|]*/g;
  return text.replace(unsaid, '').replace(/\|(?:15|21|33|34|35|43|471)=(?:|0|XX)(?=\||$)/g, '');
}

const HIDDEN: Record<NamedNumbers, RegExp | undefined> = {
  own: /\|(28)=[^|]*/g,
  gateway: /\|(10)=[^|]*/g,
  both: undefined,
  none: /\|(10|28)=[^|]*/g,
};

/** Some servers leave out what they do not name, others write 0. */
function newsNaming(numbers: NamedNumbers, text: string, writesZero: boolean): string {
  const hidden = NEWS.test(text) && HIDDEN[numbers];
  return hidden ? text.replace(hidden, writesZero ? '|$1=0' : '') : text;
}

/** As this broker writes it now. */
export const messageFrom = (
  { isSparing, numbersInNews }: Pick<World, 'isSparing' | 'numbersInNews'>,
  text: string,
): string => {
  if (numbersInNews) return newsNaming(numbersInNews, text, !isSparing);
  return isSparing ? sparingNews(text) : text;
};

/** After the first quote of a scrip those parts that hardly change. */
export const sparingQuote = (text: string): string =>
  text.startsWith('64=209|') ? text.replace(/\|(?:75|93|94|380|465|466|467|499)=[^|]*/g, '') : text;
