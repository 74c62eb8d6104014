import { logFailure } from './Common/failures';
import type { Controller, ScreenParts, ScreenState, Template } from './framework/types';

type Files = Record<string, () => Promise<unknown>>;

const controllerFiles = byName(import.meta.glob('./Controllers/*/ctrl_*.ts'));
const templateFiles = byName(import.meta.glob('./templates/*/[A-Z]*.ts'));

/** `OrderEntryCtrl` and `Aboutctrl` stand in `ctrl_OrderEntry` and `ctrl_About`. */
export const fileOf = (controller: string) => `ctrl_${controller.replace(/^ctrl|ctrl$/gi, '')}`;

/** Whoever is not called like `OrderEntryCtrl`. */
const OWN_NAMES = ['Aboutctrl', 'CtrlNotification', 'MyPortfolio', 'Networkctrl'];

/** Controllers by the names that the server's menu knows; any other name opens nothing. */
export const CONTROLLERS: ReadonlySet<string> = new Set(
  Object.keys(controllerFiles).map(
    (file) => OWN_NAMES.find((name) => fileOf(name) === file) ?? `${file.slice('ctrl_'.length)}Ctrl`,
  ),
);

/** The menu knows no folders, so a name stands for one file only. */
export function byName(files: Files): Files {
  const found: Files = {};
  for (const [path, load] of Object.entries(files)) {
    const name = path.replace(/^.*\/|\.ts$/g, '');
    if (found[name]) throw new Error(`Two screens are called ${name}`);
    found[name] = load;
  }
  return found;
}

/** The code of a screen, loaded when it is first opened. */
export function findScreen({ controller, template }: ScreenState): ScreenParts | undefined {
  if (!CONTROLLERS.has(controller)) return undefined;
  const control = controllerFiles[fileOf(controller)];
  const name = knownTemplate(template, controller);
  const draw = templateFiles[name];
  if (!control || !draw) return undefined;
  return {
    controller: () => member<Controller<never>>(control, controller),
    template: () => member<Template<never>>(draw, name),
  };
}

/** Templates that are not called like their controller; of several, the one that can stand for the others. */
const OWN_TEMPLATES: Record<string, string | undefined> = {
  Aboutctrl: 'AboutUs',
  AppCtrl: 'Menu',
  ForgetPasswordCtrl: 'ForgotPassword',
  LookUpCtrl: 'SymbolLookUp',
  MASCtrl: 'MASPopup',
  Networkctrl: 'NetworkError',
  RptFVCtrl: 'FundsView',
  RptSVCtrl: 'StockView',
  TFCtrl: 'TransferFunds',
  TVChartCtrl: 'ChartTest',
  TopGLCtrl: 'TopGLPopup',
};

/** Servers write one name in several ways: "login", "Login". */
const templateNames = new Map(Object.keys(templateFiles).map((name) => [name.toLowerCase(), name]));

const reported = new Set<string>();

/** Menus name a template by itself or by a file in some folder, and not always one that is here. */
function knownTemplate(named: string | undefined, controller: string): string {
  const name = (named ?? '').replace(/^.*\/|\.\w+$/g, '');
  const known = templateNames.get(name.toLowerCase());
  if (known) return known;
  const own = OWN_TEMPLATES[controller] ?? fileOf(controller).slice('ctrl_'.length);
  if (templateFiles[own] && !reported.has(name)) {
    reported.add(name);
    logFailure('findScreen', 'Screens', `No template ${name}: ${controller} is shown with ${own}`);
  }
  return own;
}

/** Code that was loaded ahead is there without another turn of the page. */
const loading = new Map<() => Promise<unknown>, Promise<unknown>>();

async function member<T>(load: () => Promise<unknown>, name: string): Promise<T> {
  const code = loading.get(load) ?? load();
  loading.set(load, code);
  code.catch(() => loading.delete(load));
  const part = ((await code) as Record<string, T | undefined>)[name];
  if (!part) throw new Error(`${name} is not where it should be`);
  return part;
}
