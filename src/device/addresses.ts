const WEB = ['http:', 'https:'];
const OUTSIDE = [...WEB, 'tel:', 'sms:', 'mailto:', 'market:', 'itms-apps:'];

export const webAddress = (text: string): string | undefined => allowed(text, WEB);
export const outsideAddress = (text: string): string | undefined => allowed(text, OUTSIDE);

/** Older iPhones open no address that holds one of these as it is. */
export const strictAddress = (address: string): string =>
  address.replace(/[{}|\\^`]/g, (sign) => encodeURIComponent(sign));

/** Whose page stands at an address; nothing where it is no page of the web. */
export function originOf(address: string): string | undefined {
  const page = webAddress(address);
  return page && new URL(page).origin;
}

/**
 * Addresses come from servers and masters: one that would run a script or read a file opens nothing. An empty
 * one would be the application's own.
 */
function allowed(text: string, schemes: string[]): string | undefined {
  if (text.trim() === '') return undefined;
  try {
    const address = new URL(text, globalThis.location?.href);
    return schemes.includes(address.protocol) ? address.href : undefined;
  } catch {
    return undefined;
  }
}
