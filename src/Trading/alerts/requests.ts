import { ofClient } from '../../Common/clientFields';
import { readNumber } from '../../Common/numbers';
import { FIELDS } from '../../Common/requestFields';
import { recordOf, tagValues } from '../../Common/text';
import { GetMappedMarketSegmentId } from '../scrips/segments';
import type { fn_AlertModel } from './alert';

type Fields = Parameters<typeof tagValues>[0][number][];

const segmentOf = ({ ScripData }: fn_AlertModel) => GetMappedMarketSegmentId(Number(ScripData?.MktSegId));
const tokenOf = ({ ScripData }: fn_AlertModel) => ScripData?.Token ?? '';

/** The remark of an alert that another program has set may hold what separates fields. */
const condition = (alert: fn_AlertModel, modes = alert.MsgMode): Fields => [
  ['remark', alert.Remark.replace(/[/=|]/g, ' ')],
  ['Use Value', alert.UseValue],
  ['Param1', alert.Param1],
  ['Param2', alert.Param2],
  ['Operator', alert.Operator],
  ['Modes Allowed', modes],
  ['GTC', alert.GTC ? 1 : 0],
];

function toBeWatched(alert: fn_AlertModel): Fields {
  return [
    ...ofClient('userCode', 'userId', 'groupId', 'template', 'manager'),
    ['segment', segmentOf(alert)],
    ['token', tokenOf(alert)],
    ...condition(alert),
    ['decimals', alert.Decimals],
    ['symbol', alert.Symbol],
  ];
}

export const addRequest = (alert: fn_AlertModel): string =>
  tagValues([...toBeWatched(alert), ['PredefinedId', alert.PredefinedId]]);

export const updateRequest = (alert: fn_AlertModel): string =>
  `${tagValues([
    ...toBeWatched(alert),
    ['QueryStampId', alert.QueryStampId],
    ['PredefinedId', alert.PredefinedId],
  ])}|`;

const wholeDecimals = ({ Decimals }: fn_AlertModel) => readNumber(Decimals) ?? 0;

export function deleteRequest(alert: fn_AlertModel): string {
  return tagValues([
    ...ofClient('userCode', 'template'),
    ['segment', segmentOf(alert)],
    ['token', tokenOf(alert)],
    ...ofClient('userId', 'groupId', 'manager'),
    ['QueryStampId', alert.QueryStampId],
    ['PredefinedId', alert.PredefinedId],
    ...condition(alert, alert.heldModes),
    ['decimals', wholeDecimals(alert)],
  ]);
}

/** Several at once; the conditions of the first stand for all. */
export function deleteSeveralRequest(alerts: readonly fn_AlertModel[]): string {
  const first = alerts[0]!;
  const header = tagValues([
    ...ofClient('userCode', 'template', 'userId', 'groupId', 'manager'),
    ...condition(first),
    ['decimals', wholeDecimals(first)],
  ]);
  const list = alerts.map((alert) =>
    recordOf(
      [
        `${FIELDS.segment}=${segmentOf(alert)}`,
        `${FIELDS.token}=${tokenOf(alert)}`,
        `PredefinedId=${alert.PredefinedId}`,
        `QueryStampId=${alert.QueryStampId}`,
      ],
      '|',
    ),
  );
  return `${header}#${list.join('$')}`;
}
