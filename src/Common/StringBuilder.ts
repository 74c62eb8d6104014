// No screen uses this yet: requests whose text is put together piece by piece.
export type Appendable = string | number | boolean | null | undefined | fn_StringBuilder;

/** Collects the pieces of a request text and joins them once. */
export class fn_StringBuilder {
  private pieces: string[] = [];

  /** Empty text and nothing are ignored; numbers and flags go in as their text form. */
  Append(value: Appendable): void {
    if (value === null || value === undefined || value === '') return;
    switch (typeof value) {
      case 'string':
        this.pieces.push(value);
        return;
      case 'number':
      case 'boolean':
        this.pieces.push(String(value));
        return;
      default:
        if (!(value instanceof fn_StringBuilder)) throw new Error('Unexpected object type');
        this.Append(value.toString());
    }
  }

  appendLine(value?: Appendable): void {
    this.Append(value);
    this.pieces.push('\n');
  }

  clear(): void {
    this.pieces = [];
  }

  isEmpty(): boolean {
    return this.pieces.length === 0;
  }

  toString(): string {
    return this.pieces.join('');
  }
}
