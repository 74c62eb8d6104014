import { logFailure } from '../../Common/failures';
import { numberOr } from '../../Common/numbers';
import type { ListState } from '../../Common/pagedList';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { SHARE_SEGMENTS } from '../../Common/segments';
import { askForScrip } from '../exchange/scripLookup';
import { type fn_Scrip, sameScrip } from '../scrips/scrip';
import type { ResultsKind, StatementType } from './content';
import type { QuotedScrip } from './scripRecord';
import { type SectionContent, type SectionKind, sectionsOf } from './sections';

const isShare = ({ ScripDet }: fn_Scrip) => SHARE_SEGMENTS.has(Number(ScripDet.MktSegId));

/** The vendor's code of the company behind a scrip; empty where it has none. */
function companyCode(scrip: QuotedScrip): Promise<string> {
  const known = isShare(scrip) ? scrip.ScripDet.CMOTCode : scrip.AssetCMOTCode;
  if (numberOr(known, 0) > 0) return Promise.resolve(String(known));
  const fields = [
    ['symbol', scrip.Symbol],
    ['token', isShare(scrip) ? scrip.ScripDet.Token : scrip.AssetToken],
  ] as const;
  return new Promise((found, failed) =>
    askForScrip(
      'GetCMOTCodeFromTokenSymbol',
      fields,
      ({ ResponseString }) => {
        const code = numberOr(ResponseString, 0) > 0 ? ResponseString.trim() : '';
        if (code) keepCode(scrip, code);
        found(code);
      },
      failed,
    ),
  );
}

/** The next visit asks for the figures at once. */
function keepCode(scrip: QuotedScrip, code: string): void {
  if (!isShare(scrip)) {
    scrip.AssetCMOTCode = code;
    return;
  }
  scrip.ScripDet.CMOTCode = code;
  const visited = ScenaGlobal.LocalStorage.getObject<fn_Scrip[]>('LastVisited', []);
  if (!Array.isArray(visited)) return;
  const entry = visited.find((each) => each?.ScripDet && sameScrip(each.ScripDet, scrip.ScripDet));
  if (!entry || numberOr(entry.CMOTCode, 0) > 0) return;
  entry.CMOTCode = entry.ScripDet.CMOTCode = code;
  ScenaGlobal.LocalStorage.setObject('LastVisited', visited);
}

/** The sections of one company. Each is loaded when the client comes to it. */
export class QuotedCompany {
  readonly sections: readonly CompanySection[];
  private code: Promise<string> | undefined;

  constructor(
    readonly scrip: fn_Scrip,
    changed: () => void,
  ) {
    this.sections = sectionsOf(scrip).map((kind) => new CompanySection(kind, this, changed));
  }

  /** A question that failed is asked again. */
  async askCode(): Promise<string> {
    this.code ??= companyCode(this.scrip);
    try {
      return await this.code;
    } catch (error) {
      this.code = undefined;
      throw error;
    }
  }
}

export class CompanySection {
  state: ListState = 'loading';
  content: SectionContent | undefined;
  type: StatementType = 'S';
  kind: ResultsKind = 'Quarterly';
  /** The two periods of a statement that are compared. */
  first = '';
  second = '';
  private request = 0;

  constructor(
    readonly about: SectionKind,
    private readonly company: QuotedCompany,
    private readonly changed: () => void,
  ) {}

  open(): void {
    if (this.request === 0) void this.load();
  }

  /** The answer to the latest question counts. */
  async load(): Promise<void> {
    const request = ++this.request;
    this.state = 'loading';
    const [state, content] = await this.ask().catch((error) => {
      // a call that was lost has told its own story
      if (error instanceof Error) logFailure(this.about.name, 'tr_BestFive', error);
      return ['failed', undefined] as const;
    });
    if (request !== this.request) return;
    this.state = state;
    this.content = content;
    const periods = content?.statement?.periods ?? [];
    this.first = periods[0]?.Value ?? '';
    this.second = periods[1]?.Value ?? '';
    this.changed();
  }

  private async ask(): Promise<readonly [ListState, SectionContent | undefined]> {
    const { about, company, type, kind } = this;
    const code = about.needsCode === false ? '' : await company.askCode();
    if (about.needsCode !== false && !code) return ['empty', undefined];
    const wish = { code, scrip: company.scrip, type, kind };
    const content = await about.load(wish);
    return [content ? 'shown' : 'empty', content];
  }
}
