// `npm run phone`: makes the projects from which Android Studio and Xcode build the launcher for phones. They aren't kept: each
// run makes them anew, in `dist/phone/`, for the server that PUBLIC_URL names.

import { unzipSync } from 'fflate'
import { execFile } from 'node:child_process'
import { copyFile, cp, mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { promisify } from 'node:util'
import { LAUNCHER } from '../app/launcher'
import type { LauncherConfiguration } from '../common/launcher'

/** The platform's command needs a newer Node.js than the rest. */
const COMMAND = ['--yes', '-p', 'node@24', '-p', '@capacitor/cli@9.1.0', 'cap']
/** What only browsers need, and what phones load from the server. */
const LEFT_OUT = /\.(br|gz|map|zip)$|\/(files\.js|updates\.json)$/

/** What plugins of the launcher need a phone's permission for, and how the user is asked on an iPhone. */
const PERMISSIONS: Readonly<Record<string, { android?: readonly string[]; ios?: Record<string, string> }>> = {
  Geolocation: {
    android: ['ACCESS_COARSE_LOCATION', 'ACCESS_FINE_LOCATION'],
    ios: { NSLocationWhenInUseUsageDescription: 'Per trovare il tuo indirizzo' },
  },
  Camera: {
    ios: {
      NSCameraUsageDescription: 'Per le tue foto',
      NSPhotoLibraryUsageDescription: 'Per scegliere le tue foto',
      NSPhotoLibraryAddUsageDescription: 'Per salvare le tue foto',
    },
  },
}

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

export interface PhoneSettings {
  /** Where the launcher and the app's package have been built. */
  publicFolder: string
  /** The address of the cloud, without a final slash. */
  server: string
  /** The file that the push service of Android gives for the app. */
  pushSettings?: string
}

/** Writes the pages that the phone opens: the launcher, and the app that it starts first. */
export async function writePhonePages(
  folder: string,
  { publicFolder, server }: PhoneSettings,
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
  const ofPhone: LauncherConfiguration = {
    ...configuration,
    launcherUpdateURL: address(configuration.launcherUpdateURL),
    launcherParamsURL: address(configuration.launcherParamsURL),
    rootFolder: undefined,
    parameters: { syncServerUrl: server },
  }
  await writeFile(join(folder, 'configuration.json'), JSON.stringify(ofPhone))
  return ofPhone
}

export async function makeProjects(folder: string, settings: PhoneSettings): Promise<void> {
  await rm(folder, { recursive: true, force: true })
  await mkdir(folder, { recursive: true })
  const { plugins } = await writePhonePages(join(folder, 'www'), settings)
  await copyFile('shell/package.json', join(folder, 'package.json'))
  const { applicationId, name, scheme } = LAUNCHER
  const project = { appId: applicationId, appName: name, webDir: 'www' }
  await writeFile(join(folder, 'capacitor.config.json'), JSON.stringify(project))
  const run = (command: string, ...args: string[]): Promise<unknown> =>
    promisify(execFile)(command, args, { cwd: folder })
  await run('npm', 'install', '--no-audit', '--no-fund', '--prefer-offline')
  for (const platform of ['android', 'ios']) await run('npx', ...COMMAND, 'add', platform)

  const needs = Object.keys(plugins).flatMap((plugin) => PERMISSIONS[plugin] ?? [])
  await change(join(folder, 'android/app/src/main/AndroidManifest.xml'), [
    ['        </activity>', `${androidScheme(scheme)}        </activity>`],
    [
      '</manifest>',
      `${needs.flatMap(({ android = [] }) => android.map(androidPermission)).join('')}</manifest>`,
    ],
  ])
  const texts = needs.flatMap(({ ios = {} }) => Object.entries(ios))
  await change(join(folder, 'ios/App/App/Info.plist'), [
    ['</dict>\n</plist>', `${texts.map(plistText).join('')}${plistScheme(scheme)}</dict>\n</plist>`],
  ])
  if ('Notification' in plugins)
    await change(join(folder, 'ios/App/App/AppDelegate.swift'), [[/\n\}\n$/, `\n${PUSH_TOKEN}`]])
  if (settings.pushSettings)
    await copyFile(settings.pushSettings, join(folder, 'android/app/google-services.json'))
}

/** Fails when the platform's template has changed. */
async function change(file: string, changes: readonly [from: string | RegExp, to: string][]): Promise<void> {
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
const plistText = ([key, text]: [string, string]): string =>
  `\t<key>${key}</key>\n\t<string>${text}</string>\n`
const plistScheme = (scheme: string): string => `\t<key>CFBundleURLTypes</key>
\t<array><dict><key>CFBundleURLSchemes</key><array><string>${scheme}</string></array></dict></array>
`

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  const { PUBLIC_URL: server = '', GOOGLE_SERVICES: pushSettings } = process.env
  if (!server.startsWith('https://'))
    throw new Error(
      'The setting PUBLIC_URL must name the server of the app, for example https://town.example',
    )
  await makeProjects('dist/phone', {
    publicFolder: 'dist/public',
    server: server.replace(/\/$/, ''),
    pushSettings,
  })
  console.log('The projects are in dist/phone/android and dist/phone/ios')
}
