import '../../src/app';
import { Global } from '../../src/Common/Global';
import { ScenaGlobal } from '../../src/Common/ScenaGlobal';

declare global {
  interface Window {
    openScreen(name: string, parameter?: unknown): Promise<boolean>;
    marketStatus(segment: number): string | undefined;
  }
}

/** The whole application; screens can be opened as others open them, with what they hand over. */
window.openScreen = (name, parameter) => ScenaGlobal.State.openWith(name, parameter);
window.marketStatus = (segment) => Global.ExchManager?.GetMktStatus(segment);
