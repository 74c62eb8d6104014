import { Global } from '../../Common/Global';
import { type ListPage, PagedList } from '../../Common/pagedList';
import { callService, replyOf } from '../../Common/service';

interface MessagePage extends ListPage<string> {
  /** Why there is none, in the server's words. */
  told: string;
}

interface MessageSource<Message> {
  method: string;
  /** The request without its session token; nothing asks for nothing. */
  request(page: number): string | undefined;
  read(fields: readonly string[]): Message;
  /** Lists without it come whole. */
  pageSize?: number;
  /** Its list counts whatever the status beside it says. */
  ignoresStatus?: true;
}

export type MessageRow<Message> = Message & { key: string };
export type MessageList<Message> = PagedList<MessageRow<Message>, MessagePage>;

/** New messages push the others on to the next page; the same text may stand in a list twice. */
const numbered = (texts: readonly string[]): string[] => {
  const times = new Map<string, number>();
  return texts.map((text) => {
    const time = (times.get(text) ?? 0) + 1;
    times.set(text, time);
    return `${time}|${text}`;
  });
};

export function messageList<Message>(
  { method, request, read, pageSize, ignoresStatus }: MessageSource<Message>,
  changed: () => void,
): MessageList<Message> {
  return new PagedList(
    {
      name: method,
      load: async (page) => {
        const asked = request(page);
        if (asked === undefined) return { records: [], isLast: true, told: '' };
        const reply = await replyOf(
          callService(Global.URL_TRADINGWCF, method, `${asked}/${Global.User.QCToken}`),
        );
        if (!reply) return undefined;
        const { ResponseStatus, ResponseString: text, Messages } = reply;
        const isList = text.includes('|');
        if (!ResponseStatus && !(isList && ignoresStatus))
          return { records: [], isLast: true, told: (isList ? '' : text) || Messages?.[0] || '' };
        const texts = text === '' ? [] : text.split('$');
        const isLast = pageSize === undefined || texts.length < pageSize;
        return { records: numbered(texts), isLast, told: '' };
      },
      read: (record) => ({ ...read(record.split('|').slice(1)), key: record }),
      key: ({ key }) => key,
    },
    changed,
  );
}

/** "No Data Found!", or what the server says instead. */
export const noMessages = <Message>({ page }: MessageList<Message>): string => page?.told || 'No Data Found!';
