import { Constants } from '../../Common/constants';
import { guarded } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { fn_HashTable } from '../../Common/HashTable';
import { sameId } from '../../Common/numbers';
import type { MappedSegmentId, SegmentId } from '../../Common/segments';
import { newOrderLocator } from '../../Common/segmentTerms';
import { GetMktStatusDesc } from '../exchange/statusTexts';
import type { Entered, OrderDetails } from '../order/orderDetails';
import type { Id } from '../scrips/scrip';
import { GetMappedMarketSegmentId } from '../scrips/segments';
import { checkScrip } from './contracts';
import type { Auctions, ExchangeTable, SpecialPreOpen, Switches } from './exchangeTable';
import { checkOrder } from './orderChecks';
import { protectionField } from './protection';
import { NOT_CHECKED } from './refusals';
import type {
  AuctionSession,
  ExchangeRules,
  FieldSwitch,
  FieldSwitches,
  Fields,
  ProtectedOrder,
  ProtectionDetails,
  ProtectionField,
  ScripSelection,
} from './types';

const NO_STATUS = '-';

/** What every order form has, in the order in which forms read it. */
const FORM: Switches = {
  hasBuySell: true,
  hasExchange: true,
  hasInstrument: true,
  hasSymbol: true,
  hasOrderType: true,
  hasQty: true,
  hasPrice: true,
  hasDiscQty: true,
  hasTriggerPrice: true,
  hasProductType: true,
  hasValidity: true,
  hasDay: true,
  hasSeries: true,
  hasOptionType: true,
  hasExpire: true,
  hasProdPer: true,
  hasStrikePrice: true,
};

/** Changes the named fields; one without a value stays as it is. */
function turn(fields: Switches, switches: Switches): void {
  for (const name in switches) {
    const isOn = switches[name as FieldSwitch];
    if (isOn !== undefined) fields[name as FieldSwitch] = isOn;
  }
}

/** The rules of one exchange for one login, by its table. */
export class fn_ExchangeRules implements ExchangeRules {
  readonly ArrInst: string[];
  ArrOrderType: string[] = [];
  ArrProductType: string[] = [];
  ArrValidity: string[] = [];
  ArrScripMaster: readonly string[] = [];
  ArrOptionType: string[] = [];

  readonly dcMarketSegementId = new fn_HashTable<SegmentId>();
  readonly dcDecimalLoc = new fn_HashTable<number>();
  readonly dcMapMarketSegementId = new fn_HashTable<MappedSegmentId>();
  readonly dcEnableDisableFields = new fn_HashTable<boolean>() as FieldSwitches;
  /** What a form has before anything is chosen. */
  private readonly start: Switches;

  /** Status flags as received, by segment and market type. */
  private readonly flags: Record<string, string | undefined> = {};

  constructor(
    protected readonly table: ExchangeTable,
    instruments: string,
  ) {
    this.ArrInst = this.guard(`${table.source}(_InstName)`, [], () => instruments.split('$'));
    for (const [instrument, segment] of Object.entries(table.segments)) {
      this.dcMarketSegementId.Add(instrument, segment);
      this.dcMapMarketSegementId.Add(segment, GetMappedMarketSegmentId(segment));
    }
    for (const segment of table.pricedOf ?? table.statusOf)
      this.dcDecimalLoc.Add(segment, newOrderLocator(segment));
    this.start = { ...FORM, ...table.firstSwitches, hasCutOff: false };
    this.switch(this.start);
  }

  FieldsOf(instrument: string, orderType: string, validity: string): Fields {
    const fields = { ...this.start };
    turn(fields, this.withInstrument(instrument));
    turn(fields, this.withOrderType(orderType, instrument));
    turn(fields, this.withValidity(validity, instrument, orderType));
    return fields;
  }

  ProtectionOf(
    mappedSegmentId: Entered<MappedSegmentId>,
    segmentId: Entered<SegmentId>,
    order: ProtectedOrder,
  ): ProtectionField {
    return protectionField(this.table.protection, order, segmentId, mappedSegmentId);
  }

  EnableDisable(instrument: string): FieldSwitches {
    return this.switch(this.withInstrument(instrument));
  }

  PopulateValidity(validities: string): void {
    this.populate('PopulateValidity', 'ArrValidity', validities);
  }

  PopulateProductTypes(products: string): void {
    this.populate('PopulateProductTypes', 'ArrProductType', products);
  }

  PopulateOrderTypes(orderTypes: string): void {
    this.populate('PopulateOrderTypes', 'ArrOrderType', orderTypes);
  }

  GetDetailsForOrderType(orderType: string, instrument: string): FieldSwitches {
    return this.switch(this.withOrderType(orderType, instrument));
  }

  GetDetailsForValidity(validity: string, instrument: string, orderType: string): FieldSwitches {
    return this.switch(this.withValidity(validity, instrument, orderType));
  }

  GetDetailsForMktProtPerc(
    mappedSegmentId: Entered<MappedSegmentId>,
    price: Entered,
    segmentId: Entered<SegmentId>,
    secondLegPrice: Entered,
    product: string,
  ): ProtectionDetails {
    const order = { price, legPrice: secondLegPrice, product };
    const field = this.ProtectionOf(mappedSegmentId, segmentId, order);
    return [this.switch({ hasProdPer: field.shown }), field.limit, field.proposed];
  }

  ValidateScripDetails(selection: ScripSelection): boolean {
    const { Validations } = Global;
    Validations.RemoveAllErrors();
    this.guard('ValidateScripDetails', undefined, () =>
      checkScrip(selection, this.table.scrips, (field, message) => Validations.AddError(field, message)),
    );
    return Validations.HasErrors;
  }

  /** A check that breaks off has not passed the order. */
  ValidateOrder(details: OrderDetails): boolean {
    const { Validations } = Global;
    Validations.RemoveAllErrors();
    const isChecked = this.guard('ValidateOrder', false, () => {
      const setting = { profile: this.table.orders, specialPreOpen: this.specialPreOpen() };
      // "Qty." and "Lot." bring a stop, also where their sentence goes on
      const sentence = (message: string) => message.replace(/(Qty|Lot)\.(?= [a-z]|:)/g, '$1');
      checkOrder(details, setting, (field, message) => Validations.AddError(field, sentence(message)));
      return true;
    });
    if (!isChecked) Validations.AddError('OrderEntry', NOT_CHECKED);
    return Validations.HasErrors;
  }

  PopulateMarketStatus(segmentId: string, marketType: string, flag: string, _session?: string): void {
    this.flags[`${segmentId}/${marketType}`] = flag;
  }

  GetStatus(segmentId: Id<SegmentId>): string {
    const { statusOf, extended } = this.table;
    if (!statusOf.some((id) => sameId(id, segmentId))) return '';
    const flag = (marketType: number) => this.flags[`${segmentId}/${marketType}`];
    return GetMktStatusDesc(flag(1), flag(7), sameId(extended, segmentId) ? flag(2) : '', segmentId);
  }

  protected specialPreOpen(): string {
    return NO_STATUS;
  }

  private withInstrument(instrument: string): Switches {
    return this.table.fields[instrument] ?? this.table.otherFields ?? {};
  }

  private withOrderType(orderType: string, instrument: string): Switches {
    if (this.table.ignoresOrderType?.(orderType, instrument)) return {};
    return {
      hasTriggerPrice: orderType === 'SL',
      hasDiscQty: this.table.disclosing.withOrderType(orderType, instrument),
    };
  }

  private withValidity(validity: string, instrument: string, orderType: string): Switches {
    const { table } = this;
    const isEquityGtd = table.orders.equityGtd && validity === Constants.C_S_VALUE_EQUITY_GTD;
    return {
      hasDay: validity === 'GTD' || isEquityGtd === true,
      hasDiscQty: table.disclosing.withValidity(validity, instrument, orderType),
      hasCOL: table.cancelsOnLogout?.(instrument) ? validity === 'DAY' : undefined,
    };
  }

  private switch(switches: Switches): FieldSwitches {
    for (const [name, isOn] of Object.entries(switches))
      if (isOn !== undefined) this.dcEnableDisableFields.Add(name, isOn);
    return this.dcEnableDisableFields;
  }

  private populate(
    operation: string,
    list: 'ArrValidity' | 'ArrProductType' | 'ArrOrderType',
    joined: string,
  ): void {
    this[list] = this.guard(operation, this[list], () => joined.split('$'));
  }

  private guard<T>(operation: string, fallback: T, body: () => T): T {
    return guarded(operation, this.table.source, fallback, body);
  }
}

/** BSE and MCX-SX: the last record of the special pre-open session says how it stands. */
export class fn_SpecialPreOpenRules extends fn_ExchangeRules {
  private preOpenStatus = NO_STATUS;

  constructor(
    table: ExchangeTable,
    private readonly preOpen: SpecialPreOpen,
    instruments: string,
  ) {
    super(table, instruments);
  }

  override PopulateMarketStatus(segmentId: string, marketType: string, flag: string): void {
    super.PopulateMarketStatus(segmentId, marketType, flag);
    const texts = sameId(segmentId, this.preOpen.segment) ? this.preOpen.texts[marketType] : undefined;
    if (texts) this.preOpenStatus = texts[sameId(flag, 1) ? 0 : 1];
  }

  GetSPOSStatus(): string {
    return this.preOpenStatus;
  }

  /** A polled reply may lack it. */
  SetSPOSStatus(status: string | undefined): void {
    this.preOpenStatus = status ?? NO_STATUS;
  }

  protected override specialPreOpen(): string {
    return this.preOpenStatus;
  }
}

/** NSE, MCX and NSEL: sessions beside the normal market, each with its own number and status. */
export class fn_AuctionRules extends fn_ExchangeRules {
  private readonly sessions: AuctionSession[];

  constructor(
    table: ExchangeTable,
    private readonly auctions: Auctions,
    instruments: string,
  ) {
    super(table, instruments);
    this.sessions = auctions.sessions.map(({ name, fixedNumber }) => ({
      SessionType: name,
      SessionNumber: fixedNumber ?? NO_STATUS,
      SessionStatus: NO_STATUS,
    }));
  }

  override PopulateMarketStatus(segmentId: string, marketType: string, flag: string, number?: string): void {
    super.PopulateMarketStatus(segmentId, marketType, flag);
    if (!sameId(segmentId, this.auctions.segment)) return;
    const index = this.auctions.sessions.findIndex((session) => session.marketType === marketType);
    const session = this.sessions[index];
    if (!session) return;
    session.SessionStatus = sameId(flag, 1) ? 'Open' : 'Close';
    if (!this.auctions.sessions[index]?.fixedNumber) session.SessionNumber = number ?? NO_STATUS;
  }

  GetAuctionStatusData(): AuctionSession[] {
    return this.sessions.map((session) => ({ ...session }));
  }

  SetAuctionSessions(sessions: readonly Omit<AuctionSession, 'SessionType'>[]): void {
    for (const [index, { SessionNumber, SessionStatus }] of sessions.entries())
      Object.assign(this.sessions[index] ?? {}, { SessionNumber, SessionStatus });
  }

  protected override specialPreOpen(): string {
    const index = this.auctions.sessions.findIndex((session) => session.isSpecialPreOpen);
    return this.sessions[index]?.SessionStatus ?? NO_STATUS;
  }
}
