/** What codes of an order mean, to the live channel as to the screens. */
import { Constants } from '../Common/constants';
import type { SegmentId } from '../Common/segments';

/** By code; one of them is shown with a blank before it. */
export const ORDER_STATUSES: Readonly<Record<string, string | undefined>> = {
  '1': 'CLIENT XMITTED',
  '2': 'GATEWAY XMITTED',
  '3': 'OMS XMITTED',
  '4': 'EXCHANGE XMITTED',
  '5': 'PENDING',
  '6': 'CANCELLED',
  '7': 'EXECUTED',
  '8': 'ADMIN PENDING',
  '10': 'OMS REJECT',
  '11': ' ORDER ERROR',
  '12': 'FROZEN',
  '13': 'M.PENDING',
  '14': 'A.ACCEPT',
  '15': 'A.REJECT',
  '16': 'A.MODIFY',
  '17': 'A.CANCEL',
  '18': 'AMO SUBMITTED',
  '19': 'AMO CANCELLED',
};

/** The status with one blank behind it, as the books compare it. */
export function GetOrderStatus(status: string): string {
  return `${ORDER_STATUSES[status] ?? ''} `;
}

/** Where products have the names that they have on shares, whatever the manager. */
export const NAMED_AS_ON_SHARES: ReadonlySet<SegmentId> = new Set([
  Constants.C_V_NSE_CASH,
  Constants.C_V_BSE_CASH,
  Constants.C_V_MSX_CASH,
  Constants.C_V_DSE_CASH,
  Constants.C_V_NSEL_DERIVATIVES,
  Constants.C_V_ADX_CASH,
  Constants.C_V_DFM_CASH,
]);

/** Managers that call margin "intraday" on derivatives; the last three keep the old after-market words. */
export const AFTER_MARKET_RENAMED: readonly string[] = ['9.1.0.5+', '9.1.0.5++', '10.0.0.2'];
export const RENAMED: readonly string[] = [...AFTER_MARKET_RENAMED, '10.0.0.3', '10.0.0.4', '10.0.0.5'];
