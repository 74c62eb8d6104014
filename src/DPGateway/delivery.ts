import { duringSession } from '../Common/atSessionEnd';
import { Constants } from '../Common/constants';
import { Global } from '../Common/Global';
import type { SegmentId } from '../Common/segments';
import { callServiceWithJson } from '../Common/service';
import type { ScreenScope } from '../framework/types';
import { shownQuantity } from '../Trading/exchange/lotSizes';
import type { Id } from '../Trading/scrips/scrip';
import { depositoryAccounts, isUsable } from './accounts';
import { CheckForEDISFlag, type DepositoryAccount, FindDPAndClientID } from './edis';
import { afterNotes, isNoteOpen, noteShares, refusalOf, whyNotNoted } from './notes';
import { ReleasedShares } from './releasedShares';
import {
  type Asked,
  approvedIn,
  askShares,
  type Delivery,
  type EDISSummaryReply,
  leftIn,
  sameShare,
  UNREADABLE,
} from './shares';
import { type ChosenRow, fn_EDISRequestSummaryViewModel, type Ordered } from './summary';
import { type Answer, type AuthorisedShares, DepositoryVisit, type PageTerms } from './visit';

/** What the depository has said to one delivery, as it is kept with the order. */
export interface EDISReqRes {
  eDISReqId: Id;
  sISINCode: string;
  sDepository: string;
  sDPId: Id;
  sMktsegId: Id<SegmentId>;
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
  unread: 'The answer of your depository could not be read.',
  unopened: 'The page of your depository could not be opened.',
};

/** He may order so many at once, and need not ask for them again. */
function partly(given: number, wanted: number, free: number): string {
  const [some, all, most] = [given, wanted, free].map((quantity) => shownQuantity(quantity, false));
  return `Your depository has authorised only ${some} of ${all}. Up to ${most} can go now.`;
}

/**
 * Whatever a client without power of attorney sells from his account comes by here first, and what he converts
 * into a sale. The attempt is his, not that of a screen: it outlives a renewal of his session, and ends with him.
 */
export class DeliveryAttempt {
  private readonly client = Global.User;
  private readonly released = ReleasedShares.ofClient();
  private visit: DepositoryVisit | undefined;
  private isLeft = false;
  /** The last one of the depository. */
  private answer: Answer = { said: 'nothing' };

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
    const asked = await this.askBroker(account);
    if (!asked || this.isOver) return this.underNumber(await this.numberOfFree());
    if ('refusal' in asked) return stopped(asked.refusal);
    const { summary, ...shares } = asked;
    return account.Depository === Constants.C_S_EDIS_ODRREQ_DEPOSITORY_CDSL
      ? this.chooseShares({ ...account, ...shares }, summary)
      : this.askDepository({ ...account, ...shares });
  }

  private askBroker(account: DepositoryAccount): Promise<Asked> {
    const summaryOf = (asked: Asked) => (asked && 'summary' in asked ? asked.summary : undefined);
    return afterNotes(() => askShares(this.delivery, account), summaryOf);
  }

  /** What it blocks stays blocked under its number, whatever becomes of this delivery. */
  private async askDepository(account: NamedAccount): Promise<DeliveryEnding> {
    const { ISIN, QuantityToHold } = account;
    const { quantity, ahead = 0 } = this.delivery;
    const known = quantity + ahead - QuantityToHold;
    const answer = await this.open(account);
    const [given] = authorisedIn(answer);
    const word = given && this.recordOf(account, given, given.Quantity, QuantityToHold);
    if (word) this.released.block(word);
    if (given && given.Quantity >= QuantityToHold) return this.underNumber(word);
    // he may have closed the page after its yes, which the broker has heard
    if (!this.isOver && answer.said !== 'unopened' && !(await this.askBroker(account)))
      return this.underNumber(await this.numberOfFree());
    const last = answer.said === 'no' && this.released.lastNumberFor(ISIN, QuantityToHold, known);
    if (last) return this.underNumber(last);
    if (given && given.Quantity > 0)
      return stopped(partly(given.Quantity, QuantityToHold, this.released.mostFree(ISIN)));
    return stopped(ANSWERS[answer.said === 'yes' ? 'no' : answer.said]);
  }

  private async numberOfFree(): Promise<EDISReqRes | undefined> {
    const { orderSegment: MktSegId, token: Token, quantity } = this.delivery;
    await this.released.meet({ MktSegId, Token });
    const word = this.released.numberFor({ MktSegId, Token }, quantity);
    if (!word && !this.isOver) this.released.doubt({ MktSegId, Token });
    return word;
  }

  private underNumber(word: EDISReqRes | undefined): DeliveryEnding {
    return word ? { end: 'free', EDISReqRes: word } : FREE;
  }

  private open(account: DepositoryAccount, shares?: PageTerms['shares']): Promise<Answer> {
    const { exchange, instrument, pageSegment: segment } = this.delivery;
    this.visit = new DepositoryVisit(account, { exchange, instrument, segment, shares });
    return this.visit.answer();
  }

  /** He may authorise more than this order needs: his next ones then go out without a question. */
  private async chooseShares(account: NamedAccount, first: EDISSummaryReply): Promise<DeliveryEnding> {
    const { ISIN } = account;
    if (!first.DPQtyTable) return stopped(UNREADABLE);
    // nothing lies there that a yes could let go: whether the rest may be sold, the broker says
    if (leftIn(first, ISIN) === 0) return FREE;
    if (isNoteOpen(ISIN)) return stopped(whyNotNoted(ISIN));
    const order: Ordered = { ISIN, quantity: this.delivery.quantity };
    let ending = stopped();
    let visiting: Promise<void> | undefined;
    let isCancelled = false;
    const summary = new fn_EDISRequestSummaryViewModel({
      order,
      changed: () => this.scope.refresh(),
      authorise: (rows) => {
        visiting = this.authorise(account, rows, order, summary).then((outcome) => {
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
    summary.note = refusalOf(ISIN) ?? '';
    summary.BindRequestSummaryData(first);
    await this.scope.OpenCDSLSummaryModal?.(summary);
    // a renewed session takes the summary away, and the depository's page still stands
    await visiting;
    return isCancelled && ending.end === 'stopped' ? stopped() : ending;
  }

  private async authorise(
    account: NamedAccount,
    rows: readonly ChosenRow[],
    order: Ordered,
    summary: fn_EDISRequestSummaryViewModel,
  ): Promise<DeliveryEnding> {
    const { ISIN } = order;
    const isOwn = ({ sISINCode }: { sISINCode: string }) => sameShare(sISINCode, ISIN);
    const { least, ApprovedQuantity: before, TotalFreeQty } = rows.find(isOwn)!;
    // a yes that the broker has not heard of is told again, not asked for again
    const unasked = rows.filter(({ sISINCode }) => !isNoteOpen(sISINCode));
    const isHeard = unasked.some(isOwn);
    if (isHeard) this.answer = await this.open(account, unasked);
    const { answer } = this;
    const authorised = authorisedIn(answer);
    const own = authorised.find(isOwn);
    const isNoted =
      isHeard && authorised.length > 0 && (await duringSession(noteShares(authorised, rows))) === true;
    const free: DeliveryEnding = own
      ? { end: 'free', EDISReqRes: this.recordOf(account, own, TotalFreeQty, own.Quantity) }
      : FREE;
    const isEnough = own !== undefined && own.Quantity >= least;
    if (isNoted && isEnough) return free;

    const failed = answer.said === 'yes' ? 'scrip transaction failed.' : ANSWERS[answer.said];
    const reason = () => (own && !isNoted ? whyNotNoted(ISIN) : failed);
    if (this.isOver || answer.said === 'unopened') return stopped(reason());
    // nothing is authorised a second time before the broker has said what he knows
    const asked = await duringSession(this.askBroker(account));
    if (this.client !== Global.User) return stopped(reason());
    if (!asked) return free;
    const now = 'summary' in asked ? asked.summary : undefined;
    const isKnown = isNoted || (own && now && approvedIn(now, ISIN) >= before + own.Quantity);
    if (isKnown && isEnough) return free;
    if (isKnown && own) order.quantity -= own.Quantity;
    if (now) summary.BindRequestSummaryData(now);
    if (!isKnown) return stopped(reason());
    return stopped(own ? partly(own.Quantity, least, this.delivery.quantity - order.quantity) : failed);
  }

  private recordOf(account: NamedAccount, given: AuthorisedShares, available: Id, approved: Id): EDISReqRes {
    const { ClientBenfId, Depository, ISIN } = account;
    return {
      eDISReqId: given.reference,
      sISINCode: ISIN,
      sDepository: Depository,
      sDPId: FindDPAndClientID(ClientBenfId, Depository)[0],
      sMktsegId: this.delivery.orderSegment,
      sToken: this.delivery.token,
      nTotalAvailableQty: available,
      nApprovedFreeQty: approved,
    };
  }
}

type NamedAccount = DepositoryAccount & { QuantityToHold: number };

const authorisedIn = (answer: Answer): readonly AuthorisedShares[] =>
  answer.said === 'yes' ? answer.authorised : [];
