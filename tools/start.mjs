#!/usr/bin/env node
import { networkInterfaces } from 'node:os';
import { parseArgs } from 'node:util';
import { installPackages, root } from './install.mjs';

const { values: options } = parseArgs({
  options: {
    port: { type: 'string' },
    host: { type: 'string' },
    dev: { type: 'boolean' },
    help: { type: 'boolean' },
  },
});

// Help ends the run here, before anything is installed, built or started.
if (options.help) {
  console.log(`npm start -- [--port 8100] [--host 0.0.0.0] [--dev]

Builds the application and serves it with the practice broker.
  --port  port of the application, with --dev that of its broker; a free one near 8100 when left out
  --host  0.0.0.0 lets a phone in the same network open it
  --dev   serves the sources: a change shows at once, and who was logged in still is`);
  process.exit(0);
}

// A static import of build.mjs would be loaded before this line ran, so it waits in a dynamic one
// until the packages are there.
installPackages();
const { buildSite, keyFolder, loadBroker, runFolder, settingsFor } = await import('./build.mjs');
const folder = runFolder();
const { startBroker, CODE } = await loadBroker(folder);

const site = `${folder}/site`;
const host = options.host ?? '127.0.0.1';
const broker = await startOnFreePort(options.port ? Number(options.port) : undefined);
// A phone cannot reach this machine as 127.0.0.1.
const reachable = (url) => (host === '0.0.0.0' ? url.replace(/localhost|127\.0\.0\.1/, ownAddress()) : url);
let address = reachable(broker.address);
let server;
if (options.dev) {
  const { createServer } = await import('vite');
  // Vite takes VITE_ variables from the environment when it is created, so they are set first; at
  // this point the address is still the broker's.
  Object.assign(process.env, settingsFor(`${address}/`, broker.publicKey));
  server = await createServer({
    root,
    server: { host, port: 5173, fs: { deny: ['.env', '.env.*', '**/.git/**', '**/.practice/**'] } },
  });
  await server.listen();
  // each change of the sources loads the page anew
  broker.world.configuration['AUTO_LOGIN_FLAG'] = 'ON';
  // The URLs are known only after listening, and the port may differ from 5173 when that is taken.
  address = reachable(server.resolvedUrls.local[0]);
} else {
  // The build needs the key of a broker that runs, so it follows the start.
  await buildSite(site, broker.publicKey);
}

const [account] = broker.world.accounts;
console.log(`
  Open      ${address}
  User      ${account.userId}
  Password  ${account.password}
  Code      ${CODE}, wherever one is asked for

  Money and markets are invented, and open day and night.
${host === '0.0.0.0' ? installedOnPhone() : ''}
  Ctrl+C ends it.
`);

for (const signal of ['SIGINT', 'SIGTERM'])
  process.once(signal, async () => {
    // Without --dev there is no server, and the undefined in its place counts as done. A second
    // signal of the same kind finds no handler and ends the process at once.
    await Promise.all([server?.close(), broker.stop()]);
    process.exit(0);
  });

function installedOnPhone() {
  // Takes the broker's own address, because with --dev the variable above holds Vite's.
  const known = settingsFor(`${reachable(broker.address)}/`, broker.publicKey);
  const settings = Object.entries(known).map(([name, value]) => `${name}='${value}'`);
  return `\n  To install it on a phone, with this broker:\n  ${settings.join(' ')} npm run phone -- android\n`;
}

function ownAddress() {
  const addresses = Object.values(networkInterfaces()).flat();
  return addresses.find(({ family, internal }) => family === 'IPv4' && !internal)?.address ?? '127.0.0.1';
}

async function startOnFreePort(wanted) {
  // A port that was asked for is tried once. Otherwise the search goes from 8100 up to 8199: with
  // 8100 and 8101 taken, it ends at 8102.
  for (let port = wanted ?? 8100; ; port++) {
    try {
      // Without the await a rejected start would leave the function past this catch.
      return await startBroker({ host, port, site, pace: 400, keyFolder });
    } catch (error) {
      if (error.code !== 'EADDRINUSE' || wanted || port >= 8199) {
        console.error(error.code === 'EADDRINUSE' ? `Port ${port} is taken.` : error);
        process.exit(1);
      }
    }
  }
}
