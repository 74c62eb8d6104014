import { logFailure } from '../../Common/failures';
import type { ListState } from '../../Common/pagedList';
import type { ResultsKind, StatementType } from '../../Services/content/companies';
import { companyCode } from '../../Services/content/companyCode';
import type { fn_Scrip } from '../scrips/scrip';
import { type SectionContent, type SectionKind, sectionsOf } from './sections';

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
  type: StatementType = 'Standalone';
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
    this.first = periods[0] ?? '';
    this.second = periods[1] ?? '';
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
