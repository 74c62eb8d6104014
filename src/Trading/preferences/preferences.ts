import { ofClient } from '../../Common/clientFields';
import { guarded } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { fn_HashTable } from '../../Common/HashTable';
import { readNumber, sameId } from '../../Common/numbers';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { SegmentId } from '../../Common/segments';
import { callService } from '../../Common/service';
import { tagValues } from '../../Common/text';
import type { PreferenceRow, ProfileEntry } from '../../Common/User';
import type { ScreenScope } from '../../framework/types';
import { type AllowedSegment, GetExchangeName, GetExchangeswithMappedSegmentId } from '../scrips/segments';

const USUAL_PROTECTION = 5;
const ALL_INDICES_OF_STREAM = 2;
/** Stands for the watch list of a client who has none. */
const NO_LIST = 100;

/** How a save ended. */
export interface Told {
  text: string;
  isGood: boolean;
}

/** What a client wants filled in: the product of each exchange, his watch list, the protection of his orders. */
export class fn_Preferences {
  readonly isClient = Global.User.QCToken !== '';
  readonly ShowTicker = Global.TickerDisplay;
  IDXScripList: string[] = [];
  Ticker = Global.PreferencesDetails[0]?.Value || Global.DefaultTickerId;

  readonly ArrExchange: readonly AllowedSegment[];
  SelExchange: AllowedSegment | undefined;
  ArrProductTypes: readonly string[] = [];
  SelProduct = '';
  /** In per cent, as typed. */
  ProtPerc: string | number = USUAL_PROTECTION;
  readonly DefaultWatchList: readonly ProfileEntry[] = Global.User.ProfileList ?? [];
  SelDefautWatchList: ProfileEntry | undefined;

  fault: string | undefined;
  Message: Told | undefined;
  isSaving = false;

  constructor(private readonly ScreenScope: ScreenScope) {
    this.ArrExchange = this.isClient ? offeredExchanges() : [];
    this.SelExchange = this.ArrExchange[0];
    const preferred = Global.User.MarketWatchPerfDetails?.[0]?.['nDefaultProfileId'];
    this.SelDefautWatchList =
      this.DefaultWatchList.find(({ ProfileId }) => sameId(ProfileId, preferred)) ?? this.DefaultWatchList[0];
    this.OnExchangeChange();
    void this.LoadDefaultIndices();
  }

  private get record(): PreferenceRow | undefined {
    return this.SelExchange && Global.User.OrderPrefDic?.getItem(String(this.SelExchange.MarketSegmentId));
  }

  readonly OnExchangeChange = (): void => {
    this.fault = this.Message = undefined;
    const segment = this.SelExchange?.MarketSegmentId;
    if (segment === undefined) return;
    const products = Global.ExchManager?.PopulateProductTypes(GetExchangeName(segment), segment) ?? [];
    const chosen = this.record?.['sProductType'] as string | undefined;
    this.ArrProductTypes = chosen && !products.includes(chosen) ? [...products, chosen] : [...products];
    this.SelProduct = chosen || (products[0] ?? '');
    this.ProtPerc = this.record?.['nBOProtPerc'] ?? USUAL_PROTECTION;
  };

  /** The indices that stand in the strip, or those that the server knows. */
  private async LoadDefaultIndices(): Promise<void> {
    if (!this.ShowTicker) return;
    const strip = (ScenaGlobal.RootScope['DefaultIndices'] ?? []) as { ScripDetail: { Symbol: string } }[];
    this.IDXScripList = strip.map(({ ScripDetail }) => ScripDetail.Symbol);
    if (this.IDXScripList.length > 0) return;
    const { SITemplateId, QCToken } = Global.User;
    const request = `${tagValues([['template', SITemplateId]])}${QCToken && `/${QCToken}`}`;
    const result = await callService(Global.URL_TESSVALWCF, 'LoadDefaultIndices', request);
    if (result.outcome !== 'reply') return;
    this.IDXScripList = result.reply.ResponseString.split('|')
      .filter((record) => record !== '')
      .map((record) => record.split('$'))
      .filter(([kind]) => readNumber(kind) !== ALL_INDICES_OF_STREAM)
      .map(([, name = '']) => name);
    this.ScreenScope.refresh();
  }

  /** What is wrong with the percentage. */
  private faultOfProtection(): string | undefined {
    const text = String(this.ProtPerc ?? '').trim();
    const value = readNumber(text);
    if (value === undefined) return 'Please Enter Protection Percentage';
    if (value <= 0) return 'Protection Percentage should be greater than 0';
    return value >= 99 ? 'Protection Percentage should be less than 99' : undefined;
  }

  async doPreferenceSaveDetails(): Promise<void> {
    if (this.isSaving) return;
    this.Message = undefined;
    this.fault = this.SelExchange ? this.faultOfProtection() : undefined;
    if (this.fault) return;
    this.keepTicker();
    if (!this.isClient) {
      this.Message = { text: 'Record Saved Successfully.', isGood: true };
      return;
    }
    this.isSaving = true;
    const user = Global.User;
    const { SelExchange, SelProduct, SelDefautWatchList: list, ProtPerc } = this;
    const result = await callService(
      Global.URL_TESSVALWCF,
      'SaveUserPreferencesForApp',
      `${tagValues([
        ...ofClient('userCode', 'template'),
        ['exchange', SelExchange?.MarketSegmentId ?? ''],
        ['product', SelProduct],
        ['text', Global.DefaultTickerId],
        ['choice', list?.ProfileId ?? NO_LIST],
        ['protection', ProtPerc],
      ])}/${user.QCToken}`,
    );
    this.isSaving = false;
    const isGood = result.outcome === 'reply' && result.reply.ResponseStatus;
    if (isGood) {
      if (list) user.MarketWatchPerfDetails = [{ nDefaultProfileId: list.ProfileId }];
      if (SelExchange) keepDefaults(SelExchange.MarketSegmentId, SelProduct, ProtPerc);
    }
    this.Message = isGood
      ? { text: 'Preferences Updated Successfully.', isGood }
      : { text: 'Preferences Update Un-Successful.', isGood };
    this.ScreenScope.refresh();
  }

  /** It belongs to the device: guests have one, too. */
  private keepTicker(): void {
    const name = this.Ticker === 'NIFTY' ? 'Nifty 50' : this.Ticker;
    Global.DefaultTickerId = name;
    Global.PreferencesDetails = [{ Name: 'Preferences', Value: name }];
    ScenaGlobal.LocalStorage.setObject('Preferences', Global.PreferencesDetails);
  }
}

/** Those whose contracts a device of this kind may trade; two segments of one name are offered once. */
function offeredExchanges(): AllowedSegment[] {
  const allowed = Global.ExchManager?.ExchangeAllowed;
  if (!allowed) return [];
  const { CommonMethods, DeviceType } = Global;
  const seen = new Set<string>();
  return GetExchangeswithMappedSegmentId(allowed).filter(({ ExchangeDesc, MappedMarketSegmentId }) => {
    if (!CommonMethods.IsAllowedClientFacility(DeviceType, MappedMarketSegmentId) || seen.has(ExchangeDesc))
      return false;
    seen.add(ExchangeDesc);
    return true;
  });
}

/** The next order form reads them; what the server's own row says besides stays. */
function keepDefaults(segment: SegmentId, sProductType: string, nBOProtPerc: string | number): void {
  guarded('doPreferenceSaveDetails', 'tr_Preferences', undefined, () => {
    const { User } = Global;
    User.OrderPrefDic ??= new fn_HashTable<PreferenceRow>();
    const key = String(segment);
    const record = { ...User.OrderPrefDic.getItem(key), sExchangeName: key, sProductType, nBOProtPerc };
    User.OrderPrefDic.setItem(key, record);
  });
}
