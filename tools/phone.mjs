#!/usr/bin/env node
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { installPackages, root } from './install.mjs';

/**
 * For each platform: where its Firebase file is expected, which plug-ins it does without, and what
 * the developer does next.
 */
const PLATFORMS = {
  android: {
    firebase: 'android/app/google-services.json',
    // its buttons under a message are for iOS
    unused: ['@capacitor/local-notifications'],
    next: 'Open the folder android in Android Studio.',
  },
  ios: {
    firebase: 'ios/App/App/GoogleService-Info.plist',
    unused: [],
    next: 'Open ios/App/App.xcodeproj in Xcode, on a Mac.',
  },
};

/** Plug-ins that end the application when it holds no Firebase file. */
const FOR_MESSAGES = [
  '@capacitor/push-notifications',
  '@capacitor/local-notifications',
  '@capacitor-community/fcm',
];

/** Of Android, where it is a part that gets old by itself. The build is made for it as well. */
const MIN_WEB_VIEW = 110;

/**
 * A folder with packages of its own, apart from those of the application.
 */
const COMMAND_LINE = `${root}tools/phone/`;
const COMMAND_LINE_NODE = 24;

const platform = process.argv[2] ?? '--help';
if (platform === '--help') {
  console.log(`npm run phone -- android
npm run phone -- ios

Makes the project from which Android Studio or Xcode builds the application, or brings it up to date.
One step needs Node ${COMMAND_LINE_NODE} or newer: where yours is older, one is installed for it.`);
} else if (Object.hasOwn(PLATFORMS, platform)) {
  // Whatever throws on the way ends here as a plain message and a failing exit code.
  await makeProject(PLATFORMS[platform]).catch((error) => {
    console.error(`\n${error.message}`);
    process.exitCode = 1;
  });
} else {
  console.error(`"${platform}" is neither android nor ios.`);
  process.exitCode = 1;
}

async function makeProject({ firebase, unused, next }) {
  // Vite and the modules of the phone are imported only after this, inside the function: at the
  // top of the file they would be looked for before the packages are there.
  installPackages();
  const { build, loadEnv } = await import('vite');
  const { plainHost, secureHost, versionOf } = await import('./phone/settings.mjs');
  const { drawPictures, readColours } = await import('./phone/pictures.mjs');
  const { takePlace } = await import('./phone/files.mjs');
  const { fill } = await import(`./phone/${platform}.mjs`);

  const settings = loadEnv('production', root, 'VITE_');
  const host = plainHost(settings);
  const { dependencies, version } = readJson('package.json');
  const facts = {
    version: versionOf(version),
    plainHost: host,
    secureHost: secureHost(settings),
    messages: existsSync(root + firebase),
  };
  // Without the Firebase file the plug-ins for messages stay out as well, since they would end the
  // application.
  const left = [...unused, ...(facts.messages ? [] : FOR_MESSAGES)];
  // A dependency counts as a plug-in if its own package.json has a "capacitor" entry.
  const plugins = Object.keys(dependencies).filter(
    (name) => !left.includes(name) && readJson(`node_modules/${name}/package.json`).capacitor,
  );

  console.log('Building the application ...');
  await build({ root, logLevel: 'warn', build: { reportCompressedSize: false } });

  console.log('Making the project ...');
  // The new project grows beside the earlier one, as "android.new" for instance, so a failure
  // before the exchange leaves the earlier one in place. Remains of a run that broke off are
  // removed first.
  const made = `${root}${platform}.new`;
  rmSync(made, { recursive: true, force: true });
  // Later entries win over those of capacitor.config.json. The paths start from tools/phone, where
  // the command line runs, so "../../dist" is the build just made. Mixed content is allowed only
  // when there is a host without https.
  runCommandLine({
    ...readJson('capacitor.config.json'),
    webDir: '../../dist',
    server: { errorPath: 'old-phone.html' },
    includePlugins: plugins,
    [platform]: {
      path: `../../${platform}.new`,
      minWebViewVersion: MIN_WEB_VIEW,
      ...(host && { allowMixedContent: true }),
    },
  });
  const earlier = root + platform;
  // Gets the earlier project too, so this has to come before takePlace().
  await fill(made, { ...facts, earlier, plugins, colours: readColours(), draw: drawPictures });
  takePlace(made, earlier);

  console.log(`\n${next}`);
  if (host) console.log(`It is for development: it reaches ${host} without https.`);
  if (!facts.messages)
    console.log(
      `It takes no messages: for them put the file of your Firebase project at ${firebase}, and run this again.`,
    );
}

function runCommandLine(config) {
  const isNewEnough = Number.parseInt(process.versions.node, 10) >= COMMAND_LINE_NODE;
  const suffix = process.platform === 'win32' ? '.exe' : '';
  // An older Node runs the command line with the one installed among its packages.
  const node = isNewEnough ? process.execPath : `${COMMAND_LINE}node_modules/node/bin/node${suffix}`;
  // An earlier install under a newer Node left that one out, yet its record would look up to date
  // and installPackages() would return at once. Removing the folder forces a full install.
  if (!existsSync(node)) rmSync(`${COMMAND_LINE}node_modules`, { recursive: true, force: true });
  // The optional packages are needed only where this Node is too old.
  installPackages(COMMAND_LINE, '--loglevel=error', ...(isNewEnough ? ['--omit=optional'] : []));
  if (!existsSync(node))
    throw new Error(
      `There is no Node ${COMMAND_LINE_NODE} for this machine among the packages: install it yourself.`,
    );
  // The configuration travels as JSON in PHONE_CONFIG, so no file has to be written for it. The
  // output is held back and shown only on failure.
  const { status, stdout, stderr, error } = spawnSync(
    node,
    ['node_modules/@capacitor/cli/bin/capacitor', 'add', platform],
    {
      cwd: COMMAND_LINE,
      encoding: 'utf8',
      env: { ...process.env, PHONE_CONFIG: JSON.stringify(config), CAP_TELEMETRY_DISABLED: '1' },
    },
  );
  // An error is set if the process could not be started; otherwise its own output tells why it
  // failed.
  if (status !== 0) throw new Error(error?.message ?? stdout + stderr);
}

function readJson(path) {
  return JSON.parse(readFileSync(root + path, 'utf8'));
}
