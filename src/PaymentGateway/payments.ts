import { duringSession } from '../Common/atSessionEnd';
import { Attempt, type Ending, endingOf } from '../Common/attempt';
import { inIndia } from '../Common/dates';
import { Global } from '../Common/Global';
import type { Paise } from '../Common/numbers';
import { callApart, callService, mayRead } from '../Common/service';
import { escapeMarkup, recordOf } from '../Common/text';
import type { fn_User } from '../Common/User';
import { unheardOf } from '../Common/unheard';
import { device } from '../device';
import { inTap } from '../Services/inTap';
import { openOutsidePage } from '../Services/outsidePage';
import { rupees } from '../Trading/scrips/amounts';
import { askedOnce } from './askedOnce';
import { clientHead } from './gateway';
import { rowTexts } from './reportRows';
import { askPayments, BOTH } from './reports';

/**
 * How a payment is made: on a page that tells what became of it, on one that never does ("silent"), on one in the
 * system's browser after the server has looked at the payment ("checked"), or by the server itself ("direct").
 */
export type Road = 'page' | 'silent' | 'checked' | 'direct';

export interface Payment {
  road: Road;
  bankId: string;
  /** By which the broker's reports know the bank. */
  masterBankId: string;
  product: number | string;
  /** As it is sent. */
  amount: string;
  isRelease: boolean;
  address: string;
  /** As the client has read it; 0 where the bank is asked for no sum. */
  total: Paise;
  source: string;
}

/** Runs once for each payment that was sent, also when the screen or the session has ended meanwhile. */
export type Paid = (payment: Readonly<Payment>, ending: Ending) => void;

const PAYMENT = 'payment into the trading account';

type Named = Pick<Payment, 'total' | 'source'>;

const UNCLEAR = 'UnclearPayment';

/** A client's last payment of which nobody knows whether it was made. */
function unclearOf({ GroupId, UserId }: fn_User) {
  const unclear = unheardOf<Named>(`${GroupId} ${UserId}`, UNCLEAR);
  // two groups can have the same id: nothing is kept under it alone any more
  const former = unheardOf<Named>(UserId, UNCLEAR);
  return {
    read: () => unclear.read() ?? former.read(),
    keep: ({ total, source }: Named, at?: number) => unclear.keep({ total, source }, at),
    forget(): void {
      unclear.forget();
      former.forget();
    },
  };
}

const UNDECIDED =
  /\b(pending|await(ed|ing)|initiated|processing|being processed|(in|under) (process|progress))\b/i;

/** A page may answer that its bank has not decided yet. */
const isOpen = ({ end, text = '' }: Ending): boolean =>
  end === 'unknown' || (end === 'done' && UNDECIDED.test(text));

export const isPaying = (): boolean => Attempt.isUnderWay(PAYMENT);

/** One at a time, on whatever road. Runs in the tap: browsers open no window later on. */
export function startPayment(payment: Payment, paid: Paid): void {
  if (isPaying()) return;
  const user = Global.User;
  const unclear = unclearOf(user);
  const attempt = new Attempt(PAYMENT, payment);
  const send = () => {
    const before = unclear.read();
    const leave = (terms: Readonly<Payment>) => {
      unclear.keep(terms);
      return pay(terms);
    };
    void attempt.send(leave, payment.road === 'checked' ? checkFirst : undefined).then((ending) => {
      if (!ending) return;
      // a payment that never left says nothing of the one before
      if (ending.end === 'refused' && before) unclear.keep(before, before.at);
      else if (!isOpen(ending)) unclear.forget();
      if (mayRead(user)) paid(attempt.terms, ending);
    });
  };
  const question = questionOf(payment);
  if (question) askedOnce(question, send);
  else send();
}

/** "₹25,009.00 from Omega Bank •••• 4821" */
const named = ({ total, source }: Named) =>
  `${total > 0 ? `${rupees(total / 100)} ` : ''}from ${escapeMarkup(source)}`;

function questionOf(payment: Payment): string | undefined {
  const before = unclearOf(Global.User).read();
  if (before)
    return `It is not known yet whether your payment of ${named(before)} was made. Pay ${named(payment)} all the same?`;
  return payment.road === 'direct'
    ? `${payment.isRelease ? 'Release' : 'Pay'} ${named(payment)}?`
    : undefined;
}

const NOT_OPENED: Ending = { end: 'refused', text: 'The page of your bank could not be opened.' };

function pay(payment: Readonly<Payment>): Promise<Ending> {
  if (payment.road === 'direct') return payDirectly(payment);
  return payment.road === 'checked' ? payOutside(payment) : payOnPage(payment);
}

const STATUS = 'document.getElementById("divTransactionStatus")?.innerHTML';

async function payOnPage({ address, road, masterBankId }: Payment): Promise<Ending> {
  const read = (told: unknown) => (typeof told === 'string' && told.trim()) || undefined;
  const page = openOutsidePage<string>(address, {
    ...(road === 'page' && { element: STATUS }),
    everywhere: true,
    read,
  });
  if (!page) return NOT_OPENED;
  const from = inIndia();
  const text = await page.result;
  if (text) return { end: 'done', text };
  return {
    end: 'unknown',
    text: `Your bank hasn't said whether it paid. ${await madeSince(from, masterBankId)}`,
  };
}

const detailsOf = ({ bankId, amount, product }: Payment) => [...clientHead(), bankId, amount, product];

async function payDirectly(payment: Payment): Promise<Ending> {
  const request = recordOf([...detailsOf(payment), encodeURIComponent(payment.address)], '|');
  const from = inIndia();
  const ending = endingOf(await callApart(Global.URL_PGDPWCF, 'TBABOBTransaction', request));
  if (ending.end !== 'unknown') return ending;
  return { end: 'unknown', text: `No answer from the bank. ${await madeSince(from, payment.masterBankId)}` };
}

/** No row is taken for this payment, and an empty list is no proof that nothing was paid: the client decides. */
async function madeSince(from: Date, bank: string): Promise<string> {
  const made = await duringSession(askPayments(bank, BOTH, { from, to: inIndia() }));
  const advice = 'Look at your funds before you pay again.';
  if (!made) return advice;
  return made.length > 0
    ? `${advice} Your payments of today, as the broker knows them:${rowTexts(made)}`
    : `The broker knows of no payment from it today yet. ${advice}`;
}

/** Nothing moves before the page: without an answer nothing was paid. */
async function checkFirst(payment: Payment): Promise<Ending | undefined> {
  const request = recordOf(detailsOf(payment), '|');
  const result = await callService(Global.URL_PGDPWCF, 'ValidateReleaseTransaction', request);
  if (result.outcome !== 'reply') return { end: 'refused', text: 'No answer from the server.' };
  const { ResponseStatus, ResponseString } = result.reply;
  if (payment.bankId === 'INGHOLD' && payment.isRelease && !ResponseStatus)
    return { end: 'refused', text: ResponseString };
  return undefined;
}

async function payOutside({ address }: Payment): Promise<Ending> {
  if (await device.pages.openOutside(address)) return { end: 'unknown' };
  if (device.platform !== 'browser') return NOT_OPENED;
  const opened = await inTap('Open the page of your bank to pay?', () => device.pages.openOutside(address));
  if (opened === undefined) return { end: 'refused', text: 'You did not open the page of your bank.' };
  return opened ? { end: 'unknown' } : NOT_OPENED;
}
