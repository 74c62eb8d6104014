/** Reading tag=value messages: fields are joined by "|", the parts of one record by "$". */

const TAGS = 1024;
const ZERO = 48;
const NINE = 57;
const EQUALS = 61;

/**
 * The fields of one text by tag. The last field of a tag counts, and its value ends at a second "=".
 * One table is read again for each message, so that a quote at market speed makes nothing but its values.
 */
export class TagTable {
  private text = '';
  private readonly starts = new Int32Array(TAGS);
  private readonly ends = new Int32Array(TAGS);
  private readonly fieldEnds = new Int32Array(TAGS);
  private readonly readings = new Int32Array(TAGS);
  private reading = 0;

  read(text: string, separator: '|' | '$' = '|', start = 0, end = text.length): this {
    this.text = text;
    this.reading++;
    const separatorCode = separator.charCodeAt(0);
    for (let position = start; position < end; position++) {
      let tag = 0;
      let code = text.charCodeAt(position);
      while (code >= ZERO && code <= NINE) {
        tag = tag * 10 + code - ZERO;
        code = text.charCodeAt(++position);
      }
      const known = code === EQUALS && tag < TAGS && position < end;
      const valueStart = position + 1;
      let valueEnd = 0;
      for (; position < end; position++) {
        code = text.charCodeAt(position);
        if (code === separatorCode) break;
        if (code === EQUALS && position >= valueStart && valueEnd === 0) valueEnd = position;
      }
      if (!known) continue;
      this.starts[tag] = valueStart;
      this.ends[tag] = valueEnd || position;
      this.fieldEnds[tag] = position;
      this.readings[tag] = this.reading;
    }
    return this;
  }

  has(tag: number): boolean {
    return this.readings[tag] === this.reading;
  }

  /** Empty for a tag that is not there. */
  value(tag: number): string {
    return this.has(tag) ? this.text.slice(this.starts[tag], this.ends[tag]) : '';
  }

  /** The same for a record that stays: a part of a text keeps the whole text in memory, here a frame's. */
  keptValue(tag: number): string {
    return this.has(tag) ? ` ${this.value(tag)}`.slice(1) : '';
  }

  /** "19=price = 0": the value with every "=" that it holds. */
  wholeField(tag: number): string {
    return `${tag}=${this.has(tag) ? this.text.slice(this.starts[tag], this.fieldEnds[tag]) : ''}`;
  }

  /** The number at the start of the value; NaN when there is none. */
  number(tag: number): number {
    if (!this.has(tag)) return Number.NaN;
    const start = this.starts[tag]!;
    const end = this.ends[tag]!;
    let whole = 0;
    for (let position = start; position < end; position++) {
      const code = this.text.charCodeAt(position);
      if (code < ZERO || code > NINE) return finite(Number.parseFloat(this.text.slice(start, end)));
      whole = whole * 10 + code - ZERO;
    }
    return end > start ? finite(whole) : Number.NaN;
  }

  whole(tag: number): number {
    return Math.trunc(this.number(tag));
  }
}

function finite(number: number): number {
  return Number.isFinite(number) ? number : Number.NaN;
}

const patterns = new Map<string, RegExp>();

/** The first value of a tag, up to the next "|", wherever in the text the tag stands. */
export function FindValue(text: string, tag: string | number): string {
  return fieldValue(text, String(tag).replaceAll(' ', ''));
}

/** The same for any name of a field, exactly as it is written. */
export function fieldValue(text: string, name: string): string {
  let pattern = patterns.get(name);
  if (!pattern) {
    pattern = new RegExp(`[^0-9]${name} *= *([^|]*)`);
    patterns.set(name, pattern);
  }
  const value = pattern.exec(`|${text}`)?.[1] ?? '';
  return value === 'undefined' ? '' : value;
}

export function RemoveFieldDelimiter(text: string): string {
  return text.endsWith('|') ? text.slice(0, -1) : text;
}

/** The answers of one reply, joined by "#"; empty ones are left out. */
export function eachAnswer(reply: string, visit: (answer: string) => void): void {
  let start = 0;
  while (start < reply.length) {
    const hash = reply.indexOf('#', start);
    const end = hash < 0 ? reply.length : hash;
    if (end > start) visit(reply.slice(start, end));
    start = end + 1;
  }
}
