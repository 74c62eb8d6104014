/*
 * Makes up news lists, single news items, a company search and a list of commodities. newsOf()
 * creates the same items again for each question from section, part and place, so nothing is kept
 * between a list and a later request for one of its texts. The newsid carries those three values
 * and is the link between the two requests. Times alone follow the world's clock.
 */
import type { World } from '../types';
import { codeOf, companies, companyOf, moment, page, type Row } from './answer';

/**
 * Some entries carry tags and entities, so whoever shows a heading must expect markup in it.
 */
const HEADLINES = [
  'Markets open higher as banks lead',
  'Steel makers raise prices from Monday',
  '<b>Rupee</b> &amp; bonds steady against the dollar',
  'Exporters hopeful of a trade pact',
  'Refiners gain as crude eases',
  'Rains ahead of schedule, farm shares up',
  'Carmakers report record sales',
  'Lenders cut rates on home loans',
];
const HOUR_MS = 3_600_000;
const ITEMS = 34;

const body = (heading: string) =>
  `<p>${heading}.</p><p>Traders expect <b>calm</b> dealings until the &ldquo;policy&rdquo; is announced.</p>`;

/** Only the first items bring their text at once; that of others is asked for. */
function newsOf(world: World, section: string, part: string): Row[] {
  // The whole list is made even when one item is wanted, because the place in it identifies the
  // item.
  return Array.from({ length: ITEMS }, (_, place) => {
    const at = moment(world.now() - place * HOUR_MS);
    // The part shifts where the headlines start, so sections differ: part '15' begins at 15 % 8 =
    // 7, the last headline, and then goes on from the first. The number in brackets keeps repeated
    // headlines apart.
    const Heading = `${HEADLINES[(place + Number(part || 0)) % HEADLINES.length]} (${place + 1})`;
    return {
      newsid: `${section}.${part}.${place}`,
      Heading,
      Details: place < 3 ? body(Heading) : '',
      Newsdate: at,
      NewsTime: at.slice(11),
      Caption: 'Markets',
    };
  });
}

type Tables = Record<string, Row[] | undefined>;

export const newsAnswers: Record<string, (world: World, query: URLSearchParams) => Tables> = {
  GetNewsSection(world, query) {
    const asked = query.get('NewsID');
    const word = (name: string) => query.get(name) ?? '';
    if (asked) {
      // Reverses the newsid: "7.15.4" is section 7, part 15, place 4. An id without a usable place
      // finds no item and gives an empty table.
      const [section = '', part = '', place] = asked.split('.');
      const item = newsOf(world, section, part)[Number(place)];
      // The text is filled in anew here because newsOf() leaves it empty from the fourth item on.
      return { Table: item ? [{ ...item, Details: body(String(item['Heading'])) }] : [] };
    }
    const all = newsOf(world, word('SecId'), word('SubSecId'));
    // TotalRows counts the whole list, not the page, so that the caller can work out how many
    // pages there are.
    return {
      Table: page(all, word('PageNo'), word('PageSize')),
      Table1: [{ TotalRows: String(all.length) }],
    };
  },
  GetNewCompanyNews(world, query) {
    const company = companyOf(world, query.get('Fincode') ?? '');
    const all = newsOf(world, '7', '15').map(({ newsid, Newsdate }, place) => {
      const News_Head = `${company?.company ?? ''}: ${place % 2 ? 'new order' : 'results of the quarter'}`;
      return {
        newsid: newsid!,
        s_name: company?.symbol ?? '',
        News_Head,
        News_Body: body(News_Head),
        News_date: Newsdate!,
      };
    });
    // An unknown company gets an empty table, although rows with blank names were made above.
    const rows = company ? all.slice(0, 12) : [];
    return { Table: page(rows, query.get('PageNo') ?? '1', query.get('PageSize') ?? '10') };
  },
  GetCommodityNews: (world, query) => ({
    Table: newsOf(world, '3', '5')
      .slice(0, 4)
      .map((row) => ({ ...row, Caption: String(query.get('Fincode')) })),
  }),
  /** Companies whose symbol or code begins with the text. */
  GetCompanyListfull: (world, query) => {
    // Symbols match by their beginning, but a SCRIPCODE must match as a whole. That code is the
    // token of the listing in segment 3 with the same isin.
    const text = (query.get('SearchTxt') ?? '').toUpperCase();
    return {
      Table: companies(world)
        .map(({ symbol, company, isin }) => ({
          SYMBOL: symbol,
          S_NAME: company,
          FINCODE: codeOf(world, symbol),
          SCRIPCODE: world.scrips.find((scrip) => scrip.segment === 3 && scrip.isin === isin)?.token ?? '',
        }))
        .filter(({ SYMBOL, SCRIPCODE }) => SYMBOL.startsWith(text) || SCRIPCODE === text),
    };
  },
  GEtCommaster: (world) => {
    // A commodity has a scrip for each contract, so the Set below reduces them to one entry per
    // symbol. Its ID is 201 plus the order of first appearance and changes if the scrips are
    // reordered.
    const commodities = world.scrips.filter(({ segment }) => segment === 5 || segment === 7);
    return {
      Table: [...new Set(commodities.map(({ symbol }) => symbol))].map((symbol, place) => ({
        CommodityName: symbol.charAt(0) + symbol.slice(1).toLowerCase(),
        CommodityID: String(201 + place),
      })),
    };
  },
};
