/*
 * Checks the tools that fill the Android and iOS projects by running them on real files in a
 * temporary folder and reading the results back. A template is put there first, then a fill
 * function edits it, and the expectations look at the written texts. Where the platform's packages
 * are installed, their own templates and sources are used, so a changed platform shows up here;
 * otherwise short texts take their place, and the two tests that compare with the platform's
 * sources are skipped. The first tests cover the settings and version numbers that the fill
 * functions depend on, the last one how a project made anew replaces an earlier one.
 */
import { execFileSync } from 'node:child_process';
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { playPhone } from '../../tests/phone';
import { root } from '../install.mjs';
import { fill as fillAndroid, followPlatform } from './android.mjs';
import { takePlace } from './files.mjs';
import { fill as fillIos } from './ios.mjs';
import { plainHost, versionOf } from './settings.mjs';

/**
 * The part of a plug-in's header that is compared with the native sources; methods whose `rtype`
 * is not "promise" are left out of that comparison.
 */
interface Header {
  name: string;
  methods: { name: string; rtype: string }[];
}

/**
 * Set anew before each test and shared by the helpers below, which take paths relative to it.
 * Whatever a test writes has to lie inside, or it outlives the test.
 */
let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'phone-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

const read = (path: string) => readFileSync(join(folder, path), 'utf8');

/**
 * Overwrites files that exist and leaves all others alone, so a second call on the same folder
 * renews a template without clearing what was added beside it.
 */
function write(files: Record<string, string>) {
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, path)), { recursive: true });
    writeFileSync(join(folder, path), text);
  }
}

/** The platform's own template where it is installed; in its place the lines that the tool looks for. */
function writeTemplate(name: string, standIn: Record<string, string>) {
  // The archive belongs to the command line installed under tools/phone, not to the root's
  // packages. Unpacking goes over files that a fill has already changed, just as writing the texts
  // does.
  const archive = `${root}tools/phone/node_modules/@capacitor/cli/assets/${name}-template.tar.gz`;
  if (existsSync(archive)) execFileSync('tar', ['xzf', archive, '-C', folder]);
  else write(standIn);
}

/**
 * What both fill functions get unless a test overrides it. With `plugins` empty, the Android fill
 * touches no installed plug-in, and with `earlier` empty, the iOS fill finds no signing team.
 */
const facts = {
  version: versionOf('2.10.3'),
  plainHost: undefined as string | undefined,
  secureHost: 'trade.test',
  messages: false,
  plugins: [],
  earlier: '',
  colours: { icon: '#112233', light: '#ffffff', dark: '#000000' },
  // Each "picture" is its own width as text, so a test can read a size from the file. The order
  // has to stay, because `writeFiles` finds each result by the index of its description.
  draw: async (pictures: { width: number }[]) => pictures.map(({ width }) => String(width)),
};

/**
 * A key that the settings accept. The cases below each spoil it in one way: no modulus at all, an
 * unreadable one, or an additional `<D>`, the private part of an RSA key.
 */
const KEY = '<RSAKeyValue><Modulus>sV+/0w==</Modulus><Exponent>AQAB</Exponent></RSAKeyValue>';

// Each case replaces one setting of a complete set, so the error can come from that one alone. The
// host `10.trade.test` only begins like an address of a private network, and is refused without
// https all the same.
test.each([
  [{ VITE_BASE_URL: '' }, /^VITE_BASE_URL is missing/],
  [{ VITE_BASE_URL: '/' }, /needs a whole address/],
  [{ VITE_BASE_URL: 'http://trade.test/' }, /needs a whole address/],
  [{ VITE_BASE_URL: 'http://10.trade.test/' }, /needs a whole address/],
  [{ VITE_RSA_PUBLIC_KEY: '' }, /^VITE_RSA_PUBLIC_KEY is missing/],
  [{ VITE_RSA_PUBLIC_KEY: '<RSAKeyValue>...</RSAKeyValue>' }, /is not the public key .* with its <Modulus>/],
  [{ VITE_RSA_PUBLIC_KEY: KEY.replace('sV+/0w==', '...') }, /is not the public key/],
  [{ VITE_RSA_PUBLIC_KEY: KEY.replace('</R', '<D>c2VjcmV0</D></R') }, /is not the public key/],
])('%o makes no application for a phone', (settings, reason) => {
  const complete = { VITE_BASE_URL: 'https://trade.test/', VITE_RSA_PUBLIC_KEY: KEY };
  expect(() => plainHost({ ...complete, ...settings })).toThrow(reason);
});

test.each([
  [{ VITE_BASE_URL: 'https://trade.test/' }, undefined],
  [{ VITE_BASE_URL: 'http://192.168.1.7:8100/' }, '192.168.1.7'],
  [{ VITE_TEST_BUILD: 'true' }, undefined],
])('%o lets %s be reached without https', (settings, host) => {
  expect(plainHost({ VITE_RSA_PUBLIC_KEY: KEY, ...settings })).toBe(host);
});

test('a newer version has a higher number for the stores', () => {
  const codes = ['1.0.0', '1.0.10', '1.2.0', '1.10.0', '2.0.0'].map((version) => versionOf(version).code);
  // `toSorted` returns a copy; sorting in place would compare the array with itself. The list
  // holds 1.2.0 before 1.10.0, which an order by text would turn round.
  expect(codes).toEqual(codes.toSorted((a, b) => a - b));
  expect(() => versionOf('1.0.0-beta')).toThrow('numbers only');
});

test('the platforms are as new as the core that the application is built with', () => {
  // Cuts off the last number, so 1.2.3 counts as 1.2: platform and core may differ in their patch,
  // but not in major or minor version.
  const versionIn = (lock: string, name: string) => {
    const { packages } = JSON.parse(readFileSync(root + lock, 'utf8'));
    return packages[`node_modules/@capacitor/${name}`].version.replace(/\.\d+$/, '');
  };
  const core = versionIn('package-lock.json', 'core');
  const platforms = ['android', 'ios', 'cli'].map((name) => versionIn('tools/phone/package-lock.json', name));
  expect(platforms).toEqual([core, core, core]);
});

/**
 * Dependencies of the application count as plug-ins if their installed folder has both an
 * `android` and an `ios` part. One that serves a single platform is passed over.
 */
const plugins = () => {
  const { dependencies } = JSON.parse(readFileSync(`${root}package.json`, 'utf8'));
  return Object.keys(dependencies)
    .map((name) => `${root}node_modules/${name}`)
    .filter((path) => existsSync(`${path}/android`) && existsSync(`${path}/ios`));
};
/**
 * Also decides whether the tests that need the platform's sources run. `skipIf` reads it while the
 * tests are being registered, so it has to be defined above them.
 */
const core = `${root}tools/phone/node_modules/@capacitor/android/capacitor/src/main/java/`;

test.skipIf(!existsSync(core))('the platform has everything that the plug-ins take from it', () => {
  const missing = plugins().flatMap((plugin) => {
    // Works on a copy, because `followPlatform` rewrites files where they lie and would otherwise
    // change the installed plug-in. The same replacements are made here as in a real fill, so
    // names that it repairs do not count as missing.
    cpSync(`${plugin}/android/src/main`, folder, { recursive: true });
    followPlatform(folder);
    const sources = readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter((name) =>
      /\.(java|kt)$/.test(name),
    );
    // The pattern stops after the first capitalised name: an import of a class nested in
    // `com.getcapacitor.PluginCall` is looked up as `com/getcapacitor/PluginCall.java`, since a
    // nested class has no file of its own.
    return sources.flatMap((name) =>
      Array.from(read(name).matchAll(/^import (com\.getcapacitor\.[\w.]*?[A-Z]\w*)/gm), ([, taken]) => taken!)
        .filter((taken) => !existsSync(`${core}${taken.replaceAll('.', '/')}.java`))
        .map((taken) => `${name}: ${taken}`),
    );
  });
  expect(missing).toEqual([]);
});

/** What each plug-in is made of, and the platform itself. */
const sourcesOf = (platform: 'android' | 'ios'): string[] =>
  [
    ...plugins().map((path) => `${path}/${platform}`),
    `${root}tools/phone/node_modules/@capacitor/${platform}`,
  ].map((path) =>
    readdirSync(path, { recursive: true, encoding: 'utf8' })
      .filter((name) => /\.(java|kt|swift|m)$/.test(name))
      .map((name) => readFileSync(join(path, name), 'utf8'))
      .join('\n'),
  );

test.skipIf(!existsSync(core))('the phone of the tests offers only what the plug-ins have', () => {
  playPhone({ platform: 'android' });
  const { Capacitor } = globalThis as unknown as { Capacitor: { PluginHeaders: Header[] } };
  const platforms = [sourcesOf('android'), sourcesOf('ios')];
  // A service's sources are those that hold its name in quotes or declare a class of that name. A
  // method has to appear there on both platforms, followed by a bracket or a colon. If no source
  // names the service, the text searched is empty and all its promise methods are reported.
  const missing = Capacitor.PluginHeaders.flatMap(({ name: service, methods }) => {
    const named = new RegExp(`"${service}"|class ${service}\\b`);
    const owners = platforms.map((sources) => sources.filter((text) => named.test(text)).join('\n'));
    return methods
      .filter(
        ({ rtype, name }) =>
          rtype === 'promise' && !owners.every((text) => new RegExp(`\\b${name}[(:]`).test(text)),
      )
      .map(({ name }) => `${service}.${name}`);
  });
  expect(missing).toEqual([]);
});

/**
 * Holds, to the letter, the texts that the fill replaces, since `edit` throws on one it cannot
 * find; even the spaces before `</application>` count. The splash picture is there to be deleted.
 */
const ANDROID = {
  'app/src/main/AndroidManifest.xml':
    '<manifest>\n    <application android:allowBackup="true">\n    </application>\n</manifest>',
  'app/src/main/res/values/styles.xml': '<item name="android:background">@drawable/splash</item>',
  'app/src/main/res/drawable/splash.png': '',
  'app/build.gradle': 'versionCode 1\nversionName "1.0"',
};

const CLIENT = 'src/main/java/com/getcapacitor/plugin/util/CapacitorHttpUrlConnection.java';

/** With the platform's own client where it is installed, as it comes. */
function writeAndroid() {
  writeTemplate('android', ANDROID);
  write({ 'capacitor.settings.gradle': "project(':capacitor-android').projectDir = new File('platform')" });
  // A client that is already there stays as it is, so a second call renews the template but keeps
  // the change that the first fill made to the client.
  if (existsSync(join(folder, 'platform'))) return;
  const installed = `${root}tools/phone/node_modules/@capacitor/android/capacitor/${CLIENT}`;
  // The installed client may already have been changed by a real run of the tool. Taking the line
  // out again makes sure that the fill under test has to add it.
  const text = existsSync(installed)
    ? readFileSync(installed, 'utf8').replace(/^.*setFixedLengthStreamingMode.*\n/m, '')
    : 'private void writeRequestBody(String body) throws IOException {\nconnection.getOutputStream()';
  write({ [`platform/${CLIENT}`]: text });
}

test('an Android project has its rights, reaches the broker only with https, and copies nothing to another phone', async () => {
  writeAndroid();
  await fillAndroid(folder, facts);
  const manifest = read('app/src/main/AndroidManifest.xml');
  expect(manifest).toContain('android:networkSecurityConfig="@xml/network_security_config"');
  expect(manifest).toContain('android.permission.ACCESS_COARSE_LOCATION');
  expect(manifest).toContain('android.speech.RecognitionService');
  expect(manifest).not.toMatch(/POST_NOTIFICATIONS|firebase/);
  expect(manifest).toContain('android:allowBackup="false"');
  expect(read('app/src/main/res/xml/network_security_config.xml')).toContain(
    '"false"><domain includeSubdomains="true">trade.test<',
  );
  const gradle = read('app/build.gradle');
  // The two lines follow each other directly only because there is no `plainHost`; with one, a
  // `targetSdkVersion` line would stand between them.
  expect(gradle).toMatch(/versionCode 2010003\s+versionName "2.10.3"/);
  // The launcher icon measures 108 dp and xxhdpi has three pixels per dp: 108 * 3 = 324.
  expect(read('app/src/main/res/drawable-xxhdpi/icon_mark.png')).toBe('324');
  expect(existsSync(join(folder, 'app/src/main/res/drawable/splash.png'))).toBe(false);
});

test('an Android project for development reaches its own broker, and one with a Firebase file takes messages', async () => {
  writeAndroid();
  await fillAndroid(folder, { ...facts, plainHost: '10.0.2.2', messages: true });
  const manifest = read('app/src/main/AndroidManifest.xml');
  expect(manifest).toMatch(/@drawable\/message_icon.*POST_NOTIFICATIONS/s);
  // Follows the name from the manifest into the list of colours, so the test fails if one of them
  // is renamed without the other.
  const [, tint] = /notification_color"\s+android:resource="@color\/(\w+)"/.exec(manifest)!;
  expect(read('app/src/main/res/values/colours.xml')).toContain(`"${tint}">#45549f<`);
  const rules = read('app/src/main/res/xml/network_security_config.xml');
  expect(rules).toContain('"true"><domain includeSubdomains="false">10.0.2.2<');
});

test('the HTTP client of an Android project keeps no body that it could send again', async () => {
  // The second round meets a client that was changed in the first, and the pattern below allows
  // the length to be set just once, before any stream is opened.
  for (const _run of ['first', 'second']) {
    writeAndroid();
    await fillAndroid(folder, facts);
    const [, writing] = read(`platform/${CLIENT}`).split('void writeRequestBody(String body)');
    const steps = writing!.match(/setFixedLengthStreamingMode|getOutputStream/g)!;
    expect(steps.join()).toMatch(/^setFixedLengthStreamingMode,getOutputStream(,getOutputStream)*$/);
  }
  write({ [`platform/${CLIENT}`]: 'void writeBody(String body)' });
  // Needed although the fill is to fail: on a project already filled, `versionCode 1` and other
  // texts are gone, and `edit` would throw the same words before the client is reached.
  writeAndroid();
  await expect(fillAndroid(folder, facts)).rejects.toThrow('has to follow');
});

/**
 * Besides the texts to replace, both picture sets have to exist, because the fill removes them
 * with an `rmSync` that throws when a folder is missing.
 */
const IOS = {
  'App/App/Info.plist': '<dict>\n\t<key>UILaunchStoryboardName</key>\n</dict>',
  'App/App/AppDelegate.swift':
    'import Capacitor\nclass AppDelegate: NSObject, UIApplicationDelegate {\n[UIApplication.LaunchOptionsKey: Any]?) -> Bool {\n}',
  'App/App/CapacitorView.swift': 'import Capacitor\n        CAPBridgeViewController()',
  'App/App/Assets.xcassets/AppIcon.appiconset/Contents.json': '',
  'App/App/Assets.xcassets/Splash.imageset/Contents.json': '',
  'App/App.xcodeproj/project.pbxproj': `/* Begin PBXBuildFile section */
/* Begin PBXFileReference section */
/* Info.plist */,
/* Assets.xcassets in Resources */,
CURRENT_PROJECT_VERSION = 1;
MARKETING_VERSION = 1.0;
CODE_SIGN_STYLE = Automatic;`,
};

test('an iOS project says why it asks for rights, and asks for messages only with a Firebase file', async () => {
  writeTemplate('ios-spm', IOS);
  // Also applies `followPlugins` to the root's `node_modules`, outside the temporary folder.
  // Changes whose new text is already there are left out, so repeated runs do not add them twice.
  await fillIos(folder, facts);
  expect(read('App/App/Info.plist')).toMatch(/NSLocationWhenInUse.*NSMicrophone.*NSSpeechRecognition/s);
  expect(read('App/App/Info.plist')).toMatch(/LSApplicationQueriesSchemes.*<string>upi</s);
  expect(read('App/App/Info.plist')).not.toContain('NSAllowsLocalNetworking');
  expect(read('App/App/AppDelegate.swift')).not.toContain('RemoteNotifications');
  expect(read('App/App.xcodeproj/project.pbxproj')).toContain('MARKETING_VERSION = 2.10.3;');
  expect(read('App/App.xcodeproj/project.pbxproj')).not.toContain('GoogleService');

  // The first fill used up the texts that `edit` looks for, such as `MARKETING_VERSION = 1.0;`, so
  // the second needs a fresh template.
  writeTemplate('ios-spm', IOS);
  write({ 'earlier/App/App.xcodeproj/project.pbxproj': 'DEVELOPMENT_TEAM = AB12;' });
  const earlier = join(folder, 'earlier');
  await fillIos(folder, { ...facts, earlier, messages: true, plainHost: 'mac.local' });
  expect(read('App/App/Info.plist')).toContain('NSAllowsLocalNetworking');
  expect(read('App/App/AppDelegate.swift')).toContain('didRegisterForRemoteNotificationsWithDeviceToken');
  expect(read('App/App/AppDelegate.swift')).toContain('UNUserNotificationCenter.current().delegate = self');
  // The spaces in front matter: without them the text would also be found inside
  // `CAPBridgeViewController()`, which is what had to be replaced.
  expect(read('App/App/CapacitorView.swift')).toContain('        BridgeViewController()');
  expect(read('App/App/App.entitlements')).toContain('aps-environment');
  const project = read('App/App.xcodeproj/project.pbxproj');
  // Both lines are inserted right before `CODE_SIGN_STYLE`, the team first, so the entitlements
  // end up between the two.
  expect(project).toMatch(/DEVELOPMENT_TEAM = AB12;\s+CODE_SIGN_ENTITLEMENTS = App\/App.entitlements;/);
  // Once where the build file is defined, and once in the list of resources that refers to it.
  expect(project.match(/GoogleService-Info.plist in Resources/g)).toHaveLength(2);
});

test('a project made anew leaves nothing stale, and keeps what the developer has added', () => {
  const place = join(folder, 'android');
  // `takePlace` removes the `made` folder when it succeeds, so each call starts with only the
  // files named in it.
  const make = (...names: string[]) => {
    write(Object.fromEntries(names.map((name) => [`made/${name}`, 'new'])));
    takePlace(join(folder, 'made'), place);
  };
  make('gradle', 'assets/old.js', 'assets/deep/old.js');
  write({ 'android/app/google-services.json': 'own', 'android/gradle': 'changed' });
  make('gradle', 'assets/new.js');
  expect(read('android/gradle')).toBe('new');
  expect(read('android/app/google-services.json')).toBe('own');
  expect(existsSync(join(place, 'assets/old.js'))).toBe(false);
  // The folder goes with its last file, while `app` above stays, as its file was never on the list
  // of made ones.
  expect(existsSync(join(place, 'assets/deep'))).toBe(false);

  // Without the list the tool cannot tell its own files from others, and refuses as soon as one it
  // would write already exists.
  rmSync(join(place, 'made-files.txt'));
  expect(() => make('gradle')).toThrow('not made by this command');
  expect(read('android/gradle')).toBe('new');
});
