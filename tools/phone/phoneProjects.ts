// `npm run phone`: makes the projects from which Android Studio and Xcode build the launcher for phones. They aren't kept: each
// run makes them anew, in `dist/phone/`, for the server that PUBLIC_URL names.

import { unzipSync } from 'fflate'
import { execFile } from 'node:child_process'
import { cp, mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { promisify } from 'node:util'
import type { LauncherConfiguration } from '../../common/launcher'
import { buildProduct, publicFolder } from '../build/build'
import { DEFAULT_APP, servedApp } from '../servedApp'
import type { Launcher, ServedApp } from '../servedApp'
import { completeAndroid, MESSAGE_ICON } from './androidProject'
import { completeIphone } from './iphoneProject'
import { EVERY_PROJECT, PHONE_NEEDS } from './phoneNeeds'
import type { PhoneNeeds } from './phoneNeeds'

/** The platform's command needs a newer Node.js than the rest. */
const COMMAND = ['--yes', '-p', 'node@24', '-p', '@capacitor/cli@9.1.0', 'cap']
/** What only browsers need, and what phones load from the server. */
const LEFT_OUT = /\.(br|gz|map|zip)$|\/(files\.js|updates\.json)$/

/** On iPhones the launcher's own compass takes its place. */
const ONLY_ANDROID = '@capgo/capacitor-compass'
/** For Android nobody can build it any more: the platform has left out what it calls. `ContactRows` takes its place. */
const ONLY_IPHONE = '@capgo/capacitor-contacts'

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

export async function makeProjects(
  folder: string,
  { launcher, icons }: Pick<ServedApp, 'icons'> & { readonly launcher: Launcher },
  settings: PhoneSettings,
): Promise<void> {
  const { facebook, pushSettings } = settings
  await rm(folder, { recursive: true, force: true })
  await mkdir(folder, { recursive: true })
  const { plugins } = await writePhonePages(join(folder, 'www'), settings)
  const needs = Object.keys(plugins).flatMap((plugin) => PHONE_NEEDS[plugin] ?? [])
  const manifest = await packagesFor(needs)
  await writeJson(join(folder, 'package.json'), manifest)
  const { applicationId, name } = launcher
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
  for (const platform of ['android', 'ios']) await run('npx', ...COMMAND, 'add', platform)
  await completeAndroid(folder, { launcher, icons, plugins, needs, pushSettings })
  await completeIphone(join(folder, 'ios/App'), { launcher, icons, plugins, needs, facebook })
}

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
  const app = process.argv[2] ?? DEFAULT_APP
  const { launcher, icons } = await servedApp(app)
  if (!launcher) throw new Error(`${app}/served.ts says nothing of a launcher`)
  const built = await buildProduct(app)
  const folder = join(built, 'phone')
  await makeProjects(
    folder,
    { launcher, icons },
    {
      publicFolder: publicFolder({ folder: built }),
      server: server.replace(/\/$/, ''),
      pushSettings,
      facebook: appId && clientToken ? { appId, clientToken } : undefined,
    },
  )
  console.log(`The projects are in ${folder}/android and ${folder}/ios`)
}
