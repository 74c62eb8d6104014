import { Global } from '../../Common/Global';
import { settings } from '../../Common/settings';
import type { ScreenScope } from '../../framework/types';
import { askBackOffice, type ReportRow } from '../../Services/backOffice';
import { BackOfficeReport } from './report';
import { figure, financialYear, textOf } from './values';

/** Shares of one company: what the client has, and what is still on its way. */
export interface DeliveryRow {
  scripName: string;
  netStock: number;
  marketRate: number;
  marketValue: number;
  purchase: string;
  delivered: string;
  soldQty: string;
  received: string;
  toDeliver: string;
  toReceive: string;
}

/** The deliveries of this financial year. */
export class fn_UltimateDelReport extends BackOfficeReport<DeliveryRow> {
  constructor(scope: ScreenScope) {
    super('getUltimateDelivery', scope);
  }

  protected ask() {
    return askBackOffice('getUltimateDelivery', {
      tcClientcode: Global.User.UserId,
      p_FirmNumber: settings.firmNumber,
      p_FinancialYear: financialYear().name,
    });
  }

  protected read(row: ReportRow): DeliveryRow {
    return {
      scripName: textOf(row['CSCRIPNAME']),
      netStock: figure(row['NNETSTOCKS']),
      marketRate: figure(row['NMARKETRATE']),
      marketValue: figure(row['NNETSTOCKBVALUE']),
      purchase: textOf(row['NPURCHQTY']),
      delivered: textOf(row['NPURCHDELIVERED']),
      soldQty: textOf(row['NSOLDQTY']),
      received: textOf(row['NSALESDELIVERED']),
      toDeliver: textOf(row['NOSSETTLEMENT']),
      toReceive: textOf(row['NOSSALES']),
    };
  }
}
