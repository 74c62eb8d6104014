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

export const isNamedAsShares = (segmentId: SegmentId) =>
  NAMED_AS_ON_SHARES.has(segmentId) || segmentId === Constants.C_V_COMBINED_CASH;

export const columnOf = (segment: Id<SegmentId>) => (isNamedAsShares(Number(segment) as SegmentId) ? 0 : 1);

/** After-market orders have become those of the product when they trade. */
export const tradedAs = (code: string) => code.replace(/^A(?=[MD]$)/, '');

/**
 * A login may give two products one name, and a client may hold both of one share. From here on each has a name of its own:
 * by it he knows which of them he closes, and so does the order.
 */
export function tellProductsApart(): void {
  const renamed = Global.dcProductTypeOldNewName;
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
        Constants[product.text] = withOwn(name, own);
        renamed.Add(own, withOwn(name, own));
      }
      named.push(product);
    }
  }
}

const withOwn = (name: string, own: string) => `${name} (${own})`;
const isAlike = (one: string, other: string) => one.trim().toUpperCase() === other.trim().toUpperCase();

/** A product as this client's broker calls it: what the server keeps of him may still have the built-in name. */
export function productName(text: string): string {
  const renamed = Global.dcProductTypeOldNewName;
  const name = text.trim();
  return renamed.values().includes(name) ? name : (renamed.getItem(name) ?? name);
}

/** The same for the server, which does not know the names that tell products apart. */
export function keptProduct(name: string): string {
  const renamed = Global.dcProductTypeOldNewName;
  return (
    renamed.keys().find((own) => renamed.getItem(own) === name && name.endsWith(withOwn('', own))) ?? name
  );
}

/** The broker lists products of one name alike: each is offered by its own. */
export function offeredProducts(names: readonly string[], segment: Id<SegmentId>): string[] {
  const texts = productTexts().map(([, each]) => each[columnOf(segment)]);
  const offered = new Set<string>();
  return names.map((name) => {
    const isNamedSo = (text: string) => text === name || text.startsWith(`${name} (`);
    const [own = name] = texts
      .filter((text) => isNamedSo(text) && !offered.has(text))
      .sort((one, other) => one.length - other.length);
    offered.add(own);
    return own;
  });
}
