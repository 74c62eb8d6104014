import type { BackButtonService } from './types';

interface Handler {
  priority: number;
  run: () => void;
}

/** Going back by one screen is the last resort; the shell's own handler ranks just above it. */
export const HISTORY_BACK = 100;

export class BackButton implements BackButtonService {
  private readonly handlers: Handler[] = [];

  register(priority: number, run: () => void): () => void {
    const handler = { priority, run };
    this.handlers.push(handler);
    return () => {
      const position = this.handlers.indexOf(handler);
      if (position >= 0) this.handlers.splice(position, 1);
    };
  }

  press(): void {
    let first: Handler | undefined;
    for (const handler of this.handlers) {
      if (!first || handler.priority >= first.priority) first = handler;
    }
    first?.run();
  }
}
