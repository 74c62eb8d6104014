import { segmentList } from '../scrips';
import { reply, type ServiceMethods } from '../types';

const exchanges = [...new Set(segmentList.map(({ exchange }) => exchange))];

/** Number, exchange, member id, registration. */
const memberships = exchanges
  .map((exchange, place) => `${place + 1}|${exchange}|${90021 + place}|INZ0001${place}2334`)
  .join('$');

/** What the broker tells of itself. */
export const methods: ServiceMethods = {
  'TessvalJSONWCF.svc/GetBrokerInformationDetailsApps': () => reply(memberships),
};
