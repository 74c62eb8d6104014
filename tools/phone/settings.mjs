import { networkInterfaces } from 'node:os';

/** What an application cannot do without. In a browser the address may be the page's own. */
const REQUIRED = {
  VITE_BASE_URL: {
    form: /./,
    what: 'the address of the broker’s services, such as https://trade.example.in/',
  },
  VITE_RSA_PUBLIC_KEY: {
    // with the private half, which has further parts, everybody could read passwords
    form: /^\s*<RSAKeyValue>\s*<Modulus>[\w+/=\s]+<\/Modulus>\s*<Exponent>[\w+/=\s]+<\/Exponent>\s*<\/RSAKeyValue>\s*$/,
    what: 'the public key of the broker’s server as RSAKeyValue text, with its <Modulus> and <Exponent> alone',
  },
};

export function requireSetting(settings, name) {
  const value = settings[name] ?? '';
  const { form, what } = REQUIRED[name];
  if (form.test(value)) return;
  throw new Error(
    `${name} is ${value ? 'not' : 'missing:'} ${what}. Set it in the environment or in .env.production.local.`,
  );
}

const OWN_NETWORK =
  /^(localhost|.+\.local|127\.[\d.]+|10\.[\d.]+|192\.168\.[\d.]+|172\.(1[6-9]|2\d|3[01])\.[\d.]+)$/;

/**
 * The host that may be reached without https: a broker in the developer's own network; nothing for any other.
 * Settings that serve no phone end in a sentence for the developer.
 */
export function plainHost(settings) {
  const asksForAddress = settings.VITE_TEST_BUILD === 'true' && !settings.VITE_BASE_URL;
  if (!asksForAddress) requireSetting(settings, 'VITE_BASE_URL');
  requireSetting(settings, 'VITE_RSA_PUBLIC_KEY');
  if (asksForAddress) return undefined;
  const address = URL.canParse(settings.VITE_BASE_URL) ? new URL(settings.VITE_BASE_URL) : undefined;
  if (address?.protocol === 'https:') return undefined;
  if (address?.protocol === 'http:' && isNear(address.hostname)) return address.hostname;
  throw new Error(
    `VITE_BASE_URL is "${settings.VITE_BASE_URL}": a phone needs a whole address that begins with https://. ` +
      'Only a broker in your own network may do with http://, for development.',
  );
}

/** The host of the broker's services, where they have https: it is never reached without. */
export function secureHost({ VITE_BASE_URL = '' }) {
  const address = URL.canParse(VITE_BASE_URL) ? new URL(VITE_BASE_URL) : undefined;
  return address?.protocol === 'https:' ? address.hostname : undefined;
}

function isNear(host) {
  const own = Object.values(networkInterfaces()).flat();
  return OWN_NETWORK.test(host) || own.some(({ address }) => address === host);
}

/** The version that a client reads, and the number by which the stores tell which one is newer. */
export function versionOf(version) {
  const [, ...parts] = /^(\d+)\.(\d{1,3})\.(\d{1,3})$/.exec(version) ?? [];
  if (parts.length === 0)
    throw new Error(
      `The version in package.json is "${version}": the stores take numbers only, such as 1.2.3.`,
    );
  const [major, minor, patch] = parts.map(Number);
  return { name: version, code: major * 1_000_000 + minor * 1000 + patch };
}
