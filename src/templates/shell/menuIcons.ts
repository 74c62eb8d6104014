import {
  apps,
  appsOutline,
  briefcase,
  briefcaseOutline,
  bulb,
  bulbOutline,
  calculator,
  calculatorOutline,
  chatbubbles,
  chatbubblesOutline,
  documentText,
  documentTextOutline,
  eye,
  eyeOutline,
  helpCircle,
  helpCircleOutline,
  newspaper,
  newspaperOutline,
  pricetag,
  pricetagOutline,
  pricetags,
  pricetagsOutline,
  receipt,
  receiptOutline,
  settings,
  settingsOutline,
  shieldCheckmark,
  shieldCheckmarkOutline,
  statsChart,
  statsChartOutline,
  swapHorizontal,
  swapHorizontalOutline,
  wallet,
  walletOutline,
} from 'ionicons/icons';

/** Icons that the server's menu names: at rest, and of the current screen. */
const ICONS: Record<string, [string, string] | undefined> = {
  apps: [appsOutline, apps],
  briefcase: [briefcaseOutline, briefcase],
  bulb: [bulbOutline, bulb],
  calculator: [calculatorOutline, calculator],
  chatboxes: [chatbubblesOutline, chatbubbles],
  'document-text': [documentTextOutline, documentText],
  eye: [eyeOutline, eye],
  'help-circle': [helpCircleOutline, helpCircle],
  newspaper: [newspaperOutline, newspaper],
  offers: [pricetagOutline, pricetag],
  pricetag: [pricetagOutline, pricetag],
  pricetags: [pricetagsOutline, pricetags],
  receipt: [receiptOutline, receipt],
  settings: [settingsOutline, settings],
  'shield-checkmark': [shieldCheckmarkOutline, shieldCheckmark],
  'stats-chart': [statsChartOutline, statsChart],
  'swap-horizontal': [swapHorizontalOutline, swapHorizontal],
  wallet: [walletOutline, wallet],
};

const CURRENT = /-activated$/;

/** A name from the server may have the ending of a picture; one that nobody knows gets a plain icon. */
export function menuIcon(name: string): string {
  const [atRest, current] = ICONS[name.replace(CURRENT, '').replace(/-svg$/, '')] ?? ICONS['apps']!;
  return CURRENT.test(name) ? current : atRest;
}
