import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { enteredNumber, sameId } from '../../Common/numbers';
import { sessionOf } from '../exchange/marketSession';
import { type Report, told } from './contracts';
import { toldOfMarginPlus } from './legChecks';
import type { CheckedOrder, Setting } from './order';

/** Some products wait for the open market. */
export function checkSessionProducts(order: CheckedOrder, report: Report, { profile }: Setting): void {
  if (!profile.sessionProducts || sessionOf(order.marketStatus) !== 'AMO') return;
  if (order.product === Constants.C_S_PRODUCTTYPE_MTF_TEXT) report('ProductType', told('TSVK91'));
  if (order.product === Constants.C_S_PRODUCTTYPE_PTST_TEXT) report('ProductType', told('TSVK92'));
  if (order.isMarginPlus) report('ProductType', toldOfMarginPlus('TSVK93'));
}

type Finding = readonly [found: boolean, field: string, code: string];

export function checkSpecialSession(order: CheckedOrder, report: Report, setting: Setting): void {
  for (const [found, field, code] of findingsOfSession(order, setting.specialPreOpen.toUpperCase()))
    if (found) report(field, told(code));
}

function findingsOfSession(order: CheckedOrder, status: string): Finding[] {
  const { disclosed, quantity, validity } = order;
  const showsPart = Boolean(disclosed.value) && disclosed.value !== quantity.value;
  const atMarket = order.price === 0;

  if (sameId(order.segment, Constants.C_V_NSE_CASH)) {
    if (!order.isSpecialPreOpenScrip || status !== 'OPEN') return [];
    return [
      [order.orderType !== 'RL', 'OrderType', 'TSVK315'],
      [validity !== 'DAY', 'Validity', 'TSVK314'],
      [atMarket, 'Price', 'TSVK313'],
      [showsPart, 'DiscQty', 'TSVK312'],
      [order.isMarginPlus, 'ProductType', 'TSVK308'],
    ];
  }

  if (!sameId(order.segment, Constants.C_V_MSX_CASH)) return [];
  const stopLoss: Finding = [order.orderType === 'SL', 'OrderType', 'TSVK307'];
  const partShown: Finding = [showsPart, 'DiscQty', 'TSVK311'];
  const marginPlus: Finding = [order.isMarginPlus, 'ProductType', 'TSVK308'];
  const longerThanDay: Finding = [validity !== 'DAY' && validity !== 'EOS', 'Validity', 'TSVK309'];
  if (status === 'PRE OPEN' && order.isPreOpenScrip) return [stopLoss, partShown, marginPlus, longerThanDay];
  if (status === 'SPOS OPEN' && order.isSpecialPreOpenScrip)
    return [stopLoss, marginPlus, partShown, longerThanDay, [atMarket, 'Price', 'TSVK310']];
  return [];
}

/** The broker limits how far an order at market may run on the MCX-SX share segments; kept in hundredths of a per cent. */
export function checkProtectionLimit(order: CheckedOrder, report: Report): void {
  const atMarket = order.price === 0 || (order.isBracket && order.leg.price === 0);
  const mapped = [Constants.C_V_MAPPED_MSX_CASH, Constants.C_V_MAPPED_MSX_FAO];
  const segment = mapped.find((id) => sameId(id, order.mappedSegment));
  if (!atMarket || segment === undefined) return;
  const listed = Global.User.MarketProtPercList.getItem(segment);
  if (listed === undefined) return;
  const limit = enteredNumber(listed) / 100;
  if (order.protection > limit) report('ProtPerc', `${told('TSVK352')}${limit} %`);
}
