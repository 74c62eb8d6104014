import { constants, generateKeyPairSync, type KeyObject, privateDecrypt } from 'node:crypto';
import { beforeAll, expect, test } from 'vitest';
import { Global } from './Global';
import { settings } from './settings';
import { secretField } from './text';

let privateKey: KeyObject;

function useKey(modulusLength: number): void {
  const pair = generateKeyPairSync('rsa', { modulusLength });
  privateKey = pair.privateKey;
  const { n, e } = pair.publicKey.export({ format: 'jwk' });
  const [modulus, exponent] = [n, e].map((part) => Buffer.from(part!, 'base64url').toString('base64'));
  settings.rsaPublicKey = `<RSAKeyValue><Modulus>${modulus}</Modulus><Exponent>${exponent}</Exponent></RSAKeyValue>`;
}

beforeAll(() => useKey(512));

const opened = (text: string, padding: number) =>
  privateDecrypt({ key: privateKey, padding, oaepHash: 'sha1' }, Buffer.from(text, 'base64'));

test('the server reads a password in its own padding, and each time it looks different', () => {
  for (const password of ['secret1', 'a'.repeat(22), 'é'.repeat(11)]) {
    const texts = [Global.CommonMethods.EncryptPwd(password), Global.CommonMethods.EncryptPwd(password)];
    expect(texts[0]).not.toBe(texts[1]);
    for (const text of texts) {
      expect(text).toMatch(/^.{86}==$/);
      expect(opened(text, constants.RSA_PKCS1_OAEP_PADDING).toString()).toBe(password);
      expect(secretField(text)).not.toMatch(/[/=]/);
    }
  }
  expect(() => Global.CommonMethods.EncryptPwd('a'.repeat(23))).toThrow();
  expect(() => Global.CommonMethods.EncryptPwd('é'.repeat(12))).toThrow();
});

test('a session token is padded with random bytes, none of them 0', () => {
  const token = '0123456789abcdef0123456789abcdef';
  const block = opened(Global.CommonMethods.EncryptQCToken(token), constants.RSA_NO_PADDING);
  const end = block.indexOf(0, 2);
  expect([block[0], block[1], block.subarray(end + 1).toString()]).toEqual([0, 2, token]);
  expect(() => Global.CommonMethods.EncryptQCToken('a'.repeat(54))).toThrow();
});

test('a stronger key takes longer passwords; without a key nothing is sent', () => {
  useKey(1024);
  const password = 'a'.repeat(60);
  const text = Global.CommonMethods.EncryptPwd(password);
  expect(opened(text, constants.RSA_PKCS1_OAEP_PADDING).toString()).toBe(password);
  settings.rsaPublicKey = '';
  expect(() => Global.CommonMethods.EncryptPwd('secret1')).toThrow('no key');
});
