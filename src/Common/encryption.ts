import { sha1 } from '@noble/hashes/legacy.js';
import { type KEM, mgf1, OAEP, PKCS1_KEM, type PublicKey } from 'micro-rsa-dsa-dh/rsa.js';
import { settings } from './settings';

const PASSWORD_PADDING = OAEP(sha1, mgf1(sha1));

/** What fits depends on the server's key: with 512 bits 22 bytes; a longer password throws. */
export function encryptPassword(password: string): string {
  return encrypt(PASSWORD_PADDING, password);
}

export function encryptSessionToken(token: string): string {
  return encrypt(PKCS1_KEM, token);
}

function encrypt(padding: KEM, text: string): string {
  return bytesToBase64(padding.encrypt(serverKey(), new TextEncoder().encode(text)));
}

function serverKey(): PublicKey {
  return { n: keyPart('Modulus'), e: keyPart('Exponent') };
}

function keyPart(name: string): bigint {
  const text = new RegExp(`<${name}>([^<]+)</${name}>`).exec(settings.rsaPublicKey)?.[1];
  if (!text) throw new Error('This build has no key of the server');
  let digits = '';
  for (const character of atob(text.trim())) digits += character.charCodeAt(0).toString(16).padStart(2, '0');
  return BigInt(`0x${digits}`);
}

export function bytesToBase64(bytes: Uint8Array): string {
  let characters = '';
  for (const byte of bytes) characters += String.fromCharCode(byte);
  return btoa(characters);
}
