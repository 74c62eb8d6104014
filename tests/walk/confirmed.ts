/*
 * Pairs each request that may move money with a tap by which a client agreed to it. A listener in
 * the page reports the button, the words in sight and their place; these are kept as consents, and
 * `check` seeks one whose button, question and figures suit the request under one of the `RULES`.
 * Consents, their use and requests that still wait are kept between calls. So `listen` has to come
 * before the pages load, `client` has to be current when a tap arrives, and a request that found
 * no consent is reported only by the next `check`.
 */
import type { BrowserContext } from 'playwright-core';
import type { Account, ReceivedCall, Scrip, World } from '../../practice/types';

/** A tap that may move money, with what the client had before his eyes at that moment. */
interface Consent {
  button: string;
  question: string;
  /** The dialog, or the screen, on which the button stands. */
  place: number;
  /** Who was logged in. */
  client: string | undefined;
  /**
   * When the report of the tap arrived here, by the clock of this process and not of the page.
   */
  at: number;
  used: number;
}

/**
 * A figure that is absent on either side is not compared.
 */
type Figures = Partial<Record<'side' | 'quantity' | 'price' | 'trigger' | 'amount', string | number>>;

/** Which tap lets which request go, and what both say. */
interface Rule {
  /** Of what moves, in the summary of a walk. */
  name: string;
  matches(call: ReceivedCall): boolean;
  button: RegExp;
  question?: RegExp;
  /** Requests that one tap may send: a question about several positions names their number. */
  most?(question: string): number;
  asked?(question: string): Figures;
  sent?(call: ReceivedCall, scrip?: Scrip): Figures;
}

const WAITS_MS = 5 * 60_000;
const DOUBLE_TAP_MS = 600;

/**
 * "1,250.50" becomes 1250.5. Missing or empty text stays undefined, so that callers can tell it
 * from zero.
 */
const figure = (text: string | undefined) => (text ? Number(text.replace(/[^\d.]/g, '')) : undefined);
const found = (question: string, pattern: RegExp) => figure(pattern.exec(question)?.[1]);
const side = (text: string | undefined) => (/sell/i.test(text ?? '') ? 'Sell' : 'Buy');

function orderAsked(question: string): Figures {
  const price = found(question, /Price ([\d,.]+)/);
  const trigger = found(question, /(?:Trigger price|SL trigger price) ([\d,.]+)/);
  // A price or trigger that is missing or zero is left out and so not compared. A missing quantity
  // becomes "none" instead, which equals no number and thus makes the request differ.
  return {
    side: side(/Confirm (buy|sell)/.exec(question)?.[1] ?? / (Buy|Sell) /.exec(question)?.[1]),
    ...(price && { price }),
    ...(trigger && { trigger }),
    quantity: found(question, /Quantity ([\d,]+)/) ?? 'none',
  };
}

const COVERED = ['B', 'MP'];

function orderSent({ fields }: ReceivedCall, scrip?: Scrip): Figures {
  // Prices travel as whole units of the scrip's `locator`: 125050 with a locator of 100 is 1250.5
  // rupees.
  const rupees = (tag: string) => Number(fields[tag]) / (scrip?.locator ?? 100);
  const isCovered = COVERED.includes(fields['368'] ?? '');
  return {
    side: fields['11'] === '2' ? 'Sell' : 'Buy',
    quantity: Number(fields['12']),
    // the price of a covered order is that of another leg
    ...(!isCovered && { price: rupees('14'), trigger: rupees('15') }),
  };
}

/**
 * If the question names no side and quantity, nothing is returned, and these are then not
 * compared.
 */
function rowAsked(question: string): Figures {
  const [, way, quantity] = /(?:^|\s)(Buy|Sell) ([\d,]+) /.exec(question) ?? [];
  return way ? { side: way, quantity: figure(quantity) ?? 'none' } : {};
}

const ORDERS = ['121', '421', '521'];
const isOrder =
  (kind: string) =>
  ({ method, fields }: ReceivedCall) =>
    method === 'ProcessCommRequest' && ORDERS.includes(fields['64'] ?? '') && fields['22'] === kind;
const isCall =
  (...names: string[]) =>
  ({ method }: ReceivedCall) =>
    names.includes(method);
const part = (at: number) => (call: ReceivedCall) => ({ amount: Number(call.text.split('|')[at]) });
const amountIn = (pattern: RegExp) => (question: string) => ({ amount: found(question, pattern) ?? 'none' });
const bankPage = 'GET /pages/PaymentGateway/ProcessSendData.aspx';

/**
 * One request can match several rules: an order of kind 1 suits both rules named "orders" and also
 * "closings". The button and the question of a consent decide which applies; for each consent they
 * are tried in the order of this list.
 */
const RULES: Rule[] = [
  {
    name: 'orders',
    matches: isOrder('1'),
    button: /^Confirm (buy|sell)$/,
    asked: orderAsked,
    sent: orderSent,
  },
  {
    name: 'orders',
    matches: isOrder('1'),
    button: /^Yes$/,
    question: /Do you want to place the order/,
    most: (question) => found(question, /Submit (\d+) orders?/) ?? 1,
  },
  {
    name: 'closings',
    matches: (call) => isOrder('1')(call) || isOrder('3')(call),
    button: /^YES$/,
    question: /close all \d+ trades/,
    // Each trade may take two requests, as this rule lets both kinds 1 and 3 through: "close all 4
    // trades" allows 8.
    most: (question) => 2 * (found(question, /close all (\d+) trades/) ?? 1),
  },
  { name: 'changes', matches: isOrder('2'), button: /^Confirm change$/, asked: orderAsked, sent: orderSent },
  {
    name: 'cancellations',
    matches: isOrder('3'),
    button: /^Yes$/,
    question: /Do you want to (Cancel|Exit|Withdraw) the order/,
    asked: rowAsked,
    sent: (call) => ({ side: orderSent(call).side, quantity: Number(call.fields['12']) }),
  },
  {
    name: 'conversions',
    matches: ({ method, fields }) => method === 'ProcessCommRequest' && fields['64'] === '250',
    button: /^Convert$/,
    // A question that gives a number for both exchanges, in either order, allows two requests.
    most: (question) => (/NSE \d+ BSE \d+|BSE \d+ NSE \d+/.test(question) ? 2 : 1),
  },
  {
    name: 'conversions',
    matches: ({ method, fields }) => method === 'ProcessCommRequest' && fields['64'] === '250',
    button: /^Yes$/,
    question: /Convert Position option/,
    asked: (question) => ({ quantity: found(question, /open position of ([\d,]+) Qty/) ?? 'none' }),
    sent: ({ fields }) => ({ quantity: Number(fields['12']) }),
  },
  {
    name: 'withdrawals',
    matches: isCall('SubmitFundWithdrawalRequest'),
    button: /^Yes$/,
    question: /Withdraw ₹/,
    asked: amountIn(/Withdraw ₹([\d,.]+)/),
    sent: part(11),
  },
  {
    name: 'moves between products',
    matches: isCall('SubmitFundAllocationProductRequest', 'SubmitFundAllocationPeriodicityRequest'),
    button: /^Move money$/,
    question: /Move from/,
    asked: amountIn(/Amount in rupees=([\d,.]+)/),
    sent: part(12),
  },
  {
    name: 'cancelled withdrawals',
    matches: isCall('SubmitFundWithdrawalCancellationRequest'),
    button: /^Yes$/,
    question: /cancel the withdrawal request/,
  },
  {
    name: 'direct debits',
    matches: isCall('TBABOBTransaction'),
    button: /^Yes$/,
    question: /(Pay|Release) ₹/,
    asked: amountIn(/(?:Pay|Release) ₹([\d,.]+)/),
    sent: part(8),
  },
  {
    name: 'payments',
    matches: isCall(bankPage),
    button: /^((Add|Hold|Release) money|Yes)$/,
    question: /Total amount ₹|Pay ₹/,
    asked: amountIn(/(?:Pay|Total amount) ₹([\d,.]+)/),
    sent: ({ fields }) => ({ amount: Number(fields['Amount']) }),
  },
  { name: 'plans', matches: isCall('SaveEQSIPOrderDetails'), button: /^(Confirm|Yes)$/ },
  { name: 'plans started or stopped', matches: isCall('ModifyOrderStatus'), button: /^(Start|Stop)/ },
  {
    name: 'holds and releases',
    matches: isCall('ProcessDPHoldRequest', 'ProcessDPReleaseRequest'),
    button: /^(Hold|Release|Submit)/,
  },
];

/** Whether money or shares move by it. */
export const isMove = (call: ReceivedCall): boolean => RULES.some(({ matches }) => matches(call));

/** Of a position that was closed in part meanwhile, an order closes no more than is left. */
const isCutDown = ({ name: kind }: Rule, name: keyof Figures, asked: Figures, sent: Figures): boolean =>
  kind === 'orders' && name === 'quantity' && Number(sent.quantity) < Number(asked.quantity);

/** Holds what leaves the device against what the client has confirmed: each consent serves once. */
export class Confirmations {
  /** Requests that were compared, by what they move. */
  readonly compared = new Map<string, number>();
  private consents: Consent[] = [];
  /**
   * Requests that found no consent at their first look and get one more.
   */
  private early: ReceivedCall[] = [];
  private readonly seen = new Set<string>();
  /** Who is logged in now. */
  client: string | undefined;

  constructor(private readonly world: World) {}

  async listen(context: BrowserContext): Promise<void> {
    await context.exposeBinding('consented', (_, consent: Omit<Consent, 'at' | 'used' | 'client'>) => {
      const at = Date.now();
      const last = this.consents.at(-1);
      // Measured from the last tap that was kept, so dropped ones don't prolong the span. Of taps
      // at 0, 500 and 700 ms on the same question, the second is dropped and the third is a new
      // consent.
      const isSame = last?.place === consent.place && last.question === consent.question;
      const isDoubleTap = isSame && at - last.at < DOUBLE_TAP_MS;
      if (!isDoubleTap) this.consents.push({ ...consent, client: this.client, at, used: 0 });
    });
    // The function is sent to the page as text and can reach nothing of this module, so the
    // patterns go along as an argument, by their source.
    await context.addInitScript(
      noteConsents,
      RULES.map(({ button }) => button.source),
    );
  }

  /** Whether a client has said yes to this. */
  hasRead({ userId }: Account, warning: RegExp, since: number): boolean {
    return this.consents.some(
      ({ client, question, at }) => client === userId && at >= since && warning.test(question),
    );
  }

  /** All that he has said yes to, for whoever looks for a fault. */
  readBy({ userId }: Account, since: number): string[] {
    return this.consents
      .filter(({ client, at }) => client === userId && at >= since)
      .map(
        ({ button, question, at }) => `  ${new Date(at).toISOString().slice(11, 23)} ${button}: ${question}`,
      );
  }

  /** What is wrong with the calls that have come. `isResent`: a browser repeats by itself what was cut off. */
  check(calls: readonly ReceivedCall[], isResent: boolean): string[] {
    const problems: string[] = [];
    // The list is emptied before anything is judged, since new calls may be added to it below.
    // Those taken out here can't wait again: they find a consent now or are reported.
    const late = this.early;
    this.early = [];
    for (const call of late) problems.push(...this.problem(call, isResent, false));
    for (const call of calls) problems.push(...this.problem(call, isResent, true));
    return problems;
  }

  private problem(call: ReceivedCall, isResent: boolean, mayWait: boolean): string[] {
    const rules = RULES.filter((rule) => rule.matches(call));
    if (rules.length === 0) return [];
    // Only for a first look. A call that waited has left its own body in `seen`, and would
    // otherwise pass as a repeat of itself.
    if (mayWait && isResent && this.seen.has(call.body)) return [];
    this.seen.add(call.body);
    const oldest = Date.now() - WAITS_MS;
    this.consents = this.consents.filter(({ at }) => at > oldest);
    const { fields } = call;
    const scrip = this.world.scrip(fields['1'], fields['7']);
    const differing: string[] = [];
    // The newest consent comes first. Only the list is copied, not its entries, so the count
    // raised below stays with the stored consent.
    for (const consent of this.consents.toReversed())
      for (const rule of rules) {
        const { button, question } = consent;
        if (!rule.button.test(button) || !(rule.question?.test(question) ?? true)) continue;
        const differences = this.differences(rule, consent, call, scrip);
        // Without `most`, a consent serves a single request. A used one is passed over, and an
        // older one may still fit.
        if (consent.used >= (rule.most?.(question) ?? 1)) differences.push('that consent was used before');
        if (differences.length > 0) {
          differing.push(`${differences.join(', ')}: "${button}" on "${question.slice(0, 400)}"`);
          continue;
        }
        consent.used++;
        this.compared.set(rule.name, (this.compared.get(rule.name) ?? 0) + 1);
        return [];
      }
    // the news of a tap may come after the request that it sent
    if (mayWait) {
      this.early.push(call);
      return [];
    }
    // Adds up to three consents whose button and question suited, newest first, with what spoke
    // against each.
    const told = `${call.method} ${call.text.slice(0, 500)}`;
    return [`Nobody confirmed this: ${told}\n${differing.slice(0, 3).join('\n')}`];
  }

  private differences(
    rule: Rule,
    { question, client }: Consent,
    call: ReceivedCall,
    scrip?: Scrip,
  ): string[] {
    const [asked, sent] = [rule.asked?.(question) ?? {}, rule.sent?.(call, scrip) ?? {}];
    const differences: string[] = [];
    // The sender is the account whose `userId` occurs in the text of the call. If none does, or
    // nobody was logged in at the tap, the names are not compared.
    const sender = this.world.accounts.find(({ userId }) => call.text.includes(userId))?.userId;
    if (sender && client && sender !== client)
      differences.push(`${client} has confirmed it, and it left in the name of ${sender}`);
    // If 50 were confirmed and 60 left, that is a difference; 30 would pass under "orders" by
    // `isCutDown`, but not under "changes".
    for (const name of Object.keys(sent) as (keyof Figures)[])
      if (asked[name] !== undefined && asked[name] !== sent[name] && !isCutDown(rule, name, asked, sent))
        differences.push(`${name} ${asked[name]} was confirmed, ${sent[name]} left`);
    if (scrip && rule.asked && !question.toUpperCase().includes(scrip.symbol.toUpperCase()))
      differences.push(`${scrip.symbol} was not named`);
    return differences;
  }
}

declare global {
  interface Window {
    consented(consent: { button: string; question: string; place: number }): void;
  }
}

/** Runs in the page before the application hears of a tap. */
function noteConsents(buttons: readonly string[]): void {
  // Each pattern gets a group of its own, so that joining them with `|` doesn't break up its
  // anchors.
  const letsGo = new RegExp(buttons.map((button) => `(?:${button})`).join('|'));
  // Numbers a place at its first tap. A dialog built anew gets another number, so the same
  // question asked again at once is not taken for a double tap. Starting from the time keeps a
  // reloaded page from counting from the same number again.
  const places = new WeakMap<Element, number>();
  let last = Date.now();
  const wordsOf = (place: Element | null) => {
    const words: string[] = [];
    const texts = place && document.createTreeWalker(place, NodeFilter.SHOW_TEXT);
    while (texts?.nextNode())
      if (texts.currentNode.parentElement?.checkVisibility()) words.push(texts.currentNode.nodeValue ?? '');
    return words;
  };
  // Listens on the window in the capture phase, ahead of handlers on the button itself: these may
  // close the dialog, and its words would be gone.
  addEventListener(
    'click',
    ({ target }) => {
      // A tap may hit something inside the button, so the button is sought upwards from there.
      const button = (target as Element).closest?.('button');
      const name = button?.textContent.trim() ?? '';
      if (!button || button.disabled || !letsGo.test(name)) return;
      const place = button.closest<HTMLElement>('.layer') ?? document.body;
      if (!places.has(place)) places.set(place, ++last);
      // What is typed into an input is no text node, so the walk over the words misses it. It is
      // added as "label=value", the form in which a rule reads "Amount in rupees=500".
      const fields = Array.from(place.querySelectorAll('input'), (input) => {
        const label = input.getAttribute('aria-label') ?? input.closest('label, .entry')?.textContent?.trim();
        return `${label}=${input.value}`;
      });
      // a question may be about the screen behind it
      const behind = name === 'Yes' ? wordsOf(document.querySelector('.screen ion-footer')) : [];
      // Runs of white space become one space, which the patterns of the rules count on.
      const question = [...wordsOf(place), ...fields, ...behind].join(' ').replace(/\s+/g, ' ');
      window.consented({ button: name, question, place: places.get(place)! });
    },
    true,
  );
}
