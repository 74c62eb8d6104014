import { Constants } from '../Common/constants';
import { Global } from '../Common/Global';
import { sameId } from '../Common/numbers';
import type { MappedSegmentId } from '../Common/segments';
import { GetInteropSettings, type InteropSetting } from '../Trading/exchange/interoperability';
import type { Id } from '../Trading/scrips/scrip';
import { GetExchangeName, GetMappedMarketSegmentId } from '../Trading/scrips/segments';

const { C_V_COMBINED_CASH: COMBINED, C_S_CASH_TEXT: CASH } = Constants;

/** The exchange on which the client prefers to trade shares, where all of them clear together. */
export async function preferredCash(): Promise<{ exchange: string; segment: MappedSegmentId } | undefined> {
  await GetInteropSettings();
  const rows: readonly InteropSetting[] = Global.IntropSettingDetails ?? [];
  const setting = rows.find(
    ({ nInteropPreferredCCL, nCombinedSegmentId, sSegment }) =>
      !sameId(nInteropPreferredCCL, -1) && sameId(nCombinedSegmentId, COMBINED) && sSegment === CASH,
  );
  if (!setting) return undefined;
  const preferred = Number(setting.nInteropPreferredCCL);
  return { exchange: GetExchangeName(preferred), segment: GetMappedMarketSegmentId(preferred) };
}

export interface CashSegment {
  exchange: string;
  segment: Id<MappedSegmentId>;
}

/** Where shares are authorised that no order names; nothing when the client may trade on no exchange for shares. */
export async function cashSegment(): Promise<CashSegment | undefined> {
  if (await preferredCash()) return { exchange: 'NSE', segment: COMBINED };
  const { CommonMethods: rights, DeviceType } = Global;
  const offered = [Constants.C_V_NSE_CASH, Constants.C_V_BSE_CASH].filter(
    (id) =>
      rights.IsMktDataAllowed(id) && rights.IsAllowedClientFacility(DeviceType, GetMappedMarketSegmentId(id)),
  );
  if (offered.length === 0) return { exchange: 'NSE', segment: '' };
  const own = offered.find((id) => rights.IsLoginAllowed(id));
  return own === undefined
    ? undefined
    : { exchange: GetExchangeName(own), segment: GetMappedMarketSegmentId(own) };
}
