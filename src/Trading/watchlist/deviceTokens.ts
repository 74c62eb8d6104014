import { numberOr } from '../../Common/numbers';
import { lookUpToken } from '../../Services/content/tokenLookUp';
import { type DeviceScrip, readDeviceList, writeDeviceList } from './deviceList';

const hasToken = ({ Token }: DeviceScrip): boolean => numberOr(Token, 0) > 0;

/**
 * Scrips that came into the list by their names get their tokens from the broker. One that he doesn't know goes; one
 * without an answer waits for the next time.
 */
export async function fillDeviceTokens(): Promise<void> {
  const lacking = readDeviceList().filter((entry) => !hasToken(entry));
  if (lacking.length === 0) return;
  const found = new Map<string, string | undefined>();
  await Promise.all(
    lacking.map(async (entry) =>
      found.set(JSON.stringify(entry), await lookUpToken({ ...entry, ...entry.ScripDet })),
    ),
  );
  const list = readDeviceList().flatMap((entry) => {
    const token = hasToken(entry) ? undefined : found.get(JSON.stringify(entry));
    if (token === undefined) return [entry];
    return token === '' ? [] : [{ ...entry, Token: token, ScripDet: { ...entry.ScripDet, Token: token } }];
  });
  writeDeviceList(list);
}
