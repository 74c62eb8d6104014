import { existsSync, readFileSync, rmSync } from 'node:fs';
import { root } from '../install.mjs';
import { edit, writeFiles } from './files.mjs';

/** What the system says when it asks the client for a right. Without its sentence an application is ended. */
const REASONS = {
  NSLocationWhenInUseUsageDescription: 'Shows branches near you, and tells your broker where you sign in.',
  NSLocationAlwaysAndWhenInUseUsageDescription:
    'Shows branches near you, and tells your broker where you sign in.',
  NSMicrophoneUsageDescription: 'Lets you say what you look for.',
  NSSpeechRecognitionUsageDescription: 'Turns what you say into text.',
  NSCameraUsageDescription: 'Lets you send photos to your broker, such as of a document.',
};

/** Applications that pay by UPI. The system hides all others that a bank's page may want to open. */
const PAYMENT_SCHEMES = ['upi', 'tez', 'gpay', 'phonepe', 'paytm', 'paytmmp', 'bhim', 'credpay', 'mobikwik'];

const QUERIES = `	<key>LSApplicationQueriesSchemes</key>
	<array>
${PAYMENT_SCHEMES.map((scheme) => `		<string>${scheme}</string>\n`).join('')}	</array>
`;

/** Banks lead clients over pages without https; the application itself calls nobody without. */
const transport = (plainHost) => `	<key>NSAppTransportSecurity</key>
	<dict>
		<key>NSAllowsArbitraryLoadsInWebContent</key>
		<true/>
${plainHost ? '		<key>NSAllowsLocalNetworking</key>\n		<true/>\n' : ''}	</dict>
`;

const OWN_NETWORK = `	<key>NSLocalNetworkUsageDescription</key>
	<string>Reaches the broker that this test build was made for.</string>
`;

/** An iPad turns the screen as it likes, unless the application stands alone on it. */
const ALONE = `	<key>UIRequiresFullScreen</key>
	<true/>
`;

/**
 * The system hands over the tap on a message that started the application as soon as it has launched, when nobody
 * else could take it yet.
 */
const PUSH_HANDLERS = `
    static var firstTap: UNNotificationResponse?

    func userNotificationCenter(
        _ center: UNUserNotificationCenter,
        didReceive response: UNNotificationResponse,
        withCompletionHandler completionHandler: @escaping () -> Void
    ) {
        AppDelegate.firstTap = response
        completionHandler()
    }
    func application(_ application: UIApplication, didRegisterForRemoteNotificationsWithDeviceToken deviceToken: Data) {
        NotificationCenter.default.post(name: .capacitorDidRegisterForRemoteNotifications, object: deviceToken)
    }

    func application(_ application: UIApplication, didFailToRegisterForRemoteNotificationsWithError error: Error) {
        NotificationCenter.default.post(name: .capacitorDidFailToRegisterForRemoteNotifications, object: error)
    }
`;

const BRIDGE = `
class BridgeViewController: CAPBridgeViewController {
    override func capacitorDidLoad() {
        guard let tap = AppDelegate.firstTap else { return }
        AppDelegate.firstTap = nil
        bridge?.notificationRouter.userNotificationCenter(.current(), didReceive: tap) {}
    }
}
`;

/** Xcode puts "production" in its place when it packs the application for the store. */
const PUSH_RIGHT = `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
	<key>aps-environment</key>
	<string>development</string>
</dict>
</plist>
`;

const PROJECT = 'App/App.xcodeproj/project.pbxproj';
const TEAM = /DEVELOPMENT_TEAM = [^;]+;/;

/** By these the project knows the Firebase file: they only have to differ from all others. */
const FILE = 'F1AE00000000000000000001 /* GoogleService-Info.plist */';
const BUILT = 'F1AE00000000000000000002 /* GoogleService-Info.plist in Resources */';

const after = (line, more) => [line, `${line}\n${more}`];

/** The host of the page that stands there: the address of a page still on its way would lend its name to the old one. */
const SHOWN = 'webView?.backForwardList.currentItem?.url';
const MOVED = `emit("urlChangeEvent", data: ["url": ${SHOWN}.absoluteString ?? ""])`;
const HOST = `self.navigationItem.title = self.${SHOWN}.host`;
const BROWSER = '@capgo/capacitor-inappbrowser/ios/Sources/InAppBrowserPlugin/';

/** By file of a plug-in: what its page tells of itself, and says in its title. */
const CHANGES = {
  [`${BROWSER}InAppBrowserPlugin.swift`]: [
    after(
      'webViewController.title = call.getString("title", "New Window")',
      '            webViewController.hasDynamicTitle = call.getString("title", "").isEmpty',
    ),
  ],
  [`${BROWSER}WKWebViewController.swift`]: [
    ['self.navigationItem.title = webView?.url?.host', HOST],
    // a window that the page has opened
    after(
      'self.websiteTitleInNavigationBar = parent.websiteTitleInNavigationBar',
      '        self.hasDynamicTitle = parent.hasDynamicTitle',
    ),
    ['emit("urlChangeEvent", data: ["url": webView?.url?.absoluteString ?? ""])', MOVED],
    after(
      'self.emit("browserPageLoadProgress", data: ["progress": estimatedProgress])',
      `                if self.hasDynamicTitle { ${HOST} }\n                self.${MOVED.replace('webView', 'self.webView')}`,
    ),
  ],
};

export function followPlugins(packages) {
  for (const [file, changes] of Object.entries(CHANGES)) {
    const path = `${packages}/${file}`;
    const text = readFileSync(path, 'utf8');
    edit(path, ...changes.filter(([, now]) => !text.includes(now)));
  }
}

/** Fills the project that the platform's command line has made. Who signs it is known from the earlier one. */
export async function fill(folder, { earlier, version, plainHost, messages, colours, draw }) {
  const application = `${folder}/App/App`;
  const reasons = Object.entries(REASONS).map(
    ([key, text]) => `	<key>${key}</key>\n	<string>${text}</string>\n`,
  );
  edit(`${application}/Info.plist`, [
    '	<key>UILaunchStoryboardName</key>',
    `${reasons.join('')}${ALONE}${QUERIES}${transport(plainHost)}${plainHost ? OWN_NETWORK : ''}	<key>UILaunchStoryboardName</key>`,
  ]);

  const project = `${folder}/${PROJECT}`;
  edit(
    project,
    ['MARKETING_VERSION = 1.0;', `MARKETING_VERSION = ${version.name};`],
    ['CURRENT_PROJECT_VERSION = 1;', `CURRENT_PROJECT_VERSION = ${version.code};`],
  );
  const team =
    existsSync(`${earlier}/${PROJECT}`) && readFileSync(`${earlier}/${PROJECT}`, 'utf8').match(TEAM);
  if (team) edit(project, ['CODE_SIGN_STYLE', `${team[0]}\n\t\t\t\tCODE_SIGN_STYLE`]);
  if (messages) {
    edit(
      `${application}/AppDelegate.swift`,
      after('import Capacitor', 'import UserNotifications'),
      [
        'class AppDelegate: NSObject, UIApplicationDelegate {',
        `class AppDelegate: NSObject, UIApplicationDelegate, UNUserNotificationCenterDelegate {${PUSH_HANDLERS}`,
      ],
      after(
        '[UIApplication.LaunchOptionsKey: Any]?) -> Bool {',
        '        UNUserNotificationCenter.current().delegate = self',
      ),
    );
    edit(
      `${application}/CapacitorView.swift`,
      ['CAPBridgeViewController()', 'BridgeViewController()'],
      after('import Capacitor', `import UserNotifications\n${BRIDGE}`),
    );
    edit(
      project,
      ['CODE_SIGN_STYLE', 'CODE_SIGN_ENTITLEMENTS = App/App.entitlements;\n\t\t\t\tCODE_SIGN_STYLE'],
      after('/* Begin PBXBuildFile section */', `\t\t${BUILT} = {isa = PBXBuildFile; fileRef = ${FILE}; };`),
      after(
        '/* Begin PBXFileReference section */',
        `\t\t${FILE} = {isa = PBXFileReference; lastKnownFileType = text.plist.xml; path = "GoogleService-Info.plist"; sourceTree = "<group>"; };`,
      ),
      after('/* Info.plist */,', `\t\t\t\t${FILE},`),
      after('/* Assets.xcassets in Resources */,', `\t\t\t\t${BUILT},`),
    );
  }

  followPlugins(`${root}node_modules`);

  const pictures = `${application}/Assets.xcassets`;
  for (const set of ['AppIcon.appiconset', 'Splash.imageset'])
    rmSync(`${pictures}/${set}`, { recursive: true });
  await writeFiles(
    application,
    {
      ...(messages && { 'App.entitlements': PUSH_RIGHT }),
      'Assets.xcassets/AppIcon.appiconset/icon.png': {
        width: 1024,
        part: 'mark',
        share: 1,
        ground: colours.icon,
      },
      'Assets.xcassets/AppIcon.appiconset/Contents.json': contents([
        { filename: 'icon.png', idiom: 'universal', platform: 'ios', size: '1024x1024' },
      ]),
      'Assets.xcassets/Splash.imageset/light.png': { ...SPLASH, ground: colours.light },
      'Assets.xcassets/Splash.imageset/dark.png': { ...SPLASH, ground: colours.dark },
      'Assets.xcassets/Splash.imageset/Contents.json': contents([
        { filename: 'light.png', idiom: 'universal' },
        {
          filename: 'dark.png',
          idiom: 'universal',
          appearances: [{ appearance: 'luminosity', value: 'dark' }],
        },
      ]),
    },
    draw,
  );
}

/** One square fills every screen: on a phone held upright its icon is as large as the one of the page's splash. */
const SPLASH = { width: 2732, part: 'whole', share: 72 / 874 };

const contents = (images) => JSON.stringify({ images, info: { author: 'xcode', version: 1 } }, null, 2);
