import type { Layers } from './layers';
import type {
  BackButtonService,
  DatePickerOptions,
  Drawer,
  HandleService,
  HistoryService,
  StateService,
} from './types';

/** What the parts of templates need of the framework that draws them. A page has one framework. */
export interface Page {
  back: BackButtonService;
  history: HistoryService & { readonly hasBackLink: boolean };
  handles: HandleService;
  layers: Layers;
  pickDay(options: DatePickerOptions): void;
  redraw(): void;
  /** Runs after each move to another screen. */
  onChanged: StateService['onChanged'];
}

let current: Page | undefined;

export function usePage(page: Page): void {
  current = page;
}

let menu: (Drawer & Element) | undefined;

/** The shell's side menu, if there is one at the moment. */
export function sideMenu(): Drawer | undefined {
  if (!menu?.isConnected) menu = page().handles.drawer('menu') as typeof menu;
  return menu;
}

export function page(): Page {
  if (!current) throw new Error('No framework has been created yet');
  return current;
}
