import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { BrokerList } from '../../Services/brokerList';

/** An exchange that the broker is a member of. */
export interface MembershipEntry {
  ExchName: string;
  /** The membership's id, and another mark of it. */
  NOpen: string;
  NClose: string;
}

declare module '../../Common/Global' {
  interface GlobalState {
    /** Fetched once a run. */
    MembershipDet: MembershipEntry[];
  }
}

Global.MembershipDet = [];

/** The broker's memberships, for every screen that shows them. */
export class fn_MembershipDetailsModel extends BrokerList<MembershipEntry> {
  constructor() {
    super(Global.MembershipDet, readMembership, (replied, failed) =>
      ScenaGlobal.MarketDataService.loadMembershipDetails(replied, failed),
    );
  }
}

const readMembership = ([, ExchName = '', NOpen = '', NClose = '']: string[]): MembershipEntry => ({
  ExchName,
  NOpen,
  NClose,
});
