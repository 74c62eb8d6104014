import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { root } from '../install.mjs';
import { edit, writeFiles } from './files.mjs';

const DENSITIES = { mdpi: 1, hdpi: 1.5, xhdpi: 2, xxhdpi: 3, xxxhdpi: 4 };

/** Sizes in dp: the launcher cuts an icon of 108 down to 72, and the splash shows one of 288 in the middle. */
const PICTURES = {
  icon_mark: { size: 108, part: 'mark', share: 72 / 108 },
  splash_icon: { size: 288, part: 'whole', share: 72 / 288 },
  message_icon: { size: 24, part: 'mark', share: 1.3 },
};

const RULES = `
        android:networkSecurityConfig="@xml/network_security_config"
        android:dataExtractionRules="@xml/data_extraction_rules"`;

/** What a phone knows of its client does not travel to his next one: there he signs up anew. */
const KEPT_HERE = ['root', 'file', 'database', 'sharedpref', 'external']
  .map((domain) => `        <exclude domain="${domain}" path="." />\n`)
  .join('');
const NO_COPY = `<?xml version="1.0" encoding="utf-8"?>
<data-extraction-rules>
    <cloud-backup>
${KEPT_HERE}    </cloud-backup>
    <device-transfer>
${KEPT_HERE}    </device-transfer>
</data-extraction-rules>
`;

const RIGHTS = `
    <uses-permission android:name="android.permission.ACCESS_COARSE_LOCATION" />
    <uses-permission android:name="android.permission.ACCESS_FINE_LOCATION" />
    <uses-feature android:name="android.hardware.location" android:required="false" />
    <uses-feature android:name="android.hardware.camera" android:required="false" />
    <uses-feature android:name="android.hardware.microphone" android:required="false" />

    <!-- without this the system hides whether the phone understands speech -->
    <queries>
        <intent>
            <action android:name="android.speech.RecognitionService" />
        </intent>
    </queries>
`;

const MESSAGE_RIGHT = `
    <uses-permission android:name="android.permission.POST_NOTIFICATIONS" />
`;

const MESSAGE_LOOK = `
        <meta-data
            android:name="com.google.firebase.messaging.default_notification_icon"
            android:resource="@drawable/message_icon" />
        <meta-data
            android:name="com.google.firebase.messaging.default_notification_color"
            android:resource="@color/message" />
`;

/** The broker's, in which Android tints the icon of a message. */
const MESSAGE_COLOUR = '#45549f';

const SPLASH = `<item name="windowSplashScreenBackground">@color/page</item>
        <item name="windowSplashScreenAnimatedIcon">@drawable/splash_icon</item>
        <item name="postSplashScreenTheme">@style/AppTheme.NoActionBar</item>`;

const OF_TEMPLATE = [
  'test',
  'androidTest',
  'main/res/drawable',
  'main/res/drawable-v24',
  'main/res/values/ic_launcher_background.xml',
  ...Object.keys(DENSITIES).flatMap((density) => [
    `main/res/mipmap-${density}`,
    `main/res/drawable-port-${density}`,
    `main/res/drawable-land-${density}`,
  ]),
];

/** Fills the project that the platform's command line has made. */
export async function fill(folder, facts) {
  const { version, plainHost, secureHost, messages, plugins, colours, draw } = facts;
  const source = `${folder}/app/src`;
  const resources = `${source}/main/res`;
  for (const path of OF_TEMPLATE) rmSync(`${source}/${path}`, { recursive: true, force: true });

  edit(
    `${source}/main/AndroidManifest.xml`,
    ['<application', `<application${RULES}`],
    ['android:allowBackup="true"', 'android:allowBackup="false"'],
    ['    </application>', `${messages ? MESSAGE_LOOK : ''}    </application>`],
    ['</manifest>', `${messages ? MESSAGE_RIGHT : ''}${RIGHTS}</manifest>`],
  );
  edit(`${resources}/values/styles.xml`, ['<item name="android:background">@drawable/splash</item>', SPLASH]);
  edit(
    `${folder}/app/build.gradle`,
    ['versionCode 1', `versionCode ${version.code}${plainHost ? LOCAL_TARGET : ''}`],
    ['versionName "1.0"', `versionName "${version.name}"`],
  );

  const files = {
    'xml/network_security_config.xml': networkRules(plainHost, secureHost),
    'xml/data_extraction_rules.xml': NO_COPY,
    'values/colours.xml': colourList({
      icon_ground: colours.icon,
      message: MESSAGE_COLOUR,
      page: colours.light,
    }),
    'values-night/colours.xml': colourList({ page: colours.dark }),
    'mipmap-anydpi-v26/ic_launcher.xml': ADAPTIVE_ICON,
    'mipmap-anydpi-v26/ic_launcher_round.xml': ADAPTIVE_ICON,
  };
  for (const [name, { size, ...look }] of Object.entries(PICTURES))
    for (const [density, scale] of Object.entries(DENSITIES))
      files[`drawable-${density}/${name}.png`] = { width: size * scale, ...look };
  await writeFiles(resources, files, draw);
  for (const name of plugins) followPlatform(`${root}node_modules/${name}/android`);
  sendOnce(folder);
}

const CLIENT = 'src/main/java/com/getcapacitor/plugin/util/CapacitorHttpUrlConnection.java';
const BODY = 'private void writeRequestBody(String body) throws IOException {';
const KEPT_NOWHERE = 'connection.setFixedLengthStreamingMode(body.getBytes(StandardCharsets.UTF_8).length);';

/** Android's client keeps a body whose length it isn't told, and sends it again when a connection breaks. */
function sendOnce(folder) {
  const settings = readFileSync(`${folder}/capacitor.settings.gradle`, 'utf8');
  const [, platform] = /':capacitor-android'\).projectDir = new File\('(.*?)'\)/.exec(settings) ?? [];
  if (!platform)
    throw new Error('The Android project does not say where its platform is: tools/phone has to follow.');
  const client = resolve(folder, platform, CLIENT);
  if (!readFileSync(client, 'utf8').includes(KEPT_NOWHERE))
    edit(client, [BODY, `${BODY}\n        ${KEPT_NOWHERE}`]);
}

/** What some plug-ins still name although the platform has it no more, and what serves them as well. */
const GONE = [
  ["'proguard-android.txt'", "'proguard-android-optimize.txt'"],
  ['import com.getcapacitor.NativePlugin;\n', ''],
];

export function followPlatform(folder) {
  for (const name of readdirSync(folder, { recursive: true })) {
    if (!/(build\.gradle|\.java)$/.test(name)) continue;
    const text = readFileSync(join(folder, name), 'utf8');
    const now = GONE.reduce((before, [old, instead]) => before.replace(old, instead), text);
    if (now !== text) writeFileSync(join(folder, name), now);
  }
}

/** From version 37 on an application has to ask the client before it may reach the own network. */
const LOCAL_TARGET = '\n        targetSdkVersion 36';

const ADAPTIVE_ICON = `<?xml version="1.0" encoding="utf-8"?>
<adaptive-icon xmlns:android="http://schemas.android.com/apk/res/android">
    <background android:drawable="@color/icon_ground" />
    <foreground android:drawable="@drawable/icon_mark" />
    <monochrome android:drawable="@drawable/icon_mark" />
</adaptive-icon>
`;

const colourList = (colours) => `<?xml version="1.0" encoding="utf-8"?>
<resources>
${Object.entries(colours)
  .map(([name, value]) => `    <color name="${name}">${value}</color>\n`)
  .join('')}</resources>
`;

/**
 * Banks lead clients over pages without https, which the rules for the application count for as well. Its own page is
 * a secure one, and calls nobody without.
 */
const networkRules = (plainHost, secureHost) => `<?xml version="1.0" encoding="utf-8"?>
<network-security-config>
    <base-config cleartextTrafficPermitted="true" />
${secureHost ? domain(secureHost, false) : ''}${plainHost ? domain(plainHost, true) : ''}</network-security-config>
`;

const domain = (host, isPlain) =>
  `    <domain-config cleartextTrafficPermitted="${isPlain}"><domain includeSubdomains="${!isPlain}">${host}</domain></domain-config>\n`;
