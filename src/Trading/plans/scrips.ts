import { ofClient } from '../../Common/clientFields';
import { Global } from '../../Common/Global';
import { callService } from '../../Common/service';
import { plainField, tagValues } from '../../Common/text';
import { askPlans, templateField } from './service';

/** A share that a plan can buy or sell. */
export interface PlanScrip {
  Code: string;
  Symbol: string;
  /** "NSEEQ" and the like, as the service of plans names exchanges. */
  Exchange: string;
  Series: string;
  Company: string;
  Marketlot: string;
}

const EXCHANGES: Readonly<Record<string, string | undefined>> = { 1: 'NSEEQ', 8: 'BSEEQ' };

/** "ABCIND:EQ", as the field of the form shows it. */
export const labelOf = ({ Symbol: symbol, Series }: PlanScrip): string => `${symbol}:${Series}`;

/** How a stored plan names its scrip. */
export function readKey(key: string): PlanScrip {
  const [Code = '', symbol = '', Exchange = '', Series = '', Company = '', Marketlot = ''] = key.split(':');
  return { Code, Symbol: symbol, Exchange, Series, Company, Marketlot };
}

export function readFound(text: string): PlanScrip[] {
  return text
    .split('#')
    .filter((record) => record.indexOf(':') > 0)
    .map((record) => {
      const [symbol = '', Company = '', Code = '', Series = '', segment = '', Marketlot = ''] =
        record.split(':');
      return { Code, Symbol: symbol, Exchange: EXCHANGES[segment] ?? 'MCXSXEQ', Series, Company, Marketlot };
    });
}

/** Shares whose symbol or company has the text; nothing without an answer, or when the service has refused it. */
export async function findScrips(exchange: string, text: string): Promise<PlanScrip[] | undefined> {
  const request = tagValues([
    templateField(),
    ['segment', exchange],
    ['instrument', 'EQUITIES'],
    ['text', plainField(text)],
  ]);
  const result = await callService(
    Global.URL_EQSIPWCF,
    'LoadScripSymbols',
    `${request}/${Global.User.QCToken}`,
  );
  if (result.outcome !== 'reply') return undefined;
  const { ResponseStatus, ResponseString } = result.reply;
  const found = readFound(ResponseString);
  return found.length > 0 || ResponseStatus || ResponseString === '' ? found : undefined;
}

/** As the service words it: a message may stand in its place. */
export async function GetLTP({ Exchange, Code }: PlanScrip): Promise<string> {
  const result = await askPlans('GetLTPDetails', [
    ...ofClient('userId', 'groupId'),
    ['segment', Exchange],
    ['token', Code],
    templateField(),
  ]);
  return result.outcome === 'reply' && result.reply.ResponseStatus ? result.reply.ResponseString : '';
}
