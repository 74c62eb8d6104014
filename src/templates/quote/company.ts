import { html, nothing, type TemplateResult } from 'lit-html';
import { newsRows } from '../../directives/newsRows';
import { choice, dropdown, facts, placeholder } from '../../framework';
import type { ResultsKind, StatementType, Table } from '../../Services/content/companies';
import type { CompanySection } from '../../Trading/quote/company';
import type { SectionContent } from '../../Trading/quote/sections';
import { groupDigits } from '../../Trading/scrips/prices';

const TYPES: StatementType[] = ['Standalone', 'Consolidated'];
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

const periods = (section: CompanySection, names: readonly string[]) => {
  const data = names.map((name) => ({ Name: name, Value: name }));
  return html`<div class="compared">
    ${dropdown(section, 'first', { data, label: 'Period' })}
    ${dropdown(section, 'second', { data, label: 'Compared with' })}
  </div>`;
};

function compared(
  { first, second }: CompanySection,
  { rows }: NonNullable<SectionContent['statement']>,
): Table {
  const shown = [first, second].filter(Boolean);
  return {
    heads: ['', ...shown],
    rows: rows.map(({ caption, figures }) => [caption, ...shown.map((name) => figures[name] ?? '')]),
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
