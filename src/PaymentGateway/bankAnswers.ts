import { askGateway, clientHead } from './gateway';

/** As the bank tells them; texts of the server. */
export interface BankBalance {
  BlockedAmount: string;
  AvailableAmount: string;
  LedgerBalance: string;
  ReleasableAmount: string;
}

/** What the client's bank says of the account that he has chosen. */
export class AccountBalance {
  figures: BankBalance | undefined;
  /** That it is asked, or why there are no figures. */
  note = '';
  private questions = 0;

  constructor(private readonly changed: () => void) {}

  clear(): void {
    this.questions++;
    this.figures = undefined;
    this.note = '';
  }

  async ask(product: number | string, bank: string, account: string): Promise<void> {
    this.clear();
    const question = this.questions;
    this.note = 'Asking your bank …';
    const reply = await askGateway('GetBalanceForSelectedProduct', [...clientHead(), product, bank, account]);
    if (question !== this.questions) return;
    if (reply?.ResponseStatus) {
      const [BlockedAmount = '', AvailableAmount = '', LedgerBalance = '', ReleasableAmount = ''] =
        reply.ResponseString.split('|');
      this.figures = { BlockedAmount, AvailableAmount, LedgerBalance, ReleasableAmount };
    }
    this.note = this.figures ? '' : reply?.ResponseString || 'Your bank gives no answer';
    this.changed();
  }
}

interface CodeAnswer {
  bank: string;
  code: string;
  isAsked: boolean;
  refusal: string;
}

/** The broker's code at a bank, which some banks want with a payment. It belongs to its bank alone. */
export class BrokerCode {
  private answer: CodeAnswer | undefined;

  constructor(private readonly changed: () => void) {}

  of(bank: string | undefined): CodeAnswer | undefined {
    return this.answer?.bank === bank ? this.answer : undefined;
  }

  async ask(bank: string): Promise<void> {
    const asked = { bank, code: this.of(bank)?.code ?? '', isAsked: true, refusal: '' };
    this.answer = asked;
    const reply = await askGateway('GetBrokerCode', [...clientHead(), bank]);
    asked.isAsked = false;
    if (reply?.ResponseStatus) asked.code = reply.ResponseString;
    else asked.refusal = reply?.ResponseString ?? '';
    this.changed();
  }
}
