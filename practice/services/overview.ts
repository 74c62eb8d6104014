import { groupOf } from '../content/prices';
import { timings } from '../hours';
import { scripRecord } from '../records';
import { type Call, type Index, refusal, reply, type Scrip, type ServiceMethods, type World } from '../types';
import { alertCounts } from './alerts';

const TESSVAL = 'TessvalJSONWCF.svc';
const TRADING = 'TradingJSONWCF.svc';

/** The template of combined markets: two indices, then a third one and two contracts. */
const STRIP = ['Nifty 50', 'SENSEX', 'Nifty Bank'];
const CONTRACTS: [segment: number, symbol: string][] = [
  [5, 'GOLD'],
  [13, 'USDINR'],
];

function counts(
  { members }: Index,
  { world }: Call,
): [advances: number, declines: number, unchanged: number] {
  const quotes = members.map((scrip) => world.quote(scrip));
  const advances = quotes.filter(({ last, close }) => last > close).length;
  const declines = quotes.filter(({ last, close }) => last < close).length;
  return [advances, declines, quotes.length - advances - declines];
}

const stripIndex = (index: Index, call: Call) => {
  const { token, mappedSegment } = index.scrip;
  return [
    '1',
    'Y',
    index.name,
    token,
    mappedSegment,
    index.name,
    ...counts(index, call),
    groupOf(call.world, index),
    token,
  ].join('$');
};

const stripScrip = (scrip: Scrip) => `2$N$${scripRecord(scrip)}`;

const indexRecord = (world: World, index: Index) => {
  const { token, mappedSegment } = index.scrip;
  return [0, index.name, token, mappedSegment, groupOf(world, index), token].join('$');
};

function strip(call: Call) {
  const { indices, scrips } = call.world;
  const found = STRIP.flatMap((name) => indices.find((index) => index.name === name) ?? []);
  const contracts = CONTRACTS.flatMap(
    ([segment, symbol]) => scrips.find((scrip) => scrip.segment === segment && scrip.symbol === symbol) ?? [],
  );
  return reply([...found.map((index) => stripIndex(index, call)), ...contracts.map(stripScrip)].join('|'));
}

/** "1=mapped segment$7=name" for each index that is asked for. */
function movements(call: Call) {
  const asked = [...call.text.matchAll(/1=(\d+)\$7=([^|]*)/g)];
  const records = asked.flatMap(([, segment, name]) => {
    const index = call.world.indices.find((one) => one.name === name);
    return index ? [name, segment, ...counts(index, call)].join('$') : [];
  });
  return reply(records.join('|'));
}

const allIndices = ({ world }: Call) =>
  reply(world.indices.map((index) => indexRecord(world, index)).join('|'));

const NEWS = 'Trading in the new <b>Nifty Bank</b> weekly contracts starts on Monday.|1|New contracts^';

export const methods: ServiceMethods = {
  [`${TESSVAL}/LoadBlockIndices`]: strip,
  [`${TESSVAL}/LoadAllIndices`]: allIndices,
  [`${TESSVAL}/ZorvaLoadAllIndices`]: allIndices,
  [`${TESSVAL}/GetMarketTimingsDetailsApps`]: () => reply(timings()),
  [`${TRADING}/GetIndicesAdvDecline`]: movements,
  [`${TRADING}/GetDashbordCard`]: ({ world }) => reply(`${NEWS}${world.now()}`),
  [`${TRADING}/GetUserAlertSummary`]: ({ session, world }) =>
    session ? reply(alertCounts(world, session.account).join('|')) : refusal('', { ResponseCode: '109' }),
};
