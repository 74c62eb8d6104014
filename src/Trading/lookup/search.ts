import { formatDate, inIndia } from '../../Common/dates';
import { logFailure } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { sameId } from '../../Common/numbers';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { fn_Scrip } from '../scrips/scrip';
import { readFoundScrip } from './foundScrip';

/** What is searched: the broker's names for a segment and a market. */
export interface SearchPlace {
  segment: string;
  market: 'CASH' | 'FUTURE' | 'OPTION';
}

/** All futures or options of one symbol in one segment. */
export interface ContractGroup {
  /** The first of them. */
  scripObj: fn_Scrip;
  Items: fn_Scrip[];
}

export type SearchState = 'idle' | 'loading' | 'shown' | 'failed';

const today = () => formatDate(inIndia(), 'dd-mm-yyyy');

const SHORTEST = 2;
/** Within which the rows that a phone can show at once are on the screen; the others follow. */
const REST_AFTER_MS = 100;
const READ_AT_ONCE = 200;

/**
 * The server is asked once, with the first letters; what is typed after them narrows its answer here. Text that
 * does not hold those letters is another question.
 */
export class ContractSearch {
  state: SearchState = 'idle';
  /** Of the text as it stands. */
  rows: readonly fn_Scrip[] = [];
  groups: readonly ContractGroup[] = [];

  private text = '';
  private asked = '';
  private found: fn_Scrip[] = [];
  /** Tells the answer to this question from all others. */
  private id = 0;
  private rest: ReturnType<typeof setTimeout> | undefined;
  private day = today();

  constructor(
    private place: SearchPlace,
    private readonly changed: () => void,
  ) {}

  in(place: SearchPlace): void {
    this.place = place;
    this.close();
  }

  /** `text` as the client has typed it so far. */
  find(text: string): void {
    this.text = text.trim().toUpperCase();
    if (this.text.length < SHORTEST) this.close();
    else if (this.state === 'idle' || this.state === 'failed' || !this.text.includes(this.asked)) this.ask();
    else this.narrow();
  }

  /** An answer of yesterday. */
  get isOld(): boolean {
    return this.asked !== '' && this.state !== 'idle' && this.day !== today();
  }

  /** More rows of the same answer follow. */
  get isReading(): boolean {
    return this.rest !== undefined;
  }

  close(): void {
    this.id++;
    clearTimeout(this.rest);
    this.rest = undefined;
    this.state = 'idle';
    this.show([]);
  }

  ask(): void {
    this.close();
    this.state = 'loading';
    this.asked = this.text;
    this.day = today();
    const { id } = this;
    askServer((answer) => this.take(id, answer), id, this.asked, this.place);
  }

  private take(id: number, answer: string | undefined): void {
    if (id !== this.id) return;
    const [echo, first, second] = answer?.split('$') ?? [];
    if (first === undefined || !sameId(echo, id)) this.state = 'failed';
    else {
      this.state = 'shown';
      // the rows that stand last in the answer are those that are shown at once
      const isSplit = second !== undefined && first.trim() !== '';
      this.show(readRows((isSplit ? second : first).split('#')));
      if (isSplit) this.rest = setTimeout(() => this.append(first.split('#')), REST_AFTER_MS);
    }
    this.changed();
  }

  /** There may be thousands: the client goes on typing and scrolling while they are read. */
  private append(records: readonly string[], read: readonly fn_Scrip[] = []): void {
    const all = [...read, ...readRows(records.slice(0, READ_AT_ONCE))];
    const rest = records.slice(READ_AT_ONCE);
    if (rest.length > 0) {
      this.rest = setTimeout(() => this.append(rest, all));
      return;
    }
    this.rest = undefined;
    this.show([...this.found, ...all]);
    this.changed();
  }

  private show(found: fn_Scrip[]): void {
    this.found = found;
    this.narrow();
  }

  private narrow(): void {
    const { text } = this;
    this.rows = this.found.filter(
      ({ Symbol: symbol, SecurityDesc }) =>
        symbol.toUpperCase().includes(text) || SecurityDesc.toUpperCase().includes(text),
    );
    this.groups = this.place.market === 'CASH' ? [] : groupsOf(this.rows);
  }
}

function askServer(
  take: (answer: string | undefined) => void,
  id: number,
  text: string,
  { segment, market }: SearchPlace,
): void {
  const { MarketDataService: service } = ScenaGlobal;
  const isClient = Global.User.QCToken !== '';
  const ask = isClient ? service.loadSymbolLookUpData : service.loadZorvaSymbolLookUpData;
  void ask(take, id, text, segment, market);
}

/** All shares that are found by a text, at once; none without an answer. */
export async function findShares(text: string): Promise<fn_Scrip[]> {
  const answer = await new Promise<string | undefined>((take) =>
    askServer(take, 1, text.toUpperCase(), { segment: 'EQUITY', market: 'CASH' }),
  );
  const [, ...blocks] = answer?.split('$') ?? [];
  return readRows(blocks.flatMap((block) => block.split('#')));
}

/** One that cannot be read costs only itself. */
function readRows(records: readonly string[]): fn_Scrip[] {
  let unread = 0;
  const rows = records.flatMap((record) => {
    if (record.trim() === '') return [];
    try {
      return [readFoundScrip(record)];
    } catch {
      unread++;
      return [];
    }
  });
  if (unread > 0) logFailure('ResponsecallBack', 'tr_SymbolLookup', `${unread} rows cannot be read`);
  return rows;
}

function groupsOf(rows: readonly fn_Scrip[]): ContractGroup[] {
  const groups = new Map<string, ContractGroup>();
  for (const scrip of rows) {
    const key = `${scrip.ScripDet.MktSegId}/${scrip.Symbol}`;
    const group = groups.get(key);
    if (group) group.Items.push(scrip);
    else groups.set(key, { scripObj: scrip, Items: [scrip] });
  }
  return [...groups.values()];
}
