import type { TemplateResult } from 'lit-html';
import type { UltiDelScope } from '../../Controllers/reports/ctrl_UltiDel';
import { shownPrice } from '../../directives/orderLabels';
import { record, titled } from '../../directives/record';
import { facts } from '../../framework';
import type { DeliveryRow } from '../../Trading/reports/deliveries';
import { FormatNumber, groupDigits } from '../../Trading/scrips/prices';
import { reportPage } from './reportPage';

const money = (amount: number) => FormatNumber(amount, 2);

export const UltiDel = (scope: UltiDelScope): TemplateResult =>
  reportPage<DeliveryRow>(scope, {
    title: 'Delivery report',
    heads: [
      { Name: 'Stock', Value: 'netStock', rises: true },
      { Name: 'Rate', Value: 'marketRate', rises: true },
      { Name: 'Value', Value: 'marketValue', rises: true },
    ],
    row: (row, opens) =>
      record({
        name: titled(row.scripName, `${shownPrice(row.netStock)} at ${money(row.marketRate)}`),
        figure: money(row.marketValue),
        ...opens,
        // the back office delivers what the client receives
        opened: () =>
          facts(
            ['Bought', groupDigits(row.purchase)],
            ['Received', groupDigits(row.delivered)],
            ['To receive', groupDigits(row.toDeliver)],
            ['Sold', groupDigits(row.soldQty)],
            ['Delivered', groupDigits(row.received)],
            ['To deliver', groupDigits(row.toReceive)],
          ),
      }),
    empty: 'No deliveries in this financial year',
  });
