import { Global } from '../Global';
import { callForDevice } from '../service';

const known = new Map<string, string>();

/** A page that the broker has written, loaded once; empty when it cannot be had. */
export async function legalText(
  method: 'GetClientPolicyApps' | 'GetTermsConditionApps' | 'GetAboutUsDetailsApps',
): Promise<string> {
  let text = known.get(method);
  if (text) return text;
  const answer = await callForDevice(Global.URL_TESSVALWCF, method);
  text = answer.outcome === 'reply' ? (answer.reply.ResponseString ?? '') : '';
  known.set(method, text);
  return text;
}
