import type { BackButtonService, HandleService, HistoryService } from './types';

/** What the parts of templates need of the framework that draws them. A page has one framework. */
export interface Page {
  back: BackButtonService;
  history: HistoryService & { readonly hasBackLink: boolean };
  handles: HandleService;
  layers: import('./layers').Layers;
  redraw(): void;
}

let current: Page | undefined;

export function usePage(page: Page): void {
  current = page;
}

export function page(): Page {
  if (!current) throw new Error('No framework has been created yet');
  return current;
}
