// Turns the platform's project for iPhones into that of the launcher.

import { copyFile, readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { LauncherConfiguration } from '../../common/launcher'
import { htmlEscape } from '../../common/texts'
import type { Icons, Launcher } from '../servedApp'
import type { PhoneNeeds, PlistValue } from './phoneNeeds'
import { change } from './template'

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

/** The launcher's own plugins, by the plugins of its configuration. Each has a file here. */
const OWN_PLUGINS: Readonly<Record<string, string>> = {
  Compass: 'LauncherCompass',
  Nfc: 'NextTag',
  SignInWithApple: 'AppleCredentials',
}

interface IphoneSettings {
  launcher: Launcher
  icons: Icons
  plugins: LauncherConfiguration['plugins']
  needs: readonly PhoneNeeds[]
  /** What the social network gives for the app. */
  facebook: { appId: string; clientToken: string } | undefined
}

/**
 * The steps run one after another on purpose: the push and Facebook steps both rewrite
 * AppDelegate.swift, and side by side one could undo the other's edit.
 */
export async function completeIphone(
  folder: string,
  { launcher, icons, plugins, needs, facebook }: IphoneSettings,
): Promise<void> {
  const { languages, name, otherApps, reasons = {}, scheme } = launcher
  const sources = join(folder, 'App')
  // With the appId "123", the app opens for addresses of its own scheme and of "fb123", by which
  // the network's answer finds its way back.
  const schemes = [scheme, ...(facebook ? [`fb${facebook.appId}`] : [])]
  // Where two needs name the same key, the later one wins whole, and lists aren't joined. Camera
  // after BarcodeScanner asks "To take pictures", not "To read codes".
  const asked = Object.assign({}, ...needs.map((each) => each.ios)) as Record<string, PlistValue>
  // The order decides. The launcher's reasons replace the general sentences, but only for keys
  // that some need asks for, so a reason never declares a use by itself. The entries below them
  // beat both.
  const entries: Record<string, PlistValue> = {
    ...asked,
    ...Object.fromEntries(Object.entries(reasons).filter(([name]) => name in asked)),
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
  // The pattern spans both closing tags, so that it meets the end of the outermost dictionary and
  // not that of one nested in it.
  await change(join(sources, 'Info.plist'), [
    ['</dict>\n</plist>', `${plistEntries(entries)}</dict>\n</plist>`],
  ])
  // Written even when no plugin needs any, with an empty dictionary, because the project names the
  // file in either case.
  const entitlements = Object.assign({}, ...needs.map((each) => each.entitlements)) as typeof entries
  await writeFile(
    join(sources, 'App.entitlements'),
    `${PLIST}<dict>\n${plistEntries(entitlements)}</dict>\n</plist>\n`,
  )
  // Each build configuration has its own line for Info.plist, so all of them get the entitlements
  // beside it.
  await change(join(folder, 'App.xcodeproj/project.pbxproj'), [
    [/INFOPLIST_FILE = /g, 'CODE_SIGN_ENTITLEMENTS = App/App.entitlements;\n\t\t\t\tINFOPLIST_FILE = '],
  ])
  // Takes away the brace that ends the class. PUSH_TOKEN brings it back after its functions, which
  // so become methods of the class.
  if ('Notification' in plugins)
    await change(join(sources, 'AppDelegate.swift'), [[/\n\}\n$/, `\n${PUSH_TOKEN}`]])
  if ('Facebook' in plugins) await startFacebook(sources)
  // Plugins without a file here drop out: Nfc and Camera give only "NextTag".
  const ownPlugins = Object.keys(plugins).flatMap((plugin) => OWN_PLUGINS[plugin] ?? [])
  if (ownPlugins.length > 0) await addOwnPlugins(join(sources, 'CapacitorView.swift'), ownPlugins)
  await placeIcons(join(sources, 'Assets.xcassets'), icons)
}

/** Nobody can sign in before, and what the network's own app answers comes as an address. */
async function startFacebook(sources: string): Promise<void> {
  /** A project that doesn't find the package's network can be built all the same. */
  const ifFound = (line: string): string => `#if canImport(FBSDKCoreKit)\n${line}\n#endif\n`
  const withNetwork = ['import Capacitor\n', `import Capacitor\n${ifFound('import FBSDKCoreKit')}`] as const
  const call = 'FBSDKCoreKit.ApplicationDelegate.shared.application'
  // The call has to stand before this line, as nothing after the return would run.
  const started = '        return true\n'
  await change(join(sources, 'AppDelegate.swift'), [
    withNetwork,
    [
      started,
      ifFound(`        ${call}(application, didFinishLaunchingWithOptions: launchOptions)`) + started,
    ],
  ])
  // The old line stays behind the new call, so the launcher's plugins still hear of each address.
  const passed = '                    SceneDelegateProxy.shared.handle(openURL: url)\n'
  await change(join(sources, 'App.swift'), [
    withNetwork,
    [passed, ifFound(`                    ${call}(UIApplication.shared, open: url, options: [:])`) + passed],
  ])
}

/**
 * The paths start at the working directory, so the build must run from the top of the repository.
 * Each name serves as file and as Swift class, and the two must agree.
 */
async function addOwnPlugins(view: string, names: readonly string[]): Promise<void> {
  const sources = await Promise.all(names.map((name) => readFile(`tools/phone/${name}.swift`, 'utf8')))
  const registered = names.map((name) => `        bridge?.registerPluginInstance(${name}())\n`)
  const controller = `class LauncherViewController: CAPBridgeViewController {
    override open func capacitorDidLoad() {
${registered.join('')}    }
}
`
  // Without the first change the plugins would be compiled but never registered, since the view
  // would still create the platform's controller.
  await change(view, [
    ['        CAPBridgeViewController()', '        LauncherViewController()'],
    [/\n$/, `\n\n${[...sources, controller].join('\n')}`],
  ])
}

/** In place of those of the platform. */
async function placeIcons(folder: string, icons: Icons): Promise<void> {
  // Overwrites the pictures under the names they have, because the catalogue's own list refers to
  // them by name.
  for (const [pictures, icon] of [
    ['AppIcon.appiconset', 'ios.png'],
    ['Splash.imageset', 'splash.png'],
  ] as const)
    for (const name of await readdir(join(folder, pictures)))
      if (name.endsWith('.png')) await copyFile(join(icons.folder, icon), join(folder, pictures, name))
}

const PLIST = `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
`

/**
 * Values are escaped further down, but keys go in as they are and must be plain names.
 */
function plistEntries(entries: Readonly<Record<string, PlistValue>>): string {
  return Object.entries(entries)
    .map(([key, value]) => `<key>${key}</key>${plistValue(value)}\n`)
    .join('')
}

/**
 * Calls itself for lists and plistEntries for dictionaries, to any depth. Lists must be caught
 * before the last line, which would write them as dictionaries with the keys 0, 1 and so on.
 */
function plistValue(value: PlistValue): string {
  if (typeof value === 'boolean') return `<${value}/>`
  if (typeof value === 'string') return `<string>${htmlEscape(value)}</string>`
  if (isList(value)) return `<array>${value.map(plistValue).join('')}</array>`
  return `<dict>${plistEntries(value)}</dict>`
}

/**
 * Array.isArray alone doesn't rule out read-only lists for the compiler, which would then refuse
 * the value as a dictionary.
 */
const isList = (value: PlistValue): value is readonly PlistValue[] => Array.isArray(value)
