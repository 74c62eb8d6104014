import { ALL_DATES, C_V_EQSIP_MONTHLYFREQ, SPECIFIC_DATE, SPECIFIC_DAYS } from './days';
import { type PlanScrip, readKey } from './scrips';
import { loadTables, type PlanRow, templateField } from './service';

/** A plan as the service keeps it, before its first installment. */
export interface PlanRecord {
  scrip: PlanScrip;
  price: string;
  quantity: string;
  capPrice: string;
  frequency: string;
  day: string;
  installments: string;
  start: Date | undefined;
  week: string;
  investedBy: string;
  type: string;
  date: string;
  exchange: string;
  /** Empty where the record doesn't tell, and the client has to choose; nothing of a plan that isn't monthly. */
  monthlyOption: string | undefined;
}

const FIELDS = 28;

/** Nothing without an answer, or when there is no such plan. */
export async function loadPlanRecord(id: string): Promise<PlanRecord | undefined> {
  const tables = await loadTables('GetSIPRequestDetails', [
    ['planId', id],
    ['detailMode', 'Modify'],
    templateField(),
  ]);
  const row = tables?.[0]?.[0];
  return row && row.length >= FIELDS ? readPlanRecord(row) : undefined;
}

function readPlanRecord(row: PlanRow): PlanRecord {
  const field = (place: number) => row[place] ?? '';
  // the form takes no decimals, and a server may write 10 as "10.00"
  const whole = (place: number) => field(place).replace(/\.0+$/, '');
  return {
    scrip: readKey(field(5)),
    price: field(6),
    quantity: whole(8),
    capPrice: whole(9),
    frequency: field(12),
    day: field(13),
    installments: field(14),
    start: readPlanDate(field(16)),
    week: field(19),
    investedBy: field(20),
    type: field(22),
    date: field(23),
    exchange: field(26),
    monthlyOption:
      Number(field(12)) === C_V_EQSIP_MONTHLYFREQ ? monthlyOptionOf(field(19), field(23)) : undefined,
  };
}

/** "2027-01-05" by its parts: in another time zone the moment would be another day. */
export function readPlanDate(text: string): Date | undefined {
  const [, year, month, day] = /^(\d{4})-(\d{1,2})-(\d{1,2})/.exec(text) ?? [];
  return year ? new Date(Number(year), Number(month) - 1, Number(day)) : undefined;
}

export const isSet = (field: string): boolean => field !== '' && field !== '0';

/** The record does not say it, but its days do; nothing where they fit several, and the client has to choose. */
function monthlyOptionOf(week: string, date: string): string {
  if (isSet(week) && isSet(date)) return '';
  if (isSet(week)) return SPECIFIC_DAYS;
  return isSet(date) ? SPECIFIC_DATE : ALL_DATES;
}
