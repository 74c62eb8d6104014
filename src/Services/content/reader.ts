import { Global } from '../../Common/Global';
import { readNumber } from '../../Common/numbers';
import { device } from '../../device';

const LIMIT_MS = 30_000;
const PAGE_SIZE = 10;

/** A record of a content vendor; figures come as texts or numbers. */
export type ContentRecord = Record<string, unknown>;
/**
 * A row of a query's answer. `Members` names those that screens read, by query; the vendor leaves out what it does
 * not have.
 */
export type RowIn<Members, Query> = Query extends keyof Members
  ? { readonly [Name in Members[Query] & string]?: string }
  : ContentRecord;

export type Word = string | number | undefined;
export type Words = Readonly<Record<string, Word>>;

type Places<Path extends string> = Path extends `${string}{${infer Place}}${infer Rest}`
  ? Place | Places<Rest>
  : never;
type Needed<Place extends string> = Place extends `${string}=${string}` ? never : Place;
type Optional<Place extends string> = Place extends `${infer Name}=${string}` ? Name : never;

/** What a path asks for: "{code}" has to be given, "{code=-}" has a value of its own. */
export type WordsOf<Path extends string> = { readonly [Name in Needed<Places<Path>>]: Word } & {
  readonly [Name in Optional<Places<Path>>]?: Word;
};
/** Nothing has to be given to a path whose words all have values of their own. */
export type Given<Path extends string> =
  Record<never, never> extends WordsOf<Path> ? [words?: WordsOf<Path>] : [words: WordsOf<Path>];

/** How many rows a page of the vendors' lists has. */
export function contentPageSize(): number {
  const size = readNumber(Global.dConfigMaster['CMOT_REPORTS_PAGESIZE']) ?? 0;
  return size >= 1 ? Math.trunc(size) : PAGE_SIZE;
}

const hasValue = (word: Word): boolean => word !== undefined && word !== null && word !== '' && word !== 0;

/** Puts the words into a path or query. "{rows=pageSize}" stands for the rows of a page. */
export function fillIn(path: string, words: Words): string {
  return path.replace(/\{(\w+)(?:=([^}]*))?\}/g, (_, name: string, own?: string) => {
    const word = words[name];
    if (own === undefined || hasValue(word)) return encodeURIComponent(word ?? '');
    return own === 'pageSize' ? String(contentPageSize()) : own;
  });
}

/**
 * The content of a vendor's answer. A request that fails rejects, and its error tells the query and the status:
 * never the address, which holds the key.
 */
export async function readContent(name: string, base: string | undefined, rest: string): Promise<unknown> {
  if (!base) throw new Error(`${name}: no content service`);
  const answer = await device.get(base + rest, LIMIT_MS);
  if (!answer) throw new Error(`${name}: no answer`);
  if (answer.status < 200 || answer.status > 299) throw new Error(`${name}: status ${answer.status}`);
  if (typeof answer.content !== 'object' || !answer.content) throw new Error(`${name}: no record`);
  return answer.content;
}

const isRecord = (value: unknown): value is ContentRecord => typeof value === 'object' && value !== null;

/** Where a list has one row the vendors send the row itself. */
export function rowsOf(value: unknown): ContentRecord[] {
  if (Array.isArray(value)) return value.filter(isRecord);
  return isRecord(value) ? [value] : [];
}

type Client<Paths, Members> = {
  readonly [Query in keyof Paths]: (
    ...given: Given<Paths[Query] & string>
  ) => Promise<RowIn<Members, Query>[]>;
};

/** A client with a method for each query of a table. `Paths` tells what has to be given to each. */
export const clientOf = <Paths, Members>(
  queries: Readonly<Record<keyof Paths, unknown>>,
  ask: (name: keyof Paths, words?: Words) => Promise<ContentRecord[]>,
): Client<Paths, Members> =>
  Object.fromEntries(
    Object.keys(queries).map((name) => [name, (words?: Words) => ask(name as keyof Paths, words)]),
  ) as unknown as Client<Paths, Members>;
