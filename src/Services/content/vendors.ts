import { Global } from '../../Common/Global';
import { type SegmentId, segmentSet } from '../../Common/segments';

declare module '../../Common/Global' {
  /** What the vendors' modules read, as the configuration master has it. */
  interface GlobalState {
    CMOTApiBaseURL?: string;
    CMOTScreenerApiBaseURL?: string;
    CMOTHealthCheckApiBaseURL?: string;
    CMOTApiURLSuffix?: string;
    CMOTBcastInterval?: string;
    CMOTLogWritting?: boolean;
    AccordAllowed?: boolean;
    AccordApiURLSuffix?: string;
    AccordApiEQBaseURL?: string;
    AccordApiDERVBaseURL?: string;
    AccordApiCOMMBaseURL?: string;
    AccordApiCompanyBaseURL?: string;
    AccordApiNewsApiSuffix?: string;
    AccordApiNewsBaseURL?: string;
    AccordLogWritting?: boolean;
  }
}

export function configureVendors(): void {
  const config = Global.dConfigMaster;
  Global.AccordAllowed = config['CLRA_ACCORD_SERVICE_ONOFF'] === 'ON';
  if (Global.AccordAllowed) {
    Global.AccordApiURLSuffix = config['CLRA_ACCORD_TOKEN'];
    Global.AccordApiEQBaseURL = config['CLRA_ACCORD_EQ_URL'];
    Global.AccordApiDERVBaseURL = config['CLRA_ACCORD_DERV_URL'];
    Global.AccordApiCOMMBaseURL = config['CLRA_ACCORD_COMM_URL'];
    Global.AccordApiCompanyBaseURL = config['CLRA_ACCORD_COMPANY_URL'];
    Global.AccordApiNewsApiSuffix = config['CLRA_ACCORD_NEWS_TOKEN'];
    Global.AccordApiNewsBaseURL = config['CLRA_ACCORD_NEWS_URL'];
  }
  Global.CMOTApiBaseURL = config['ZORVA_CMOTS_API_URL'];
  Global.CMOTScreenerApiBaseURL = config['ZORVA_CMOTS_SCREENER_API_URL'];
  Global.CMOTHealthCheckApiBaseURL = config['ZORVA_CMOTS_HEALTH_API_URL'];
  Global.CMOTApiURLSuffix = `?responsetype=json&apikey=${config['ZORVA_CMOTS_API_KEY']}`;
  Global.CMOTBcastInterval = config['ZORVA_CMOTS_BCAST_INTERVAL'];
  Global.CMOTLogWritting = config['ZORVA_CMOTS_LOGWRITING'] === 'ON';
}

/** Who delivers what. It is known before anything of a vendor is loaded. */
const IS_OFFERED = {
  news: () => Global.AccordApiNewsBaseURL,
  worldIndices: () => Global.AccordAllowed,
  priceCharts: () => Global.AccordAllowed,
  /** Figures of companies, and lists of shares. */
  markets: () => Global.CMOTApiBaseURL,
  /** Who an index is made of, and how many of them rose. */
  indices: () => Global.CMOTApiBaseURL || Global.AccordAllowed,
};

/** Whether the broker has somebody who delivers this. */
export const hasContent = (subject: keyof typeof IS_OFFERED): boolean => Boolean(IS_OFFERED[subject]());

const MOVERS: Record<string, { has(segment: unknown): boolean } | undefined> = {
  EQUITIES: segmentSet('NSE_CASH', 'BSE_CASH'),
  FUTSTK: segmentSet('NSE_DERIVATIVES'),
  FUTURES: segmentSet('NSE_DERIVATIVES'),
  FUTCOM: segmentSet('MCX_DERIVATIVES', 'NCDEX_DERIVATIVES'),
  FUTCUR: segmentSet('NSX_DERIVATIVES'),
};

/** Whether somebody delivers what moves most among these instruments of a market. */
export const hasMovers = (segment: SegmentId, instrument: string): boolean =>
  hasContent('markets') && MOVERS[instrument]?.has(segment) === true;
