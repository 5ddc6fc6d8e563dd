// Turns the platform's project for Android into that of the launcher.

import { copyFile, mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { LauncherConfiguration } from '../../common/launcher'
import type { Icons, Launcher } from '../servedApp'
import type { PhoneNeeds } from './phoneNeeds'
import { change } from './template'

/** Android draws the icons of messages in one colour. The app's own one would be a white square. */
export const MESSAGE_ICON = 'ic_message'
/** Android puts the icon into the middle, whatever the form of the screen. */
const SPLASH = `<?xml version="1.0" encoding="utf-8"?>
<layer-list xmlns:android="http://schemas.android.com/apk/res/android">
    <item android:drawable="@color/ic_launcher_background" />
    <item android:drawable="@mipmap/ic_launcher_foreground" android:gravity="center" />
</layer-list>
`

/** Some plugins name a file that the platform's build tool refuses by default. Its version 10 will refuse it always. */
const OLD_PLUGINS = 'android.r8.proguardAndroidTxt.disallowed=false'

interface AndroidSettings {
  launcher: Launcher
  icons: Icons
  plugins: LauncherConfiguration['plugins']
  needs: readonly PhoneNeeds[]
  /** The file that the push service gives for the app. */
  pushSettings: string | undefined
}

/** `folder`: has the project, and beside it the packages. */
export async function completeAndroid(
  folder: string,
  { launcher, icons, plugins, needs, pushSettings }: AndroidSettings,
): Promise<void> {
  const { applicationId, otherApps, scheme } = launcher
  const main = join(folder, 'android/app/src/main')
  const permissions = needs.flatMap(({ android = [] }) => android.map(permission))
  const queries = [
    ...needs.flatMap(({ androidServices = [] }) => androidServices.map(service)),
    ...otherApps.map(otherApp),
  ]
  await change(join(main, 'AndroidManifest.xml'), [
    ['        </activity>', `${ownScheme(scheme)}        </activity>`],
    ['    </application>', `${MESSAGES}    </application>`],
    ['</manifest>', `${permissions.join('')}${queriesOf(queries)}</manifest>`],
  ])
  await change(join(folder, 'android/gradle.properties'), [[/\n*$/, `\n${OLD_PLUGINS}\n`]])
  // The calendar brings its language along. The build tool has it by itself now, and refuses to get it once more.
  if ('Calendar' in plugins)
    await change(join(folder, 'node_modules/@ebarooni/capacitor-calendar/android/build.gradle'), [
      ["apply plugin: 'org.jetbrains.kotlin.android'\n", ''],
    ])
  // Android tells the frames of the apps nothing of its bars. So the page ends at them; on an iPhone it lies below them.
  await change(join(main, 'assets/public/index.html'), [[', viewport-fit=cover', '']])
  if ('Contacts' in plugins) await addContactRows(join(main, 'java'), applicationId)
  await placeIcons(join(main, 'res'), icons)
  if (pushSettings) await copyFile(pushSettings, join(folder, 'android/app/google-services.json'))
}

/** The launcher's own plugin. */
async function addContactRows(sources: string, applicationId: string): Promise<void> {
  const home = join(sources, ...applicationId.split('.'))
  const source = await readFile('tools/phone/ContactRows.java', 'utf8')
  await writeFile(join(home, 'ContactRows.java'), `package ${applicationId};\n\n${source}`)
  const begin = 'super.onCreate(savedInstanceState);'
  await change(join(home, 'MainActivity.java'), [
    [begin, `registerPlugin(ContactRows.class);\n        ${begin}`],
  ])
}

/** In place of those of the platform. */
async function placeIcons(folder: string, icons: Icons): Promise<void> {
  for (const name of await readdir(folder))
    if (/^(mipmap|drawable)-.*dpi$/.test(name)) await rm(join(folder, name), { recursive: true })
  await rm(join(folder, 'drawable/splash.png'))
  await writeFile(join(folder, 'drawable/splash.xml'), SPLASH)
  await copyFile(join(icons.folder, 'message.xml'), join(folder, `drawable/${MESSAGE_ICON}.xml`))
  await mkdir(join(folder, 'mipmap-xxxhdpi'))
  await copyFile(join(icons.folder, 'android.png'), join(folder, 'mipmap-xxxhdpi/ic_launcher_foreground.png'))
  await change(join(folder, 'values/ic_launcher_background.xml'), [['#FFFFFF', icons.ground]])
}

const ownScheme = (scheme: string): string => `
            <intent-filter>
                <action android:name="android.intent.action.VIEW" />
                <category android:name="android.intent.category.DEFAULT" />
                <category android:name="android.intent.category.BROWSABLE" />
                <data android:scheme="${scheme}" />
            </intent-filter>
`
const permission = (name: string): string =>
  `    <uses-permission android:name="android.permission.${name}" />\n`

/** What Android hides from apps that don't name it. */
const queriesOf = (queries: readonly string[]): string =>
  queries.length > 0 ? `    <queries>\n${queries.join('')}    </queries>\n` : ''

const service = (action: string): string => `        <intent><action android:name="${action}" /></intent>\n`

const otherApp = (scheme: string): string => `        <intent>
            <action android:name="android.intent.action.VIEW" />
            <data android:scheme="${scheme}" />
        </intent>
`

/** For the push service, which shows messages by itself while the app is closed. */
const MESSAGES = `        <meta-data
            android:name="com.google.firebase.messaging.default_notification_icon"
            android:resource="@drawable/${MESSAGE_ICON}" />
`
