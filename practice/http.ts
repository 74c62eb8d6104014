import { readFile } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { networkInterfaces } from 'node:os';
import { extname, join, normalize, sep } from 'node:path';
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

export function send(response: ServerResponse, page: PageReply): void {
  response.writeHead(page.status ?? 200, {
    'Content-Type': page.type,
    'Cache-Control': 'no-store',
    ...page.headers,
  });
  response.end(page.body);
}

export function sendJson(response: ServerResponse, value: unknown, status = 200): void {
  send(response, { status, type: TYPES['.json']!, body: JSON.stringify(value) });
}

/** A file of the built application; undefined when there is none. */
export async function readSite(site: string | undefined, path: string): Promise<PageReply | undefined> {
  if (!site) return undefined;
  const file = normalize(join(site, path.endsWith('/') ? `${path}index.html` : path));
  if (!file.startsWith(normalize(site) + sep)) return undefined;
  try {
    return { type: TYPES[extname(file)] ?? 'application/octet-stream', body: await readFile(file) };
  } catch {
    return undefined;
  }
}
