/*
 * Keeps one RSA key pair in a folder, hands out its public half as XML and decrypts what clients
 * encrypt with it. A pair comes only from `open`, which ends in `read` whether it found key.json
 * or made it, so processes that share a folder share one pair. Both decrypting methods go through
 * `decrypt`, which answers undefined instead of throwing.
 */
import { generateKeyPairSync, randomBytes } from 'node:crypto';
import { linkSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { sha1 } from '@noble/hashes/legacy.js';
import { mgf1, OAEP, PKCS1_KEM } from 'micro-rsa-dsa-dh/rsa.js';

const BITS = 512;
const oaep = OAEP(sha1, mgf1(sha1));

/** The broker's key pair. The application gets the public half with its build. */
export class KeyPair {
  private readonly modulus: bigint;
  private readonly secret: bigint;

  private constructor(private readonly key: JsonWebKey) {
    this.modulus = number(key.n!);
    this.secret = number(key.d!);
  }

  /** Reads the pair of this folder, or makes it. */
  static open(folder: string): KeyPair {
    const path = join(folder, 'key.json');
    try {
      return KeyPair.read(path);
    } catch {
      const { privateKey } = generateKeyPairSync('rsa', { modulusLength: BITS });
      const text = JSON.stringify(privateKey.export({ format: 'jwk' }));
      mkdirSync(folder, { recursive: true });
      // The pair is written in full under a name of its own and only then linked to key.json. A
      // link fails when its target exists, so no reader meets a half-written file and no pair in
      // use is replaced.
      const draft = `${path}.${process.pid}.${randomBytes(4).toString('hex')}`;
      writeFileSync(draft, text, { mode: 0o600 });
      try {
        linkSync(draft, path);
      } catch {
        // another process was first: its pair holds
      }
      rmSync(draft);
      return KeyPair.read(path);
    }
  }

  private static read(path: string): KeyPair {
    return new KeyPair(JSON.parse(readFileSync(path, 'utf8')));
  }

  get xml(): string {
    const part = (text: string) => Buffer.from(text, 'base64url').toString('base64');
    return `<RSAKeyValue><Modulus>${part(this.key.n!)}</Modulus><Exponent>${part(this.key.e!)}</Exponent></RSAKeyValue>`;
  }

  /** Passwords travel in OAEP with SHA-1, "/" and "=" escaped. */
  password(escaped: string): string | undefined {
    return this.decrypt(escaped.replaceAll('::', '/').replaceAll('**', '='), oaep);
  }

  /** Session tokens travel in PKCS#1 v1.5. */
  token(text: string): string | undefined {
    return this.decrypt(text, PKCS1_KEM);
  }

  private decrypt(text: string, scheme: typeof PKCS1_KEM): string | undefined {
    const block = new Uint8Array(Buffer.from(text, 'base64'));
    // An RSA block is as long as the modulus: 512 bits make 64 bytes.
    if (block.length !== BITS / 8) return undefined;
    try {
      return new TextDecoder().decode(scheme.decrypt({ n: this.modulus, d: this.secret }, block));
    } catch {
      return undefined;
    }
  }
}

function number(text: string): bigint {
  // Big-endian bytes read as one hex number: "AQAB" becomes 0x010001, which is 65537.
  return BigInt(`0x${Buffer.from(text, 'base64url').toString('hex')}`);
}
