import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { BrokerList } from '../../Services/brokerList';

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
export class fn_ExchangeTimeModel extends BrokerList<ExchangeTimes> {
  constructor() {
    super(Global.MTimings, readTimes, (replied, failed) =>
      ScenaGlobal.MarketDataService.loadExchangeTimeDetails(replied, failed),
    );
  }
}

const readTimes = ([
  ExchName = '',
  NOpen = '',
  NClose = '',
  AMOOpen = '',
  AMOClose = '',
]: string[]): ExchangeTimes => ({ ExchName, NOpen, NClose, AMOOpen, AMOClose });
