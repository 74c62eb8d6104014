import { afterAll, beforeEach, expect, test } from 'vitest';
import { Global } from '../Common/Global';
import { fn_Comm } from './requestHandlers';
import { RequestStore } from './requestStore';
import { fn_MultiTouchLineRequest } from './requests';
import { fn_QCParser } from './requestTexts';

class Channel extends fn_Comm {
  protected readonly QCParser = new fn_QCParser();
  readonly sent: number[] = [];

  /** Keeps how many scrips each message names. */
  SendMessage(text: string): void {
    this.sent.push(text.split('$7=').length - 1);
  }
}

const STREAMING = 2 as const;
const POLLING = 1 as const;

function request(OperationType: number, scrips: number): fn_MultiTouchLineRequest {
  const ScripList = Array.from({ length: scrips }, (_, Token) => ({ MktSegId: 1, Token }));
  return Object.assign(new fn_MultiTouchLineRequest(), { OperationType, ScripList });
}

beforeEach(() => {
  RequestStore.ClearStore();
  Global.User.LoginMode = STREAMING;
});
afterAll(() => {
  delete Global.dConfigMaster['SCRIPS_BATCH_COUNT'];
});

test.each([
  ['50', 120, [50, 50, 20]],
  ['50', 50, [50]],
  ['0', 120, [120]],
  ['2.5', 120, [120]],
  [undefined, 120, [120]],
  ['50', 0, []],
])('With batches of %s, %i scrips go out as %j', (size, scrips, sent) => {
  Global.dConfigMaster['SCRIPS_BATCH_COUNT'] = size;
  const channel = new Channel();
  channel.HandleTouchLineRequest(request(1, scrips));
  expect(channel.sent).toEqual(sent);
});

test('What others follow already is asked for again only where nothing streams', () => {
  const channel = new Channel();
  for (const mode of [STREAMING, STREAMING, POLLING]) {
    Global.User.LoginMode = mode;
    channel.HandleTouchLineRequest(request(1, 3));
  }
  channel.HandleTouchLineRequest(request(1, 5));
  expect(channel.sent).toEqual([3, 3, 5]);
});
