import { html, nothing, type TemplateResult } from 'lit-html';
import { newsRows } from '../../directives/newsRows';
import { choice, dropdown, facts, placeholder } from '../../framework';
import type { CompanySection } from '../../Trading/quote/company';
import type { ResultsKind, StatementType } from '../../Trading/quote/content';
import type { SectionContent, Table } from '../../Trading/quote/sections';
import { groupDigits } from '../../Trading/scrips/prices';

const TYPES: { Name: string; Value: StatementType }[] = [
  { Name: 'Standalone', Value: 'S' },
  { Name: 'Consolidated', Value: 'C' },
];
const KINDS: ResultsKind[] = ['Quarterly', 'Half-Yearly', 'Yearly'];

/** One section about the company, with what the client can choose in it. */
export function companySection(section: CompanySection): TemplateResult {
  const { about, content, state } = section;
  return html`<div class="page">
    ${
      about.hasKinds
        ? choice<ResultsKind>({
            label: 'Period',
            values: KINDS,
            chosen: section.kind,
            choose: (kind) => {
              section.kind = kind;
              void section.load();
            },
          })
        : nothing
    }
    ${
      about.hasTypes
        ? choice({
            label: 'Figures',
            values: TYPES,
            chosen: section.type,
            choose: (type) => {
              section.type = type;
              void section.load();
            },
          })
        : nothing
    }
    ${state === 'shown' && content ? shown(section, content) : standIn(section)}
  </div>`;
}

function standIn(section: CompanySection): TemplateResult {
  if (section.state === 'loading') return placeholder('loading');
  if (section.state === 'empty') return placeholder('empty', `${section.about.name}: nothing is known`);
  return placeholder('failed', `${section.about.name} could not be loaded`, {
    text: 'Try again',
    run: () => void section.load(),
  });
}

const shown = (section: CompanySection, { facts: known, tables, statement, news }: SectionContent) => html`
  ${known ? html`<section class="card company-facts">${facts(...known.filter(([, value]) => value !== ''))}</section>` : nothing}
  ${tables?.filter(({ rows }) => rows.length > 0).map(table)}
  ${statement ? [periods(section, statement.periods), table(compared(section, statement))] : nothing}
  ${news ? newsRows(news) : nothing}
`;

const periods = (section: CompanySection, data: readonly { Name: string; Value: string }[]) =>
  html`<div class="compared">
    ${dropdown(section, 'first', { data: [...data], label: 'Period' })}
    ${dropdown(section, 'second', { data: [...data], label: 'Compared with' })}
  </div>`;

function compared(
  { first, second }: CompanySection,
  { periods: all, rows }: NonNullable<SectionContent['statement']>,
): Table {
  const keys = [first, second].filter(Boolean);
  const isPeriod = (name: string) => all.some(({ Value }) => Value === name);
  return {
    heads: ['', ...keys.map((key) => all.find(({ Value }) => Value === key)?.Name ?? '')],
    rows: rows.map((row) => {
      const caption = Object.entries(row).find(
        ([name, value]) => !isPeriod(name) && typeof value === 'string' && Number.isNaN(Number(value)),
      );
      return [String(caption?.[1] ?? ''), ...keys.map((key) => String(row[key] ?? ''))];
    }),
  };
}

const table = ({ heads, rows }: Table): TemplateResult =>
  html`<section class="card"><table class="figures">
    <thead><tr>${heads.map((head) => (head ? html`<th>${head}</th>` : html`<td></td>`))}</tr></thead>
    <tbody>
      ${rows.map(
        ([name = '', ...values]) =>
          html`<tr><th scope="row">${name}</th>${values.map((value) => html`<td>${Number.isNaN(Number(value)) ? value : groupDigits(value)}</td>`)}</tr>`,
      )}
    </tbody>
  </table></section>`;
