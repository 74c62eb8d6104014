import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { numberOr } from '../../Common/numbers';
import { PagedList } from '../../Common/pagedList';
import { tagValues } from '../../Common/text';
import type { ScreenScope } from '../../framework/types';
import { hasPricesHere } from '../market/allowedSegments';
import { mayOrder } from '../order/openWithScrip';
import { type fn_Scrip, scripKey } from '../scrips/scrip';
import { RecommendedOrders } from './orders';
import {
  adviceOf,
  type fn_RecoChildVM,
  type fn_RecoVM,
  loadRecommendations,
  readRecommendation,
} from './recommendations';
import type { Recommendation } from './terms';

/** Kinds of advice that are plain orders, whatever else they name. */
const PLAIN = new Set([
  ...[101, 102, 105, 106, 109, 112, 113, 114],
  ...[201, 202, 205, 206, 209, 212, 213, 214],
]);

type Terms = Required<Pick<Recommendation, 'price' | 'stopLoss' | 'target'>>;

/** A stop loss and a target go along where the segment has a product that takes them. */
export function termsOf(leg: fn_RecoChildVM, segment: string): Terms {
  const entry = numberOr(leg.sPrice, 0);
  const stopLoss = numberOr(leg.sSLPrice, 0);
  const target = numberOr(leg.sSQPrice, 0);
  if (Global.dConfigMaster['RECO_PRICE_POPULATION'] !== 'ON') return { price: '0', stopLoss: 0, target: 0 };
  const products = (Global.ExchManager?.ProductTypeMaster.getItem(segment) ?? '').split('$');
  const isPlain = PLAIN.has(numberOr(leg.sSubTypeId, 0));
  if (!isPlain && target > 0 && products.includes(Constants.C_S_PRODUCTTYPE_BRACKET_ORDER_TXT))
    return { price: String(entry), stopLoss, target };
  if (!isPlain && entry <= 0 && products.includes(Constants.C_S_PRODUCTTYPE_MP_TEXT))
    return { price: '0', stopLoss, target: 0 };
  return { price: String(entry), stopLoss: 0, target: 0 };
}

/** What is advised of every scrip that the client may see, or of one. */
export class fn_RecoHistoryViewModel {
  readonly List: PagedList<fn_RecoVM>;
  private selScripDetails: fn_Scrip | undefined;
  private readonly orders = new RecommendedOrders();

  constructor(Scope: ScreenScope) {
    this.List = new PagedList(
      {
        name: 'GetRecommendations',
        load: async () => {
          const page = await loadRecommendations(this.request());
          const records = page?.records.filter(({ nMarketSegmentId }) =>
            hasPricesHere(String(nMarketSegmentId)),
          );
          return records && { records, isLast: true };
        },
        read: readRecommendation,
      },
      () => Scope.refresh(),
    );
  }

  /** Without a scrip those of all. What is shown stays until the answer. */
  Load(scrip?: fn_Scrip): Promise<void> {
    this.selScripDetails = scrip;
    return this.List.renew();
  }

  /** Of another scrip nothing stays on the screen, and what was tapped before opens no order. */
  forget(): void {
    this.List.forget();
    this.DestroyView();
  }

  /** With its stop loss and target, where the segment has a product that takes them. */
  async InvokeOrderEntry(leg: fn_RecoChildVM, recommendation: fn_RecoVM): Promise<void> {
    const advice = adviceOf(recommendation, leg);
    if (advice && mayOrder({ ScripDet: scripKey(Number(advice.segment), advice.token) }))
      await this.orders.open({ ...advice, ...termsOf(leg, advice.segment) });
  }

  DestroyView(): void {
    this.orders.drop();
  }

  private request(): string {
    const { MapMktSegId = -1, Token = -1 } = this.selScripDetails?.ScripDet ?? {};
    const { NewsCategories, SITemplateId } = Global.User;
    return `${tagValues([
      ['segment', MapMktSegId],
      ['token', Token],
      ['newsCategories', NewsCategories],
      ['template', SITemplateId],
    ])}|`;
  }
}
