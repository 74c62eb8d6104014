import { ORDER_ACKNOWLEDGED, TRADED } from '../../communicator/messageCodes';
import type { fn_OnlineResponse } from '../../communicator/records';
import { wordOfCode } from './orderStatus';

/** What a message means for its order. */
export interface Meaning {
  /** What was asked for, where the message answers something. */
  about: 'order' | 'change' | 'cancellation';
  /**
   * `taken` by the gateway, `waiting` at the exchange or for its next session, `changed`, `traded` for `quantity` more,
   * `refused` what it is `about`, or `cancelled`, whoever has asked for it.
   */
  is: 'taken' | 'waiting' | 'changed' | 'traded' | 'refused' | 'cancelled';
  quantity: number;
  /** Nothing more can come of the order: a refused change or cancellation leaves it as it is. */
  isOver: boolean;
  /** A refusal that names no scrip may be that of another device: the book has the last word. */
  isSure: boolean;
}

const [CHANGE, CANCELLATION] = ['2', '3'];
const CHANGED_BY_DEALER = '16';

const ABOUT: Readonly<Record<string, Meaning['about'] | undefined>> = {
  [CHANGE]: 'change',
  [CANCELLATION]: 'cancellation',
};

export function meaningOf(record: fn_OnlineResponse): Meaning {
  const about = ABOUT[record.RequestType] ?? 'order';
  const is = stateOf(record, about);
  const isOver = is === 'cancelled' || (is === 'refused' && about === 'order');
  const isSure = is !== 'refused' || about !== 'order' || record.Token !== '';
  return { about, is, quantity: is === 'traded' ? record.Quantity : 0, isOver, isSure };
}

function stateOf({ MsgCode, SubMsgCategory, isRefusal }: fn_OnlineResponse, about: string): Meaning['is'] {
  if (MsgCode === TRADED) return 'traded';
  if (isRefusal) return 'refused';
  if (MsgCode === ORDER_ACKNOWLEDGED) return 'taken';
  if (wordOfCode(SubMsgCategory) === 'Cancelled') return 'cancelled';
  return about === 'change' || SubMsgCategory === CHANGED_BY_DEALER ? 'changed' : 'waiting';
}
