import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ServiceResponse } from '../../Common/service';

/** When an exchange takes orders; texts of the broker. */
export interface ExchangeTimes {
  ExchName: string;
  NOpen: string;
  NClose: string;
  /** Of orders for the next session. */
  AMOOpen: string;
  AMOClose: string;
}

declare module '../../Common/Global' {
  interface GlobalState {
    /** Fetched once a run. */
    MTimings: ExchangeTimes[];
  }
}

Global.MTimings = [];

/** The opening hours of the exchanges, for every screen that shows them. */
export class fn_ExchangeTimeModel {
  /** Nothing until they have come. */
  result: readonly ExchangeTimes[] | undefined;

  /** `done` runs when they are there, or cannot be had. */
  load(done: () => void): void {
    if (Global.MTimings.length > 0) this.result = Global.MTimings;
    if (this.result) {
      done();
      return;
    }
    ScenaGlobal.MarketDataService.loadExchangeTimeDetails((reply) => {
      this._responseTime(reply);
      done();
    }, done);
  }

  _responseTime({ ResponseString }: ServiceResponse): void {
    const times = (ResponseString ?? '').split('$').filter((record) => record.includes('|'));
    if (times.length === 0) return;
    Global.MTimings.splice(0, Number.POSITIVE_INFINITY, ...times.map(readTimes));
    this.result = Global.MTimings;
  }
}

function readTimes(record: string): ExchangeTimes {
  const [ExchName = '', NOpen = '', NClose = '', AMOOpen = '', AMOClose = ''] = record.split('|');
  return { ExchName, NOpen, NClose, AMOOpen, AMOClose };
}
