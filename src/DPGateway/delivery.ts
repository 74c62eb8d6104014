import { Constants } from '../Common/constants';
import { Global } from '../Common/Global';
import { numberOr } from '../Common/numbers';
import { callServiceWithJson } from '../Common/service';
import type { ScreenScope } from '../framework/types';
import { CheckForEDISFlag, type DepositoryAccount, FindDPAndClientID } from '../Trading/helpers/edis';
import type { Id } from '../Trading/helpers/scrip';
import { depositoryAccounts, isUsable } from './accounts';
import { askShares, type Delivery, type EDISSummaryReply, isCovered, noteShares, sameShare } from './shares';
import { type ChosenRow, fn_EDISRequestSummaryViewModel } from './summary';
import { type Answer, type AuthorisedShares, DepositoryVisit, type PageTerms } from './visit';

/** What the depository has said to one delivery, as it is kept with the order. */
export interface EDISReqRes {
  eDISReqId: Id;
  sISINCode: string;
  sDepository: string;
  sDPId: Id;
  sMktsegId: Id;
  sToken: Id;
  nTotalAvailableQty: Id;
  nApprovedFreeQty: Id;
}

/**
 * "free": nothing stands between the delivery and its exchange any more, with the depository's word where it was
 * asked. Of what was stopped the client reads why, unless he has stopped it himself.
 */
export type DeliveryEnding = { end: 'free'; EDISReqRes?: EDISReqRes } | { end: 'stopped'; reason: string };

/** A screen that can show the summary over itself; settles when it is closed. */
export interface DeliveryScope extends ScreenScope {
  OpenCDSLSummaryModal?(summary: fn_EDISRequestSummaryViewModel): Promise<void>;
}

/**
 * Of how many shares the depository has to be asked; nothing when nobody can say. The client's accounts may be
 * unknown for a while, and that is no leave to sell.
 */
export async function sharesToAuthorise(
  ...order: Parameters<typeof CheckForEDISFlag>
): Promise<number | undefined> {
  if (Global.User.UserPOA) return 0;
  if (!(await depositoryAccounts())) return undefined;
  const [isNeeded, quantity] = CheckForEDISFlag(...order);
  return isNeeded ? quantity : 0;
}

/** Kept with what went out on it. */
export function keepWord(word: EDISReqRes, kind: string, quantity: unknown, orderNumber: unknown = 0): void {
  const { User } = Global;
  const record = {
    sUserCode: User.UserCode,
    sRequestType: kind,
    ...word,
    nOrderQty: quantity,
    nClientOrderNo: orderNumber,
    sProductCode: 'CALYRA Mobile',
    TemplateId: User.SITemplateId,
  };
  void callServiceWithJson(Global.URL_TRADINGWCF, 'InsertEDISReqResponse', JSON.stringify(record));
}

const FREE: DeliveryEnding = { end: 'free' };
const stopped = (reason = ''): DeliveryEnding => ({ end: 'stopped', reason });

export const UNKNOWN_ACCOUNT = 'Nobody could say whether your depository has to authorise this.';
export const AUTHORISED = 'Your depository has authorised the delivery for today.';

/** How an answer reads that is no yes. */
export const ANSWERS: Record<Exclude<Answer['said'], 'yes'>, string> = {
  no: 'Your depository has not authorised the delivery.',
  nothing: 'The page of your depository was closed before it had an answer.',
  unopened: 'The page of your depository could not be opened.',
};

/**
 * Whatever a client without power of attorney sells from his account comes by here first, and what he converts
 * into a sale. The attempt is his, not that of a screen: it outlives a renewal of his session, and ends with him.
 */
export class DeliveryAttempt {
  private readonly client = Global.User;
  private visit: DepositoryVisit | undefined;
  private isLeft = false;
  /** As many have to be authorised in all. */
  private needed = 0;

  constructor(
    private readonly delivery: Delivery,
    private readonly scope: DeliveryScope,
  ) {}

  async run(): Promise<DeliveryEnding> {
    const stay = this.scope.on('ScreenBeforeLeave', ({ from, to }) => {
      if (from !== to) this.leave();
    });
    const ending = await this.ask();
    stay();
    if (!this.isLeft && this.client === Global.User) return ending;
    // who has seen no page knows that he has only looked at a form
    if (!this.visit) return stopped();
    return ending.end === 'free' ? stopped(AUTHORISED) : ending;
  }

  /** An answer that has come is still told to the broker. */
  private leave(): void {
    this.isLeft = true;
    this.visit?.close();
  }

  private get isOver(): boolean {
    return this.isLeft || this.client !== Global.User;
  }

  private async ask(): Promise<DeliveryEnding> {
    const accounts = await depositoryAccounts();
    if (!accounts) return stopped(UNKNOWN_ACCOUNT);
    const account = accounts.find(isUsable);
    if (!account) return FREE;
    const { summary, refusal } = await askShares(this.delivery, account);
    if (refusal) return stopped(refusal);
    const wanted = summary?.DPDetails?.[0];
    if (!summary || !wanted || this.isOver) return FREE;
    const { ISIN, SecurityDescription } = wanted;
    const { quantity, together } = this.delivery;
    this.needed = quantity + (together?.get(ISIN) ?? 0);
    together?.set(ISIN, this.needed);
    // -1: as many as this question is about
    const isAll = Number(wanted.QuantityToHold) === -1;
    const QuantityToHold = isAll ? this.delivery.quantity : wanted.QuantityToHold;
    const named = { ...account, ISIN, SecurityDescription, QuantityToHold };
    return account.Depository === Constants.C_S_EDIS_ODRREQ_DEPOSITORY_CDSL
      ? this.chooseShares(named, summary)
      : this.askDepository(named);
  }

  private async askDepository(account: DepositoryAccount): Promise<DeliveryEnding> {
    const answer = await this.open(account);
    if (answer.said !== 'yes') return stopped(ANSWERS[answer.said]);
    const [given] = answer.authorised;
    return given && given.Quantity >= numberOr(account.QuantityToHold, this.delivery.quantity)
      ? { end: 'free', EDISReqRes: this.recordOf(account, given, given.Quantity) }
      : stopped(ANSWERS.no);
  }

  private open(account: DepositoryAccount, shares?: PageTerms['shares']): Promise<Answer> {
    const { exchange, instrument, pageSegment: segment } = this.delivery;
    this.visit = new DepositoryVisit(account, { exchange, instrument, segment, shares });
    return this.visit.answer();
  }

  /** He may authorise more than this order needs: his next ones then go out without a question. */
  private async chooseShares(account: DepositoryAccount, first: EDISSummaryReply): Promise<DeliveryEnding> {
    const { ISIN } = account;
    const quantity = this.needed;
    if (isCovered(first, ISIN, quantity)) return FREE;
    if (!first.DPQtyTable?.some(({ sISINCode }) => sameShare(sISINCode, ISIN)))
      return stopped('These shares do not lie in your depository account.');
    let ending = stopped();
    let visiting: Promise<void> | undefined;
    let isCancelled = false;
    const summary = new fn_EDISRequestSummaryViewModel({
      order: { ISIN, quantity },
      changed: () => this.scope.refresh(),
      authorise: (rows) => {
        visiting = this.authorise(account, rows, summary).then((outcome) => {
          ending = outcome;
          if (outcome.end === 'free') summary.close();
          else summary.note = outcome.reason;
        });
        return visiting;
      },
      cancelled: () => {
        isCancelled = true;
        this.visit?.close();
      },
    });
    summary.BindRequestSummaryData(first);
    await this.scope.OpenCDSLSummaryModal?.(summary);
    // a renewed session takes the summary away, and the depository's page still stands
    await visiting;
    return isCancelled && ending.end === 'stopped' ? stopped() : ending;
  }

  private async authorise(
    account: DepositoryAccount,
    rows: readonly ChosenRow[],
    summary: fn_EDISRequestSummaryViewModel,
  ): Promise<DeliveryEnding> {
    const answer = await this.open(account, rows);
    if (answer.said !== 'yes') return stopped(ANSWERS[answer.said]);
    const { authorised } = answer;
    const [own, ordered] = [authorised, rows].map((list) =>
      list.find(({ sISINCode }) => sameShare(sISINCode, account.ISIN)),
    ) as [AuthorisedShares | undefined, ChosenRow | undefined];
    const free: DeliveryEnding = own
      ? { end: 'free', EDISReqRes: this.recordOf(account, own, ordered?.TotalFreeQty ?? '') }
      : FREE;
    const isNoted = authorised.length > 0 && (await noteShares(authorised));
    if (isNoted && own && own.Quantity >= (ordered?.least ?? 0)) return free;

    // nothing is authorised a second time before the broker has said what he knows
    const { summary: now, refusal } = await askShares(this.delivery, account);
    if (!refusal && (!now || isCovered(now, account.ISIN, this.needed))) return free;
    if (now) summary.BindRequestSummaryData(now);
    return stopped(isNoted || authorised.length === 0 ? 'scrip transaction failed.' : NOT_NOTED);
  }

  private recordOf(account: DepositoryAccount, given: AuthorisedShares, available: Id): EDISReqRes {
    const { ClientBenfId, Depository } = account;
    return {
      eDISReqId: given.reference,
      sISINCode: account.ISIN,
      sDepository: Depository,
      sDPId: FindDPAndClientID(ClientBenfId, Depository)[0],
      sMktsegId: this.delivery.orderSegment,
      sToken: this.delivery.token,
      nTotalAvailableQty: available,
      nApprovedFreeQty: given.Quantity,
    };
  }
}

export const NOT_NOTED =
  'Your depository has authorised the delivery, but the broker does not know of it yet.';
