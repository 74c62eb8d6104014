import { ofClient } from '../../Common/clientFields';
import { guarded } from '../../Common/failures';
import { Global } from '../../Common/Global';
import type { ListState } from '../../Common/pagedList';
import { SHARE_SEGMENTS, segmentSet } from '../../Common/segments';
import { callService } from '../../Common/service';
import { tagValues } from '../../Common/text';
import { GetContractInfo } from '../scrips/contractInfo';
import type { fn_Scrip } from '../scrips/scrip';
import { GetSecurityInfo, type SecurityInfo } from '../scrips/securityInfo';
import type { ServerRecord } from '../scrips/serverRecord';
import { askTrading } from '../watchlist/lists';

type ContractInfo = ReturnType<typeof GetContractInfo<ServerRecord>>;

const NAMED_BY_ISIN = segmentSet('NSE_CASH', 'BSE_CASH');

/** What the exchange has laid down for one scrip: a share's security, or the terms of a contract. */
export class ScripInformation {
  state: Exclude<ListState, 'empty'> = 'loading';
  security: (SecurityInfo & ServerRecord) | undefined;
  contract: ContractInfo | undefined;
  private answered!: Promise<void>;

  constructor(
    private readonly scrip: fn_Scrip,
    private readonly changed: () => void,
  ) {
    this.DisplayDetails();
  }

  get isSecurityInfo(): boolean {
    return SHARE_SEGMENTS.has(Number(this.scrip.ScripDet.MktSegId));
  }

  /** Empty where the exchange names none. */
  get companyName(): Promise<string> {
    return this.answered.then(() => this.security?.SecurityName ?? '');
  }

  DisplayDetails(): void {
    this.answered = this.load();
  }

  private async load(): Promise<void> {
    this.state = 'loading';
    const reply = this.isSecurityInfo
      ? await askTrading('GetSecurityInfoForApps', securityRequest(this.scrip))
      : await askTrading('GetContractInfoForApp', contractRequest(this.scrip));
    const isRead = guarded('GetSecInfo', 'tr_SecurityInfo', false, () => this.read(reply?.ResponseString));
    this.state = isRead ? 'shown' : 'failed';
    this.changed();
  }

  private read(text: string | undefined): boolean {
    if (!text) return false;
    const record = JSON.parse(text) as ServerRecord;
    const segment = Number(this.scrip.ScripDet.MktSegId);
    if (this.isSecurityInfo) this.security = GetSecurityInfo(record, segment);
    else this.contract = GetContractInfo(record, segment);
    return true;
  }

  /** Headlines that the broker has himself. The quote shows those of the content vendor, which have a text. */
  async GetNewsData(): Promise<readonly ServerRecord[]> {
    const { User, NewsCategories } = Global;
    const { MktSegId, MapMktSegId, Token } = this.scrip.ScripDet;
    const request = tagValues([
      ['segment', MapMktSegId],
      ['token', Token],
      ...(NAMED_BY_ISIN.has(MktSegId)
        ? ([['isin', this.security?.ISIN ?? '']] as const)
        : ([
            ['assetToken', this.contract?.['nAssetToken'] ?? ''],
            ['isin', this.contract?.['sISINCode'] ?? ''],
          ] as const)),
      ...(User.QCToken === ''
        ? ([['newsTypes', NewsCategories]] as const)
        : ([...ofClient('userId', 'groupId'), ['newsTypes', User.NewsCategories]] as const)),
      ['template', User.SITemplateId],
    ]);
    const result = await callService(Global.URL_TRADINGWCF, 'GetNewsData', request);
    if (result.outcome !== 'reply' || !result.reply.ResponseStatus) return [];
    const { ResponseString } = result.reply;
    return guarded('OnNewsDataReceived', 'tr_BestFive', [], () => JSON.parse(ResponseString).Table1 ?? []);
  }
}

const securityRequest = ({ ScripDet, CMOTCode }: fn_Scrip) =>
  tagValues([
    ['segment', ScripDet.MapMktSegId],
    ['token', ScripDet.Token],
    ['assetToken', ScripDet.CMOTCode || CMOTCode || 0],
    ['template', Global.User.SITemplateId],
  ]);

const contractRequest = (scrip: fn_Scrip) =>
  tagValues([
    ['segment', scrip.ScripDet.MapMktSegId],
    ['token', scrip.ScripDet.Token],
    ['symbol', scrip.Symbol],
    ['expiry', scrip.ExpiryDate],
    ['instrumentName', scrip.InstrumentName],
    ['strike', scrip.StrikePrice],
    ['optionType', scrip.OptionType],
    ['decimals', scrip.DecimalLocator || 100],
    ['template', Global.User.SITemplateId],
  ]);
