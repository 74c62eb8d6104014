import { readFile, stat } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { networkInterfaces } from 'node:os';
import { extname, join, normalize, sep } from 'node:path';
import { promisify } from 'node:util';
import { gzip, gzipSync } from 'node:zlib';
import type { PageReply } from './types';

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.woff2': 'font/woff2',
  '.ico': 'image/x-icon',
};

const PACKED = { 'Content-Encoding': 'gzip', Vary: 'Origin, Accept-Encoding' };

/** The application may come from another origin than its services: a phone, Vite's own server. */
export function allowOrigins(request: IncomingMessage, response: ServerResponse): void {
  response.setHeader('Access-Control-Allow-Origin', request.headers.origin ?? '*');
  response.setHeader('Vary', 'Origin');
}

/**
 * A page from elsewhere that a developer has open must neither steer the broker nor read what he was told, also
 * when its own name leads to this machine.
 */
export function isFromHere({ headers: { host = '', origin } }: IncomingMessage): boolean {
  const names = Object.values(networkInterfaces()).flatMap((each) => each?.map(({ address }) => address));
  const isOwn = ['localhost', '[::1]', ...names].includes(host.replace(/:\d+$/, ''));
  return isOwn && (origin === undefined || origin === `http://${host}`);
}

/** No service has anything to say to it. The way there takes its time, as it does to a real server. */
export function answerFromAfar(response: ServerResponse): void {
  setTimeout(() => response.writeHead(204).end(), 200);
}

export function answerPreflight(request: IncomingMessage, response: ServerResponse): void {
  response.writeHead(204, {
    'Access-Control-Allow-Methods': 'GET, POST, PUT, DELETE',
    'Access-Control-Allow-Headers': request.headers['access-control-request-headers'] ?? 'Content-Type',
    'Access-Control-Max-Age': '600',
  });
  response.end();
}

export async function readBody(request: IncomingMessage): Promise<string> {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk as Buffer);
  return Buffer.concat(chunks).toString('utf8');
}

export function send(response: ServerResponse, { status = 200, type, body, headers }: PageReply): void {
  const isPacked = body.length > 1000 && isPackable(response, type) && !headers?.['Content-Encoding'];
  response.writeHead(status, {
    'Content-Type': type,
    'Cache-Control': 'no-store',
    ...(isPacked && PACKED),
    ...headers,
  });
  response.end(isPacked ? gzipSync(body) : body);
}

const isPackable = ({ req }: ServerResponse, type: string) =>
  /^text|json|svg/.test(type) && /\bgzip\b/.test(String(req.headers['accept-encoding']));

export function sendJson(response: ServerResponse, value: unknown, status = 200): void {
  send(response, { status, type: TYPES['.json']!, body: JSON.stringify(value) });
}

const pack = promisify(gzip);
const packed = new Map<string, { tag: string; body: Buffer }>();

/** A file of the built application, with the headers that the README advises; false when there is none. */
export async function sendSite(
  site: string | undefined,
  path: string,
  response: ServerResponse,
): Promise<boolean> {
  if (!site) return false;
  const file = normalize(join(site, path.endsWith('/') ? `${path}index.html` : path));
  if (!file.startsWith(normalize(site) + sep)) return false;
  const facts = await stat(file).catch(() => undefined);
  if (!facts?.isFile()) return false;
  const tag = `"${facts.mtimeMs}-${facts.size}"`;
  const type = TYPES[extname(file)] ?? 'application/octet-stream';
  const isPacked = isPackable(response, type);
  const headers = {
    'Cache-Control': path.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache',
    ETag: tag,
    ...(isPacked && PACKED),
  };
  if (response.req.headers['if-none-match'] === tag) response.writeHead(304, headers).end();
  else send(response, { type, body: isPacked ? await packedOnce(file, tag) : await readFile(file), headers });
  return true;
}

async function packedOnce(file: string, tag: string): Promise<Buffer> {
  const known = packed.get(file);
  if (known?.tag === tag) return known.body;
  const body = await pack(await readFile(file));
  packed.set(file, { tag, body });
  return body;
}
