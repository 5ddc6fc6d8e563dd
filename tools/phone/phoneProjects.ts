// `npm run phone`: makes the projects from which Android Studio and Xcode build the launcher for phones. They aren't kept: each
// run makes them anew, in `dist/phone/`, for the server that PUBLIC_URL names.

import { unzipSync } from 'fflate'
import { execFile } from 'node:child_process'
import { copyFile, cp, mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { promisify } from 'node:util'
import { LAUNCHER } from '../../app/launcher'
import type { LauncherConfiguration } from '../../common/launcher'
import { htmlEscape } from '../../common/texts'
import { EVERY_PROJECT, PHONE_NEEDS } from './phoneNeeds'
import type { PhoneNeeds, PlistValue } from './phoneNeeds'

/** The platform's command needs a newer Node.js than the rest. */
const COMMAND = ['--yes', '-p', 'node@24', '-p', '@capacitor/cli@9.1.0', 'cap']
/** What only browsers need, and what phones load from the server. */
const LEFT_OUT = /\.(br|gz|map|zip)$|\/(files\.js|updates\.json)$/

/** iPhones tell their push token to the application, which has to pass it on. */
const PUSH_TOKEN = `
    func application(_ application: UIApplication, didRegisterForRemoteNotificationsWithDeviceToken deviceToken: Data) {
        NotificationCenter.default.post(name: .capacitorDidRegisterForRemoteNotifications, object: deviceToken)
    }

    func application(_ application: UIApplication, didFailToRegisterForRemoteNotificationsWithError error: Error) {
        NotificationCenter.default.post(name: .capacitorDidFailToRegisterForRemoteNotifications, object: error)
    }
}
`

/** The launcher's own plugins for iPhones, by the plugins of its configuration. Each has a file here. */
const IPHONE_PLUGINS: Readonly<Record<string, string>> = {
  Compass: 'LauncherCompass',
  Nfc: 'NextTag',
  SignInWithApple: 'AppleCredentials',
}
/** On iPhones the launcher's own compass takes its place. */
const ONLY_ANDROID = '@capgo/capacitor-compass'
/** For Android nobody can build it any more: the platform has left out what it calls. `ContactRows` takes its place. */
const ONLY_IPHONE = '@capgo/capacitor-contacts'

const ICONS = 'shell/icons'
/** Android draws the icons of messages in one colour. The app's own one would be a white square. */
const MESSAGE_ICON = 'ic_message'
const ICON_GROUND = '#FFC700'
/** Android puts the icon into the middle, whatever the form of the screen. */
const ANDROID_SPLASH = `<?xml version="1.0" encoding="utf-8"?>
<layer-list xmlns:android="http://schemas.android.com/apk/res/android">
    <item android:drawable="@color/ic_launcher_background" />
    <item android:drawable="@mipmap/ic_launcher_foreground" android:gravity="center" />
</layer-list>
`

/** Some plugins name a file that the platform's build tool refuses by default. Its version 10 will refuse it always. */
const OLD_PLUGINS = 'android.r8.proguardAndroidTxt.disallowed=false'

export interface PhoneSettings {
  /** Where the launcher and the app's package have been built. */
  publicFolder: string
  /** The address of the cloud, without a final slash. */
  server: string
  /** The file that the push service of Android gives for the app. */
  pushSettings?: string
  /** What the social network gives for the app. Without it nobody can sign in with Facebook on a phone. */
  facebook?: { appId: string; clientToken: string }
}

interface Manifest {
  dependencies: Record<string, string>
}

/** Writes the pages that the phone opens: the launcher, and the app that it starts first. */
export async function writePhonePages(
  folder: string,
  { publicFolder, server, facebook, pushSettings }: PhoneSettings,
): Promise<LauncherConfiguration> {
  const built = join(publicFolder, 'shell')
  const configuration = JSON.parse(
    await readFile(join(built, 'configuration.json'), 'utf8'),
  ) as LauncherConfiguration
  await cp(built, folder, { recursive: true, filter: (path) => !LEFT_OUT.test(path) })
  const { name, url } = configuration.rootApp!
  const files = Object.entries(unzipSync(await readFile(join(built, url!))))
  for (const [path, content] of files.filter(([each]) => !each.endsWith('/'))) {
    const file = join(folder, 'apps', name, path)
    await mkdir(dirname(file), { recursive: true })
    await writeFile(file, content)
  }
  const address = (relative?: string): string => new URL(relative!, `${server}/shell/`).href
  const { Facebook, Notification, ...plugins } = configuration.plugins
  const ofPhone: LauncherConfiguration = {
    ...configuration,
    plugins: {
      ...plugins,
      ...(Facebook && facebook && { Facebook: facebook }),
      ...(Notification && { Notification: { androidPush: Boolean(pushSettings) } }),
    },
    launcherUpdateURL: address(configuration.launcherUpdateURL),
    launcherParamsURL: address(configuration.launcherParamsURL),
    rootFolder: undefined,
    parameters: { syncServerUrl: server },
  }
  await writeFile(join(folder, 'configuration.json'), JSON.stringify(ofPhone))
  return ofPhone
}

export async function makeProjects(folder: string, settings: PhoneSettings): Promise<void> {
  const { facebook, pushSettings } = settings
  await rm(folder, { recursive: true, force: true })
  await mkdir(folder, { recursive: true })
  const { plugins } = await writePhonePages(join(folder, 'www'), settings)
  const needs = Object.keys(plugins).flatMap((plugin) => PHONE_NEEDS[plugin] ?? [])
  const manifest = await packagesFor(needs)
  await writeJson(join(folder, 'package.json'), manifest)
  const { applicationId, languages, name, otherApps, scheme } = LAUNCHER
  const packagesWithout = (left: string): string[] =>
    Object.keys(manifest.dependencies).filter((each) => each !== left)
  await writeJson(join(folder, 'capacitor.config.json'), {
    appId: applicationId,
    appName: name,
    webDir: 'www',
    android: { includePlugins: packagesWithout(ONLY_IPHONE) },
    ios: { includePlugins: packagesWithout(ONLY_ANDROID) },
    plugins: {
      LocalNotifications: { smallIcon: MESSAGE_ICON },
      // Apps make room for the keyboard by themselves. An iPhone would take the same room from them once more.
      Keyboard: { resize: 'none' },
      // Of the networks for signing in, only those that apps can use come along.
      SocialLogin: {
        providers: {
          facebook: 'Facebook' in plugins,
          apple: 'SignInWithApple' in plugins,
          google: false,
          twitter: false,
        },
      },
    },
  })
  const run = (command: string, ...args: string[]): Promise<unknown> =>
    promisify(execFile)(command, args, { cwd: folder })
  await run('npm', 'install', '--no-audit', '--no-fund', '--prefer-offline')
  // The calendar brings its language along. Android's build tool has it by itself now, and refuses to get it once more.
  if ('Calendar' in plugins)
    await change(join(folder, 'node_modules/@ebarooni/capacitor-calendar/android/build.gradle'), [
      ["apply plugin: 'org.jetbrains.kotlin.android'\n", ''],
    ])
  for (const platform of ['android', 'ios']) await run('npx', ...COMMAND, 'add', platform)

  const permissions = needs.flatMap(({ android = [] }) => android.map(androidPermission))
  const queries = [
    ...needs.flatMap(({ androidServices = [] }) => androidServices.map(androidService)),
    ...otherApps.map(androidApp),
  ]
  await change(join(folder, 'android/app/src/main/AndroidManifest.xml'), [
    ['        </activity>', `${androidScheme(scheme)}        </activity>`],
    ['    </application>', `${ANDROID_MESSAGES}    </application>`],
    ['</manifest>', `${permissions.join('')}${androidQueries(queries)}</manifest>`],
  ])
  await change(join(folder, 'android/gradle.properties'), [[/\n*$/, `\n${OLD_PLUGINS}\n`]])
  // Android tells the frames of the apps nothing of its bars. So the page ends at them; on an iPhone it lies below them.
  await change(join(folder, 'android/app/src/main/assets/public/index.html'), [[', viewport-fit=cover', '']])
  if ('Contacts' in plugins) await addContactRows(join(folder, 'android/app/src/main/java'), applicationId)
  const ios = join(folder, 'ios/App')
  const schemes = [scheme, ...(facebook ? [`fb${facebook.appId}`] : [])]
  const entries: Record<string, PlistValue> = {
    ...Object.assign({}, ...needs.map((each) => each.ios)),
    CFBundleURLTypes: [{ CFBundleURLSchemes: schemes }],
    CFBundleLocalizations: languages,
    LSApplicationQueriesSchemes: otherApps,
    ...(facebook && {
      FacebookAppID: facebook.appId,
      FacebookClientToken: facebook.clientToken,
      FacebookDisplayName: name,
      // The network shall hear of those who sign in with it, not of every start.
      FacebookAutoLogAppEventsEnabled: false,
      FacebookAdvertiserIDCollectionEnabled: false,
    }),
  }
  await change(join(ios, 'App/Info.plist'), [
    ['</dict>\n</plist>', `${plistEntries(entries)}</dict>\n</plist>`],
  ])
  const entitlements = Object.assign({}, ...needs.map((each) => each.entitlements)) as typeof entries
  await writeFile(
    join(ios, 'App/App.entitlements'),
    `${PLIST}<dict>\n${plistEntries(entitlements)}</dict>\n</plist>\n`,
  )
  await change(join(ios, 'App.xcodeproj/project.pbxproj'), [
    [/INFOPLIST_FILE = /g, 'CODE_SIGN_ENTITLEMENTS = App/App.entitlements;\n\t\t\t\tINFOPLIST_FILE = '],
  ])
  if ('Notification' in plugins)
    await change(join(ios, 'App/AppDelegate.swift'), [[/\n\}\n$/, `\n${PUSH_TOKEN}`]])
  if ('Facebook' in plugins) await startFacebook(join(ios, 'App'))
  const ownPlugins = Object.keys(plugins).flatMap((plugin) => IPHONE_PLUGINS[plugin] ?? [])
  if (ownPlugins.length > 0) await addIphonePlugins(join(ios, 'App/CapacitorView.swift'), ownPlugins)
  await drawOwnIcons(join(folder, 'android/app/src/main/res'), join(ios, 'App/Assets.xcassets'))
  if (pushSettings) await copyFile(pushSettings, join(folder, 'android/app/google-services.json'))
}

/** Nobody can sign in before, and what the network's own app answers comes as an address. */
async function startFacebook(sources: string): Promise<void> {
  /** A project that doesn't find the package's network can be built all the same. */
  const ifFound = (line: string): string => `#if canImport(FBSDKCoreKit)\n${line}\n#endif\n`
  const withNetwork = ['import Capacitor\n', `import Capacitor\n${ifFound('import FBSDKCoreKit')}`] as const
  const call = 'FBSDKCoreKit.ApplicationDelegate.shared.application'
  const started = '        return true\n'
  await change(join(sources, 'AppDelegate.swift'), [
    withNetwork,
    [
      started,
      ifFound(`        ${call}(application, didFinishLaunchingWithOptions: launchOptions)`) + started,
    ],
  ])
  const passed = '                    SceneDelegateProxy.shared.handle(openURL: url)\n'
  await change(join(sources, 'App.swift'), [
    withNetwork,
    [passed, ifFound(`                    ${call}(UIApplication.shared, open: url, options: [:])`) + passed],
  ])
}

async function addIphonePlugins(view: string, names: readonly string[]): Promise<void> {
  const sources = await Promise.all(names.map((name) => readFile(`tools/phone/${name}.swift`, 'utf8')))
  const registered = names.map((name) => `        bridge?.registerPluginInstance(${name}())\n`)
  const controller = `class LauncherViewController: CAPBridgeViewController {
    override open func capacitorDidLoad() {
${registered.join('')}    }
}
`
  await change(view, [
    ['        CAPBridgeViewController()', '        LauncherViewController()'],
    [/\n$/, `\n\n${[...sources, controller].join('\n')}`],
  ])
}

/** The launcher's own plugin for Android. */
async function addContactRows(sources: string, applicationId: string): Promise<void> {
  const home = join(sources, ...applicationId.split('.'))
  const source = await readFile('tools/phone/ContactRows.java', 'utf8')
  await writeFile(join(home, 'ContactRows.java'), `package ${applicationId};\n\n${source}`)
  const begin = 'super.onCreate(savedInstanceState);'
  await change(join(home, 'MainActivity.java'), [
    [begin, `registerPlugin(ContactRows.class);\n        ${begin}`],
  ])
}

/** In place of those of the platform. `android`, `ios`: the folders with the pictures of the projects. */
async function drawOwnIcons(android: string, ios: string): Promise<void> {
  for (const name of await readdir(android))
    if (/^(mipmap|drawable)-.*dpi$/.test(name)) await rm(join(android, name), { recursive: true })
  await rm(join(android, 'drawable/splash.png'))
  await writeFile(join(android, 'drawable/splash.xml'), ANDROID_SPLASH)
  await copyFile(join(ICONS, 'message.xml'), join(android, `drawable/${MESSAGE_ICON}.xml`))
  await mkdir(join(android, 'mipmap-xxxhdpi'))
  await copyFile(join(ICONS, 'android.png'), join(android, 'mipmap-xxxhdpi/ic_launcher_foreground.png'))
  await change(join(android, 'values/ic_launcher_background.xml'), [['#FFFFFF', ICON_GROUND]])
  for (const [folder, icon] of [
    ['AppIcon.appiconset', 'ios.png'],
    ['Splash.imageset', 'splash.png'],
  ] as const)
    for (const name of await readdir(join(ios, folder)))
      if (name.endsWith('.png')) await copyFile(join(ICONS, icon), join(ios, folder, name))
}

/** Fails when the platform's template has changed. */
async function change(
  file: string,
  changes: readonly (readonly [from: string | RegExp, to: string])[],
): Promise<void> {
  let text = await readFile(file, 'utf8')
  for (const [from, to] of changes) {
    const changed = text.replace(from, () => to)
    if (changed === text) throw new Error(`${file} has no ${String(from)}`)
    text = changed
  }
  await writeFile(file, text)
}

const androidScheme = (scheme: string): string => `
            <intent-filter>
                <action android:name="android.intent.action.VIEW" />
                <category android:name="android.intent.category.DEFAULT" />
                <category android:name="android.intent.category.BROWSABLE" />
                <data android:scheme="${scheme}" />
            </intent-filter>
`
const androidPermission = (name: string): string =>
  `    <uses-permission android:name="android.permission.${name}" />\n`

/** What Android hides from apps that don't name it. */
const androidQueries = (queries: readonly string[]): string =>
  queries.length > 0 ? `    <queries>\n${queries.join('')}    </queries>\n` : ''

const androidService = (action: string): string =>
  `        <intent><action android:name="${action}" /></intent>\n`

const androidApp = (scheme: string): string => `        <intent>
            <action android:name="android.intent.action.VIEW" />
            <data android:scheme="${scheme}" />
        </intent>
`

/** For the push service, which shows messages by itself while the app is closed. */
const ANDROID_MESSAGES = `        <meta-data
            android:name="com.google.firebase.messaging.default_notification_icon"
            android:resource="@drawable/${MESSAGE_ICON}" />
`

const PLIST = `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
`

function plistEntries(entries: Readonly<Record<string, PlistValue>>): string {
  return Object.entries(entries)
    .map(([key, value]) => `<key>${key}</key>${plistValue(value)}\n`)
    .join('')
}

function plistValue(value: PlistValue): string {
  if (typeof value === 'boolean') return `<${value}/>`
  if (typeof value === 'string') return `<string>${htmlEscape(value)}</string>`
  if (isList(value)) return `<array>${value.map(plistValue).join('')}</array>`
  return `<dict>${plistEntries(value)}</dict>`
}

const isList = (value: PlistValue): value is readonly PlistValue[] => Array.isArray(value)

/** The launcher's own packages, and those that its plugins need. */
async function packagesFor(needs: readonly PhoneNeeds[]): Promise<Manifest> {
  const manifest = JSON.parse(await readFile('shell/package.json', 'utf8')) as Manifest
  const needed = new Set<string>([...EVERY_PROJECT, ...needs.flatMap(({ packages = [] }) => packages)])
  const dependencies = Object.entries(manifest.dependencies).filter(([name]) => needed.has(name))
  return { ...manifest, dependencies: Object.fromEntries(dependencies) }
}

async function writeJson(file: string, content: object): Promise<void> {
  await writeFile(file, JSON.stringify(content, null, 2))
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  const { PUBLIC_URL: server = '', GOOGLE_SERVICES: pushSettings, ...others } = process.env
  const { FACEBOOK_APP_ID: appId, FACEBOOK_CLIENT_TOKEN: clientToken } = others
  if (!server.startsWith('https://'))
    throw new Error(
      'The setting PUBLIC_URL must name the server of the app, for example https://town.example',
    )
  await makeProjects('dist/phone', {
    publicFolder: 'dist/public',
    server: server.replace(/\/$/, ''),
    pushSettings,
    facebook: appId && clientToken ? { appId, clientToken } : undefined,
  })
  console.log('The projects are in dist/phone/android and dist/phone/ios')
}
