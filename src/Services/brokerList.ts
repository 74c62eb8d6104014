import type { ServiceResponse } from '../Common/service';

type Request = (replied: (reply: ServiceResponse) => void, failed: () => void) => void;

/** A list that the broker maintains, fetched once a run: "$" joins its records, "|" their fields. */
export class BrokerList<Row> {
  /** Nothing until they have come. */
  result: readonly Row[] | undefined;
  isLoading = false;
  /** The broker has none. */
  isEmpty = false;

  constructor(
    /** What has come in this run. */
    private readonly known: Row[],
    private readonly read: (fields: string[]) => Row,
    private readonly request: Request,
  ) {}

  /** `done` runs when the list is there, or cannot be had. */
  load(done: () => void): void {
    if (this.known.length > 0) {
      this.result = this.known;
      done();
      return;
    }
    const end = () => {
      this.isLoading = false;
      done();
    };
    this.isLoading = true;
    this.isEmpty = false;
    this.request((reply) => {
      this.take(reply);
      end();
    }, end);
  }

  protected take({ ResponseString }: ServiceResponse): void {
    const text = ResponseString ?? '';
    const records = text.split('$').filter((record) => record.includes('|'));
    // a text without records is a refusal
    this.isEmpty = text.replaceAll('$', '').trim() === '';
    if (records.length === 0) return;
    this.known.splice(0, Number.POSITIVE_INFINITY, ...records.map((record) => this.read(record.split('|'))));
    this.result = this.known;
  }
}
