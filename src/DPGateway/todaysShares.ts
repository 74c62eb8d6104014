import { Constants } from '../Common/constants';
import { Global } from '../Common/Global';
import { callService } from '../Common/service';
import { depositoryAccounts, isUsable } from './accounts';
import { type CashSegment, cashSegment } from './cashSegment';
import { ANSWERS, AUTHORISED } from './delivery';
import { CreateReqDPBankClntBenefList, type DepositoryAccount } from './edis';
import { afterNotes, isNoteOpen, NOT_NOTED, noteShares, refusalOf, whyNotNoted } from './notes';
import { type EDISSummaryReply, summaryIn } from './shares';
import { type ChosenRow, fn_EDISRequestSummaryViewModel } from './summary';
import { DepositoryVisit } from './visit';

const NOTHING: EDISSummaryReply = {};
const PARTLY = 'Your depository has not authorised all that you asked for. What is left is listed below.';

/** Shares that the client authorises for the day before he sells any: one visit to his depository, not one an order. */
export class TodaysShares {
  readonly summary: fn_EDISRequestSummaryViewModel;
  private readonly client = Global.User;
  private account: DepositoryAccount | undefined;
  private place: CashSegment | undefined;
  private visit: DepositoryVisit | undefined;
  private newest = 0;
  private isGone = false;
  /** Of the screen that shows them now. */
  changed = (): void => {};

  constructor() {
    this.summary = new fn_EDISRequestSummaryViewModel({
      changed: () => this.changed(),
      authorise: (chosen) => this.authorise(chosen),
    });
  }

  /** What the client has asked his depository for brings the next rows by itself. */
  async load(): Promise<void> {
    if (!this.summary.isUnderWay) await this.renew();
  }

  /** Rows that are there stay until newer ones have come. */
  private async renew(): Promise<void> {
    const load = ++this.newest;
    const { summary } = this;
    if (summary.state === 'failed') summary.state = 'loading';
    const reply = await afterNotes(
      () => this.ask(),
      (summary) => summary,
    );
    if (load !== this.newest) return;
    if (reply) summary.BindRequestSummaryData(reply);
    else summary.state = 'failed';
    this.changed();
  }

  /** An answer that has come is still told to the broker. */
  leave(): void {
    this.isGone = true;
    this.visit?.close();
  }

  /** Nothing without an answer. */
  private async ask(): Promise<EDISSummaryReply | undefined> {
    const [accounts, place] = await Promise.all([depositoryAccounts(), cashSegment()]);
    if (!accounts) return undefined;
    this.account = accounts.find(isUsable);
    this.place = place;
    if (this.account?.Depository !== Constants.C_S_EDIS_ODRREQ_DEPOSITORY_CDSL) return NOTHING;
    if (!place) {
      this.summary.note = 'No EQ segment allowed';
      return NOTHING;
    }
    const segment = place.segment === Constants.C_V_COMBINED_CASH ? place.segment : -1;
    const request = CreateReqDPBankClntBenefList(0, segment, -1, this.account.Depository, '');
    const address = `${request}/${Global.User.QCToken}`;
    const answer = await callService(Global.URL_TRADINGWCF, 'FetchEDISRequestSummary', address);
    return answer.outcome === 'reply' ? (summaryIn(answer.reply) ?? NOTHING) : undefined;
  }

  private async authorise(shares: readonly ChosenRow[]): Promise<void> {
    const { account, place, summary } = this;
    if (!account || !place) return;
    // a yes that the broker has not heard of is told again, not asked for again
    const open = shares.find(({ sISINCode }) => isNoteOpen(sISINCode));
    if (open) {
      await this.renew();
      summary.note = isNoteOpen(open.sISINCode) ? NOT_NOTED : (refusalOf(open.sISINCode) ?? '');
      return;
    }
    const { exchange, segment } = place;
    this.visit = new DepositoryVisit(account, { exchange, segment, instrument: 'Equity', shares });
    const answer = await this.visit.answer();
    const authorised = answer.said === 'yes' ? answer.authorised : [];
    const isNoted = authorised.length > 0 && (await noteShares(authorised, shares));
    if (this.isGone) {
      if (authorised.length > 0 && this.client === Global.User)
        Global.ToastMessage.showToastMessage(isNoted ? AUTHORISED : whyNotNoted(authorised[0]!.sISINCode));
      return;
    }
    // who has closed the page after its yes sees it here
    await this.renew();
    const isKnown = authorised.every(({ sISINCode, Quantity }) => {
      const before = shares.find((row) => row.sISINCode === sISINCode)?.ApprovedQuantity ?? 0;
      return summary.approved(sISINCode) >= before + Quantity;
    });
    const isWhole = shares.every(({ sISINCode, nEDISQty }) =>
      authorised.some((row) => row.sISINCode === sISINCode && row.Quantity >= Number(nEDISQty)),
    );
    if (authorised.length === 0) summary.note = ANSWERS[answer.said === 'yes' ? 'no' : answer.said];
    else if (!isNoted && !isKnown) summary.note = whyNotNoted(authorised[0]!.sISINCode);
    else if (!isWhole) summary.note = PARTLY;
  }
}
