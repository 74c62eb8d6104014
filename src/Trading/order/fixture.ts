import { afterEach, beforeEach, expect, onTestFinished } from 'vitest';
import { orders as booksOf } from '../../../practice/services/orders';
import { messageFrom } from '../../../practice/sparing';
import type { Account, Fields, Scrip } from '../../../practice/types';
import { findScrip, orderText } from '../../../tests/orders';
import { Global } from '../../Common/Global';
import { type Desk, openDesk } from '../../Common/login/fixture';
import { fn_LoginModel } from '../../Common/login/LoginModel';
import { handInSessionParts } from '../../Common/login/sessionParts';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { ProcessPacketString } from '../../communicator/socketMessages';
import { fn_InitializeTrading } from '../tradingStart';
import { fn_OrderEntryViewModel } from './model';
import type { OrderEntryValues } from './orderEntryText';

const ORDERS = ['121', '421', '521'];
const SOURCE = { SocketChannelId: 'Interactive', takesFirstStatus: () => false, logOff: () => {} };

/** A last price that was asked for a list may come sooner, and proposes no price for the order. */
export const isQuoted = ({ MPLTP, quotedAt }: fn_OrderEntryViewModel) => MPLTP > 0 && quotedAt > 0;

export async function untilQuoted(form: fn_OrderEntryViewModel): Promise<void> {
  await expect.poll(() => isQuoted(form), { interval: 2 }).toBe(true);
}

/** Order forms without a page: a client is logged in at a practice broker and asks for his prices. */
export class OrderDesk {
  private readonly models: fn_OrderEntryViewModel[] = [];
  /** How often the confirmation was shown. */
  confirmations = 0;

  constructor(readonly desk: Desk) {}

  get broker() {
    return this.desk.broker;
  }

  /** What has become of the orders. */
  get books() {
    return booksOf(this.broker.world);
  }

  scrip(wanted: Partial<Scrip>): Scrip {
    return findScrip(this.broker.world, wanted);
  }

  /** A form as the watch list opens it, with its first quote. */
  async open(scrip: Scrip, more: Partial<OrderEntryValues> = {}): Promise<fn_OrderEntryViewModel> {
    const model = this.blank();
    model.PopulateOE(this.textOf(scrip, more));
    await untilQuoted(model);
    return model;
  }

  /** The text with which the watch list opens order entry. */
  textOf(scrip: Scrip, more: Partial<OrderEntryValues> = {}): string {
    return orderText(this.broker.world, scrip, more);
  }

  blank(): fn_OrderEntryViewModel {
    const scope = ScenaGlobal.RootScope.child({ openModal: () => void this.confirmations++ });
    const model = new fn_OrderEntryViewModel(scope);
    this.models.push(model);
    return model;
  }

  /** The order messages that have arrived. */
  get sent(): Fields[] {
    const messages = this.broker.received('ProcessCommRequest').map((call) => call.fields);
    return messages.filter((fields) => ORDERS.includes(fields['64'] ?? ''));
  }

  /** What the broker tells of orders reaches the client, who has no socket here. */
  hearNews(): void {
    const { world } = this.broker;
    const { push } = world;
    onTestFinished(() => {
      world.push = push;
    });
    world.push = (text, channel, userId) => {
      push(text, channel, userId);
      if (userId === Global.User.UserId) ProcessPacketString(`|${messageFrom(world, text)}`, SOURCE);
    };
  }

  async logIn({ userId, password }: Account): Promise<void> {
    const login = new fn_LoginModel();
    login.UserId = userId;
    login.UserPassword = password;
    await login.Login();
    await expect.poll(() => Global.User.OrderPrefDic, { interval: 2 }).toBeDefined();
  }

  close(): void {
    for (const model of this.models.splice(0)) model.DestroyView();
    this.confirmations = 0;
    this.books.reset();
  }
}

export function openOrderDesk(): OrderDesk {
  const orders = new OrderDesk(openDesk());
  beforeEach(async () => {
    handInSessionParts(async () => ({
      startTrading: () => {
        Global.User.StreamingAllowed = false;
        fn_InitializeTrading();
      },
    }));
    await orders.logIn(orders.broker.world.accounts[0]!);
    orders.desk.alerts.length = 0;
    orders.broker.forget();
  });
  afterEach(() => orders.close());
  return orders;
}
