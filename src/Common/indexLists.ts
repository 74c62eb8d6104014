import { askEarly, callOnce } from './earlyCall';
import { Global } from './Global';
import { tagValues } from './text';

const COMBINED_MARKETS = 104;

/** What the broker puts at the top. */
function topIndices(template: string) {
  const { QCToken, BlockTemplateId } = Global.User;
  const request = tagValues([
    ['template', template],
    ['blockTemplate', QCToken === '' ? COMBINED_MARKETS : BlockTemplateId],
  ]);
  return [Global.URL_TESSVALWCF, 'LoadBlockIndices', request] as const;
}

function allIndices(template: string) {
  const method = Global.User.QCToken === '' ? 'ZorvaLoadAllIndices' : 'LoadAllIndices';
  const request = tagValues([
    ['template', template],
    ['userProduct', 'HTML5'],
  ]);
  return [Global.URL_TESSVALWCF, method, request] as const;
}

export const loadTopIndices = () => callOnce(...topIndices(Global.User.SITemplateId));
export const loadAllIndices = () => callOnce(...allIndices(Global.DefaultSITemplate));

/** For a client who is about to see the market. Few have rights that lead to other indices: those ask again. */
export const askTopIndicesEarly = () => askEarly(...topIndices(Global.User.SITemplateId));

/** A guest's first screen shows both lists: they are on their way while the rest of the start goes on. */
export function askGuestIndicesEarly(template: string): void {
  askEarly(...topIndices(template));
  askEarly(...allIndices(template));
}
