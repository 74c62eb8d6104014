import { Constants } from '../../Common/constants';
import { renamedAtLogin } from '../../Common/constants/settable';
import { Global } from '../../Common/Global';
import type { SegmentId } from '../../Common/segments';
import { NAMED_AS_ON_SHARES } from '../../communicator/orderTerms';
import type { Id } from '../scrips/scrip';

type Text = keyof typeof renamedAtLogin;
type Texts<Name> = readonly [cash: Name, derivatives: Name];

/** The constants that hold the names of each product. */
const TEXTS: Readonly<Record<string, Texts<Text>>> = {
  M: ['C_S_PRODUCTTYPE_MARGIN_TEXT', 'C_S_PRODUCTTYPE_INTRADAY_TEXT'],
  D: ['C_S_PRODUCTTYPE_DELIVERY_TEXT', 'C_S_PRODUCTTYPE_CARRYFORWARD_TEXT'],
  AM: ['C_S_PRODUCTTYPE_AMO_MARGIN_TEXT', 'C_S_PRODUCTTYPE_AMO_INTRADAY_TEXT'],
  AD: ['C_S_PRODUCTTYPE_AMO_DELIVERY_TEXT', 'C_S_PRODUCTTYPE_AMO_CARRYFORWARD_TEXT'],
  MF: ['C_S_PRODUCTTYPE_MTF_TEXT', 'C_S_PRODUCTTYPE_MTF_TEXT'],
  MP: ['C_S_PRODUCTTYPE_MP_TEXT', 'C_S_PRODUCTTYPE_MP_TEXT'],
  PT: ['C_S_PRODUCTTYPE_PTST_TEXT', 'C_S_PRODUCTTYPE_PTST_TEXT'],
  B: ['C_S_PRODUCTTYPE_BRACKET_ORDER_TXT', 'C_S_PRODUCTTYPE_BRACKET_ORDER_TXT'],
};

/** Product texts by code: on cash, and on derivatives of a new-style manager. The login may rename them. */
export const productTexts = (): (readonly [code: string, texts: Texts<string>])[] =>
  Object.entries(TEXTS).map(([code, [cash, derivatives]]) => [
    code,
    [Constants[cash], Constants[derivatives]],
  ]);

export const textOf = (code: string, segment: Id<SegmentId>): string => {
  const text = TEXTS[code]?.[columnOf(segment)];
  return text ? Constants[text] : '';
};

export const isNamedAsShares = (segmentId: SegmentId) =>
  NAMED_AS_ON_SHARES.has(segmentId) || segmentId === Constants.C_V_COMBINED_CASH;

export const columnOf = (segment: Id<SegmentId>) => (isNamedAsShares(Number(segment) as SegmentId) ? 0 : 1);

/** After-market orders have become those of the product when they trade. */
export const tradedAs = (code: string) => code.replace(/^A(?=[MD]$)/, '');

/** The broker's name of each product that has got another one here, and the built-in one. */
const toldApart = new Map<string, { name: string; own: string }>();
/** Some servers write the new names into their books: there nothing tells these products apart. */
let booksKeepNames = false;

/**
 * A login may give two products one name, and a client may hold both of one share. From here on each has a name of its own:
 * by it he knows which of them he closes, and so does the order.
 */
export function tellProductsApart(): void {
  const renamed = Global.dcProductTypeOldNewName;
  booksKeepNames = false;
  toldApart.clear();
  for (const column of [0, 1] as const) {
    const products = Object.entries(TEXTS).map(([code, texts]) => ({ code, text: texts[column] }));
    const isRenamed = ({ text }: { text: Text }) => renamed.hasItem(renamedAtLogin[text]);
    const named = products.filter((product) => !isRenamed(product));
    for (const product of products.filter(isRenamed)) {
      const [name, own] = [Constants[product.text], renamedAtLogin[product.text]];
      const isTaken = named.some(
        ({ code, text }) => isAlike(Constants[text], name) && tradedAs(code) !== tradedAs(product.code),
      );
      if (isTaken) {
        const told = `${name} (${own})`;
        toldApart.set(told, { name, own });
        renamed.Add(own, told);
        Constants[product.text] = told;
      }
      named.push(product);
    }
  }
}

const isAlike = (one: string, other: string) => one.trim().toUpperCase() === other.trim().toUpperCase();

/** A product as this client's broker calls it: what the server keeps of him may still have the built-in name. */
export function productName(text: string): string {
  const renamed = Global.dcProductTypeOldNewName;
  const name = text.trim();
  return renamed.values().includes(name) ? name : (renamed.getItem(name) ?? name);
}

/** The same in a book, which may say more by its name than the broker's list does. */
export function bookedProduct(text: string): string {
  const name = productName(text);
  booksKeepNames ||= toldApart.get(name)?.own === text.trim();
  return name;
}

/** The same for the server, which does not know the names that tell products apart. */
export const keptProduct = (name: string): string => toldApart.get(name)?.own ?? name;

const isNamed = (text: string, name: string) => text === name || toldApart.get(text)?.name === name;

/** Whether a book that says `name` may mean the product of this text. */
export const mayMean = (text: string, name: string): boolean =>
  booksKeepNames ? text === name : isNamed(text, name);

/** The broker lists products of one name alike: each is offered by its own. */
export function offeredProducts(names: readonly string[], segment: Id<SegmentId>): string[] {
  const texts = productTexts().map(([, each]) => each[columnOf(segment)]);
  const offered = new Set<string>();
  return names.map((name) => {
    const [own = name] = texts
      .filter((text) => isNamed(text, name) && !offered.has(text))
      .sort((one, other) => one.length - other.length);
    offered.add(own);
    return own;
  });
}
