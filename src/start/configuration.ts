import { guarded } from '../Common/failures';
import { Global } from '../Common/Global';
import { intervalOr } from '../Common/numbers';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { configureVendors } from '../Services/content/vendors';

const isOn = (key: string) => Global.dConfigMaster[key] === 'ON';

/** What a guest's requests name, also before the configuration holds. */
export const guestTemplate = () =>
  Global.dConfigMaster['CLRA_GUEST_DEF_TEMPLATE'] || Global.DefaultSITemplate;

/** Hands the values of the configuration master to the members that the application reads them from. */
export function applyConfiguration(): void {
  guarded('GetXMLConfig()', 'App', undefined, () => {
    const config = Global.dConfigMaster;
    const text = (key: string, otherwise = '') => config[key] || otherwise;
    Global.DefaultSITemplate = guestTemplate();
    Global.AppMsgBoxTitle = text('MORVANE_POPUP_TITLE', Global.AppMsgBoxTitle);
    const { Constants, User } = Global;
    Constants.C_I_TIMER_PERIOD_IN_MILLISEC = intervalOr(
      config['CLRA_MARKETMOVER_REFTIME'],
      Constants.C_I_TIMER_PERIOD_IN_MILLISEC,
    );
    User.SITemplateId = Global.DefaultSITemplate;
    User.NewsCategories = text('MORVANE_DEF_NEWS_CATEGORY');
    Global.BQApiServiceUrl = config['MORVANE_BQ_API_URL'];
    Global.BQAPIBackOfficeLogWritting = isOn('MORVANE_BQ_API_LOGWRITING');
    loadPreferences(text('CLRA_DEFAULT_TICKER'));
    Global.TickerDisplay = isOn('CLRA_TICKER_DISPLAY');
    configureVendors();
    Global.MFBOReportsURL = config['MORVANE_MFBO_URL'];
    Global.MF_BID = config['MORVANE_BID'];
    Global.MorvaneRelianceMFEncrypt = config['MORVANE_RELIANCE_MF_ENCRYPT'];
    Global.MorvaneRelianceMF = config['MORVANE_RELIANCE_MF'];
  });
}

/** The client's own choice of the ticker, or the broker's at the first start. */
function loadPreferences(ticker: string): void {
  const stored = ScenaGlobal.LocalStorage.getObject('Preferences', Global.PreferencesDetails);
  if (Array.isArray(stored) && stored[0]) Global.PreferencesDetails = stored;
  else {
    Global.PreferencesDetails.push({ Name: 'Preferences', Value: ticker });
    ScenaGlobal.LocalStorage.setObject('Preferences', Global.PreferencesDetails);
  }
  Global.DefaultTickerId = Global.PreferencesDetails[0]!.Value;
}
