import { confirm } from '../../Common/alerts';
import { ofClient } from '../../Common/clientFields';
import { guarded } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { fn_HashTable } from '../../Common/HashTable';
import { numberOr, readNumber } from '../../Common/numbers';
import type { ListState } from '../../Common/pagedList';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { SegmentId } from '../../Common/segments';
import { callService } from '../../Common/service';
import { tagValues } from '../../Common/text';
import type { PreferenceRow, ProfileEntry } from '../../Common/User';
import type { ScreenScope } from '../../framework/types';
import { readPreferences } from '../exchange/orderPreferences';
import { keptProduct } from '../known/productNames';
import { type AllowedSegment, GetExchangeName, GetExchangeswithMappedSegmentId } from '../scrips/segments';
import { awaitLists, listOf, systemList } from '../watchlist/lists';

const USUAL_PROTECTION = 5;
const ALL_INDICES_OF_STREAM = 2;
const USUAL_TICKER = 'Nifty 50';
/** Stands for the watch list of a client who has none. */
const NO_LIST = 100;
const UNREAD = 'Your saved preferences could not be read. Save these in their place?';

/** What order forms of an exchange begin with. */
interface Defaults {
  product: string;
  protection: string | number;
}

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

  state: Exclude<ListState, 'empty'> = 'loading';
  ArrExchange: readonly AllowedSegment[] = [];
  SelExchange: AllowedSegment | undefined;
  ArrProductTypes: readonly string[] = [];
  SelProduct = '';
  /** In per cent, as typed. */
  ProtPerc: string | number = USUAL_PROTECTION;
  DefaultWatchList: readonly ProfileEntry[] = [];
  SelDefautWatchList: ProfileEntry | undefined;
  /** The list that he preferred is gone, and another one opens in its place. */
  hasLostList = false;
  /** What he has chosen for each exchange, until it is saved. */
  private readonly changed = new Map<AllowedSegment, Defaults>();
  private shownExchange: AllowedSegment | undefined;

  /** The service has not said what he has saved, or whether he has. */
  private isUntold = false;

  fault: string | undefined;
  Message: Told | undefined;
  isSaving = false;

  constructor(private ScreenScope: ScreenScope) {
    void this.load();
    void this.LoadDefaultIndices();
  }

  /** Its screen was built anew for a renewed session. */
  resume(scope: ScreenScope): void {
    this.ScreenScope = scope;
  }

  /** Whoever saved before he sees what he has chosen earlier would undo it. */
  readonly load = async (): Promise<void> => {
    this.state = 'loading';
    const [answer] = this.isClient ? await Promise.all([readPreferences(), awaitLists()]) : ['told'];
    this.state = answer === 'lost' ? 'failed' : 'shown';
    this.isUntold = answer === 'untold';
    if (this.isClient && this.state === 'shown') this.fill();
    this.ScreenScope.refresh();
  };

  private fill(): void {
    this.ArrExchange = offeredExchanges();
    this.SelExchange = this.ArrExchange[0];
    this.DefaultWatchList = Global.User.ProfileList;
    const preferred = preferredList();
    const known = listOf(preferred);
    this.hasLostList = !known && numberOr(preferred, NO_LIST) !== NO_LIST;
    this.SelDefautWatchList = known ?? listOf(systemList().ProfileId) ?? this.DefaultWatchList[0];
    this.OnExchangeChange();
  }

  readonly OnExchangeChange = (): void => {
    this.fault = this.Message = undefined;
    this.keepEntered();
    this.show(this.SelExchange);
  };

  /** What stands on the screen stays with its exchange. */
  private keepEntered(): void {
    const { shownExchange: exchange, SelProduct: product, ProtPerc: protection } = this;
    if (!exchange) return;
    const saved = savedDefaults(exchange);
    const isSaved = product === saved.product && String(protection) === String(saved.protection);
    if (isSaved) this.changed.delete(exchange);
    else this.changed.set(exchange, { product, protection });
  }

  private show(exchange: AllowedSegment | undefined): void {
    this.SelExchange = this.shownExchange = exchange;
    if (!exchange) return;
    const { product, protection } = this.changed.get(exchange) ?? savedDefaults(exchange);
    const products = productsOf(exchange);
    this.ArrProductTypes = product && !products.includes(product) ? [...products, product] : products;
    this.SelProduct = product;
    this.ProtPerc = protection;
  }

  /** The indices that stand in the strip, or those that the server knows. */
  private async LoadDefaultIndices(): Promise<void> {
    if (!this.ShowTicker && this.Ticker) return;
    const strip = (ScenaGlobal.RootScope['DefaultIndices'] ?? []) as { ScripDetail: { Symbol: string } }[];
    this.offer(strip.map(({ ScripDetail }) => ScripDetail.Symbol));
    if (this.IDXScripList.length > 0) return;
    const { SITemplateId, QCToken } = Global.User;
    const request = `${tagValues([['template', SITemplateId]])}${QCToken && `/${QCToken}`}`;
    const result = await callService(Global.URL_TESSVALWCF, 'LoadDefaultIndices', request);
    if (result.outcome !== 'reply') return;
    this.offer(
      result.reply.ResponseString.split('|')
        .filter((record) => record !== '')
        .map((record) => record.split('$'))
        .filter(([kind]) => readNumber(kind) !== ALL_INDICES_OF_STREAM)
        .map(([, name = '']) => name),
    );
    this.ScreenScope.refresh();
  }

  /** Where neither the client nor the broker has named one, it is the usual one. */
  private offer(names: string[]): void {
    this.IDXScripList = names;
    this.Ticker ||= names.find((name) => keptTicker(name) === USUAL_TICKER) ?? '';
  }

  async doPreferenceSaveDetails(): Promise<void> {
    if (this.isSaving) return;
    this.fault = this.Message = undefined;
    this.keepEntered();
    for (const [exchange, { protection }] of this.changed) {
      const fault = faultOfProtection(protection);
      if (!fault) continue;
      this.show(exchange);
      this.fault = fault;
      return;
    }
    if (!this.isClient) {
      this.keepTicker();
      this.Message = { text: 'Record Saved Successfully.', isGood: true };
      return;
    }
    this.isSaving = true;
    if (!this.mayReplaceOwn || (await isAgreed(UNREAD))) {
      this.keepTicker();
      const isGood = await this.saveAll();
      this.Message = isGood
        ? { text: 'Preferences Updated Successfully.', isGood }
        : { text: 'Preferences Update Un-Successful.', isGood };
    }
    this.isSaving = false;
    this.ScreenScope.refresh();
  }

  /** What he has saved here since is known. */
  private get mayReplaceOwn(): boolean {
    const sent = this.changed.size > 0 ? [...this.changed.keys()] : [this.SelExchange];
    return this.isUntold && sent.some((exchange) => !exchange || !savedRow(exchange));
  }

  /** The server takes one exchange at a time; what it has not taken goes out with the next "Save". */
  private async saveAll(): Promise<boolean> {
    const { SelProduct: product, ProtPerc: protection, SelExchange } = this;
    // the list that he prefers travels with any of them
    if (this.changed.size === 0) return this.save(SelExchange, { product, protection });
    for (const [exchange, defaults] of [...this.changed]) {
      if (!(await this.save(exchange, defaults))) return false;
      if (this.changed.get(exchange) === defaults) this.changed.delete(exchange);
    }
    return true;
  }

  private async save(
    exchange: AllowedSegment | undefined,
    { product, protection }: Defaults,
  ): Promise<boolean> {
    const user = Global.User;
    const list = this.SelDefautWatchList;
    const result = await callService(
      Global.URL_TESSVALWCF,
      'SaveUserPreferencesForApp',
      `${tagValues([
        ...ofClient('userCode', 'template'),
        ['exchange', exchange?.MarketSegmentId ?? ''],
        ['product', keptProduct(product)],
        ['text', Global.DefaultTickerId],
        ['choice', list?.ProfileId ?? preferredList() ?? NO_LIST],
        ['protection', protection],
      ])}/${user.QCToken}`,
    );
    if (result.outcome !== 'reply' || !result.reply.ResponseStatus) return false;
    if (list) user.MarketWatchPerfDetails = [{ nDefaultProfileId: list.ProfileId }];
    if (exchange) keepDefaults(exchange.MarketSegmentId, product, protection);
    return true;
  }

  /** It belongs to the device: guests have one, too. */
  private keepTicker(): void {
    const name = keptTicker(this.Ticker);
    Global.DefaultTickerId = name;
    Global.PreferencesDetails = [{ Name: 'Preferences', Value: name }];
    ScenaGlobal.LocalStorage.setObject('Preferences', Global.PreferencesDetails);
  }
}

const keptTicker = (name: string) => (name === 'NIFTY' ? USUAL_TICKER : name);

const isAgreed = (question: string): Promise<boolean> =>
  new Promise((answer) => {
    confirm(
      question,
      () => answer(true),
      () => answer(false),
    );
  });

const preferredList = () => Global.User.MarketWatchPerfDetails?.[0]?.['nDefaultProfileId'];

const productsOf = ({ MarketSegmentId: segment }: AllowedSegment): readonly string[] =>
  Global.ExchManager?.PopulateProductTypes(GetExchangeName(segment), segment) ?? [];

const savedRow = ({ MarketSegmentId }: AllowedSegment) =>
  Global.User.OrderPrefDic?.getItem(String(MarketSegmentId));

function savedDefaults(exchange: AllowedSegment): Defaults {
  const saved = savedRow(exchange);
  return {
    product: (saved?.['sProductType'] as string | undefined) || (productsOf(exchange)[0] ?? ''),
    protection: saved?.['nBOProtPerc'] ?? USUAL_PROTECTION,
  };
}

function faultOfProtection(entered: string | number): string | undefined {
  const value = readNumber(String(entered ?? '').trim());
  if (value === undefined) return 'Please Enter Protection Percentage';
  if (value <= 0) return 'Protection Percentage should be greater than 0';
  return value >= 99 ? 'Protection Percentage should be less than 99' : undefined;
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
