import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { messageText } from '../../Common/text';
import type { OrderFields } from './fields';

/** What the client may read about a field before he uses it. */
export type NoteOf = 'secondLeg' | 'cancelOnLogout' | 'trailingStopLoss' | 'protection';

export function noteText(order: OrderFields, subject: NoteOf): string {
  const text = (code: string) => messageText(Global.dMsgMaster, code);
  switch (subject) {
    case 'secondLeg': {
      if (order.isBracket) return text('TSVK367');
      const note = text(order.SelBuySell === 'BUY' ? 'OE103' : 'OE104');
      return note.replace('Margin Plus', () => Constants.C_S_PRODUCTTYPE_MP_TEXT);
    }
    case 'cancelOnLogout':
      return text('OE106');
    case 'trailingStopLoss':
      return text('TSVK368');
    case 'protection':
      return order.ProtPercDisclaimer;
  }
}
