import { Global } from '../../Common/Global';
import { numberOr, sameId } from '../../Common/numbers';
import type { fn_MultiTouchLineResponse } from '../../communicator/records';
import { SUBSCRIBE, UNSUBSCRIBE } from '../../communicator/requests';
import { followLastPrices, type MarketKey } from '../market/guestPrices';
import type { fn_Scrip } from '../scrips/scrip';
import { sameScrip, scripKey } from '../scrips/scrip';
import { GetSpotMarketSegmentId } from '../scrips/segments';
import type { ContractGroup } from './search';

/** So long the client waits for the price of the underlying. */
export const PATIENCE_MS = 3000;

/**
 * One contract out of a group: expiry, then for options the type and the strike. The strike nearest below the price of
 * the underlying stands there first, until the client has chosen one.
 */
export class ContractPicker {
  /** A contract of each. */
  expiries: readonly fn_Scrip[] = [];
  optionTypes: readonly string[] = [];
  expiry: string;
  optionType: string;
  /** Nothing when this expiry has no such option. */
  contract: fn_Scrip | undefined;

  /** By the client himself: it stays. */
  isChosen = false;
  /** From the first moment until the price of the underlying has come: the strike may still move, and nobody orders. */
  isSettling = false;

  private patience: ReturnType<typeof setTimeout> | undefined;
  private spotPrice = 0;
  private underlying: MarketKey | undefined;
  private token: string | undefined;

  constructor(
    private group: ContractGroup,
    private readonly changed: () => void,
    private readonly picked: (contract: fn_Scrip | undefined) => void,
  ) {
    const [first] = group.Items;
    this.read(group);
    this.expiry = first?.ExpiryDate ?? '';
    this.optionType = first ? typeOf(first) : '';
    this.choose();
    if (this.isOption) this.askSpotPrice();
  }

  /** More of them can come while the client is choosing; what he has chosen stays. */
  offer(group: ContractGroup): void {
    this.read(group);
    if (!this.isChosen) this.choose();
  }

  private read(group: ContractGroup): void {
    this.group = group;
    this.expiries = [...new Map(group.Items.map((scrip) => [scrip.ExpiryDate, scrip])).values()];
    this.optionTypes = [...new Set(group.Items.map(typeOf))].filter((type) => type === 'CE' || type === 'PE');
  }

  get isOption(): boolean {
    return this.group.scripObj.InstrumentName.startsWith('OPT');
  }

  /**
   * What is offered for the expiry and the option type, by strike. An exchange may list a strike under two instruments:
   * the first one counts.
   */
  get offered(): readonly fn_Scrip[] {
    return this.group.Items.filter(
      (scrip) => scrip.ExpiryDate === this.expiry && typeOf(scrip) === this.optionType,
    )
      .sort((a, b) => strikeOf(a) - strikeOf(b))
      .filter((scrip, place, all) => scrip.StrikePrice !== all[place - 1]?.StrikePrice);
  }

  chooseExpiry(expiry: string): void {
    this.expiry = expiry;
    this.isChosen = false;
    this.choose();
  }

  chooseType(type: string): void {
    this.optionType = type;
    this.isChosen = false;
    this.choose();
  }

  chooseContract(scrip: fn_Scrip): void {
    this.pick(scrip);
    this.isChosen = true;
    this.isSettling = false;
  }

  isOf({ scripObj: { Symbol: symbol, ScripDet } }: ContractGroup): boolean {
    const { scripObj } = this.group;
    return symbol === scripObj.Symbol && sameId(ScripDet.MktSegId, scripObj.ScripDet.MktSegId);
  }

  close(): void {
    if (this.underlying) followLastPrices(UNSUBSCRIBE, [this.underlying]);
    Global.pubsub.unsubscribe(this.token);
    clearTimeout(this.patience);
    this.underlying = undefined;
    this.token = undefined;
    this.isSettling = false;
  }

  private choose(): void {
    const { offered, spotPrice } = this;
    this.pick(offered.findLast((scrip) => strikeOf(scrip) < spotPrice) ?? offered[0]);
  }

  private pick(contract: fn_Scrip | undefined): void {
    this.contract = contract;
    this.picked(contract);
  }

  private askSpotPrice(): void {
    const { AssetToken, ScripDet, isIndex } = this.group.scripObj;
    if (numberOr(AssetToken, 0) <= 0) return;
    const key = scripKey(GetSpotMarketSegmentId(Number(ScripDet.MktSegId)), AssetToken);
    this.underlying = Object.assign(key, { isIndex });
    this.token = Global.pubsub.subscribe('MTLRES', (_topic, quote) => this.takeSpotPrice(quote));
    this.isSettling = true;
    this.patience = setTimeout(() => {
      this.isSettling = false;
      this.changed();
    }, PATIENCE_MS);
    followLastPrices(SUBSCRIBE, [this.underlying]);
  }

  /** The first one counts, and only as long as nobody can order: no strike moves under the client's finger. */
  private takeSpotPrice({ Scrip: scrip, LTP }: fn_MultiTouchLineResponse): void {
    const price = numberOr(LTP, 0);
    if (!this.underlying || !scrip || !sameScrip(scrip, this.underlying) || price <= 0) return;
    this.spotPrice = price;
    if (this.isSettling) this.choose();
    this.close();
    this.changed();
  }
}

const typeOf = ({ OptionType }: fn_Scrip) => OptionType.toUpperCase();
const strikeOf = ({ StrikePrice }: fn_Scrip) => numberOr(StrikePrice, 0);
