import type { Call, Reply } from './types';

/** What a service does with a request that it has had already: most know none. */
export type CopyTreatment = 'refused' | 'answered' | 'taken';

/** They move money or shares, and have no number of their own. Of a conversion the gateway may not look at it. */
const MOVES = new Set([
  ...['TBABOBTransaction', 'SubmitFundWithdrawalRequest', 'SubmitFundWithdrawalCancellationRequest'],
  ...['SubmitFundAllocationProductRequest', 'SubmitFundAllocationPeriodicityRequest'],
  ...['ProcessDPHoldRequest', 'ProcessDPReleaseRequest', 'UpdateEDISDPHolding'],
  ...['SaveEQSIPOrderDetails', 'ModifyOrderStatus'],
]);
const CONVERSION = '250';

/** A browser sends it at once. What a client asks for again a while later he means. */
const COPY_MS = 3000;

const isMove = ({ method, fields }: Call) => MOVES.has(method) || fields['64'] === CONVERSION;

/** Browsers send a request again when its connection breaks before an answer, and cannot be told not to. */
export class Copies {
  private are: CopyTreatment = 'refused';
  private taken = new Map<string, Promise<Reply>>();

  /** From now on. */
  treat(are: CopyTreatment): void {
    this.are = are;
    this.taken = new Map();
  }

  /** Nothing for a copy that is refused. */
  async once(call: Call, carryOut: () => Reply | Promise<Reply>): Promise<Reply | undefined> {
    if (!isMove(call) || this.are === 'taken') return carryOut();
    const { taken } = this;
    const key = `${call.method} ${call.body}`;
    const first = taken.get(key);
    if (first) return this.are === 'answered' ? first : undefined;
    const answer = Promise.resolve(carryOut());
    taken.set(key, answer);
    const { ResponseStatus } = await answer;
    // what was refused may be asked for again
    setTimeout(() => taken.delete(key), ResponseStatus ? COPY_MS : 0).unref();
    return answer;
  }
}
