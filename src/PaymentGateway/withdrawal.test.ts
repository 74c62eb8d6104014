import { beforeEach, expect, test, vi } from 'vitest';
import { storeIn } from '../Common/fixture';
import { Global } from '../Common/Global';
import { fn_User } from '../Common/User';
import type { PopupService } from '../framework/types';
import { ALLOCATION, WITHDRAWAL } from './balances';
import { withdraw } from './moves';
import { fn_FundAllocationWithdrawalViewModel } from './withdrawal';

/** As the services write them; the balances come anew with each question. */
let balance: string;
let sent: string[];
let answerWithdrawal: (() => void) | undefined;

beforeEach(() => {
  storeIn(new Map());
  sent = [];
  answerWithdrawal = undefined;
  Global.User = Object.assign(new fn_User(), { UserId: 'ASHA01', GroupId: 'HO' });
  Global.dConfigMaster = {};
  Global.dMsgMaster = { PG13: 'Too much' };
  Global.Popup = {
    showConfirm: (_title: unknown, _text: unknown, yes?: () => void) => {
      yes?.();
      return { closed: Promise.resolve() };
    },
    showAlert: () => {},
  } as unknown as PopupService;
  vi.stubGlobal('fetch', async (address: string, { body }: { body: string }) => {
    const method = address.split('/').pop();
    if (method === 'GetProductBalanceTable')
      return Response.json({ ResponseStatus: true, ResponseObject: `CASH|NA$FNO|0.00|${balance}^OFF` });
    if (method === 'SubmitFundWithdrawalRequest') {
      sent.push(JSON.parse(body).strRequest.split('|').slice(8).join('|'));
      await new Promise<void>((answer) => {
        answerWithdrawal = answer;
      });
      return Response.json({ ResponseStatus: true, ResponseString: 'Filed' });
    }
    const WithdrawalFromProductWiseList = [{ sProductName: 'CASH', nFromProductId: 1, Balance: balance }];
    return Response.json({
      ResponseStatus: true,
      ResponseString: JSON.stringify({ WithdrawalFromProductWiseList }),
    });
  });
});

async function open(): Promise<fn_FundAllocationWithdrawalViewModel> {
  const form = new fn_FundAllocationWithdrawalViewModel(() => {});
  form.Initialize(WITHDRAWAL);
  await vi.waitFor(() => expect(form.From.state).toBe('shown'));
  [form.From.picked] = form.From.rows as [(typeof form.From.rows)[0]];
  return form;
}

test('Each row of the balances is told with all of its cells, the first one too', async () => {
  balance = '12.00';
  expect((await open()).dtRows).toEqual([
    ['CASH', 'NA'],
    ['FNO', '0.00', '12.00'],
  ]);
});

test('Whoever is told no balances is offered no withdrawal: it would not name the bank that he has chosen', async () => {
  const answer = { ResponseStatus: false, ResponseString: 'Server busy' };
  vi.stubGlobal('fetch', async () => Response.json(answer));
  const form = new fn_FundAllocationWithdrawalViewModel(() => {});
  form.Initialize(WITHDRAWAL);
  await vi.waitFor(() => expect([form.state, form.From.state]).toEqual(['failed', 'unasked']));
});

test.each([
  ['12345.6789', '100', '1|CASH|12345.6789|100||'],
  ['12,345.67', '12345.67', '1|CASH|12,345.67|12345.67||'],
  ['1.139', '1.13', '1|CASH|1.139|1.13||'],
  ['1.139', '1.14', undefined],
  ['500', '100.50', '1|CASH|500|100.50||'],
])('Of %s a client can withdraw %s', async (held, amount, request) => {
  balance = held;
  const form = await open();
  form.Amount = amount;
  form.SubmitClick();
  await new Promise((done) => setTimeout(done, 5));
  expect(sent).toEqual(request ? [request] : []);
  answerWithdrawal?.();
});

test('Who has left the form and come back reads what his withdrawal has left, and keeps what he has chosen', async () => {
  balance = '900.00';
  const form = await open();
  form.Amount = '200';
  form.SubmitClick();
  form.leave();
  const next = await open();
  next.Amount = '5';
  await vi.waitFor(() => expect(answerWithdrawal).toBeDefined());
  balance = '700.00';
  answerWithdrawal!();
  await vi.waitFor(() => expect(next.From.chosen?.Balance).toBe('700.00'));
  expect(next.Amount).toBe('5');
});

test('A second tap leaves him what he reads of the move that the first one has sent', async () => {
  balance = '900.00';
  const form = await open();
  form.Amount = '200';
  form.SubmitClick();
  await vi.waitFor(() => expect(answerWithdrawal).toBeDefined());
  answerWithdrawal!();
  await vi.waitFor(() => expect(form.ResponseMessage).toBe('Filed'));
  form.SubmitClick();
  expect([form.ResponseMessage, form.faults]).toEqual(['Filed', {}]);
});

test('Who has not heard what became of his last move is asked before the next one between products, too', async () => {
  const before = { named: '₹300.00 from CASH to IPO', at: Date.now() };
  storeIn(new Map([['HO ASHA01_UnheardMove', JSON.stringify(before)]]));
  const pot = (kind: string, id: number) => ({ sProductName: `P${id}`, [kind]: id, Balance: '900.00' });
  const tables = {
    AllocateFundProductWiseFromList: [pot('nFromProductId', 1)],
    AllocateFundProductWiseToList: [pot('nToProductId', 7)],
  };
  const moved: string[] = [];
  vi.stubGlobal('fetch', async (address: string) => {
    if (address.endsWith('SubmitFundAllocationProductRequest')) moved.push(address);
    return Response.json({
      ResponseStatus: true,
      ResponseObject: 'CASH|900.00^OFF',
      ResponseString: JSON.stringify(tables),
    });
  });
  const asked: [text: string, yes: () => void][] = [];
  const showConfirm = (_title: unknown, text: string, yes: () => void) => {
    asked.push([text, yes]);
    return { closed: Promise.resolve() };
  };
  Object.assign(Global.Popup, { showConfirm });
  const form = new fn_FundAllocationWithdrawalViewModel(() => {});
  form.Initialize(ALLOCATION);
  await vi.waitFor(() => expect(form.From.state).toBe('shown'));
  form.From.picked = form.From.rows[0]!;
  await vi.waitFor(() => expect(form.To.state).toBe('shown'));
  form.To.picked = form.To.rows[0]!;
  form.Amount = '200';
  form.SubmitClick();
  expect([moved.length, asked.map(([text]) => text)]).toEqual([
    0,
    [expect.stringMatching(/not known yet.*₹300.00 from CASH to IPO.*Move ₹200.00 from P1 to P7\?/)],
  ]);
  asked[0]![1]();
  await vi.waitFor(() => expect(form.ResponseMessage).not.toBe(''));
  expect(moved).toHaveLength(1);
});

test('After a refusal he is asked again about the move before it, of which he has still not heard', async () => {
  const before = { named: '₹300.00 from CASH to IPO', at: Date.now() };
  storeIn(new Map([['HO ASHA01_UnheardMove', JSON.stringify(before)]]));
  balance = '900.00';
  const form = await open();
  const answers = [false, true, true];
  const others = fetch;
  vi.stubGlobal('fetch', (address: string, request: RequestInit) =>
    address.endsWith('SubmitFundWithdrawalRequest')
      ? Promise.resolve(Response.json({ ResponseStatus: answers.shift(), ResponseString: '' }))
      : others(address, request),
  );
  const asked: string[] = [];
  const showConfirm = (_title: unknown, text: string, yes: () => void) => {
    asked.push(text);
    yes();
    return { closed: Promise.resolve() };
  };
  Object.assign(Global.Popup, { showConfirm });
  for (const amount of ['200', '100', '50']) {
    await vi.waitFor(() => expect([form.isUnderWay, form.From.state]).toEqual([false, 'shown']));
    form.From.picked = form.From.rows[0]!;
    form.Amount = amount;
    form.SubmitClick();
  }
  expect(asked.map((text) => text.includes(before.named))).toEqual([true, true, false]);
});

test.each([
  [
    'names one',
    { ResponseStatus: true, ResponseObject: 'W000002|400.00' },
    /Your requests of today:<p>W000002/,
  ],
  ['is empty', { ResponseStatus: true, ResponseObject: '' }, /The broker has no request of today yet/],
  ['is refused', { ResponseStatus: false, ResponseString: 'Busy' }, /Look at your funds before/],
])(
  'Of a withdrawal whose answer was lost he reads what the list of requests says: it %s',
  async (_, list, says) => {
    vi.stubGlobal('fetch', async (address: string) => {
      if (address.endsWith('SubmitFundWithdrawalRequest')) throw new Error('No network');
      return Response.json(list);
    });
    const ending = await withdraw({ method: 'SubmitFundWithdrawalRequest', fields: [], named: '₹400.00' });
    expect(ending).toEqual({ end: 'unknown', text: expect.stringMatching(says) });
  },
);
