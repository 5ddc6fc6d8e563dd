/*
 * Makes real Android and iPhone projects in a temporary folder, then reads the written files back
 * and compares them with what the plugins, the launcher and the settings ask for. The long test
 * runs `makeProjects` once, and its checks share that one result. The short test at the end needs
 * no projects: it compares the lists of packages with the dependencies of the launcher.
 */
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { serveLauncher } from '../../test/support/launcherPages'
import manifest from '../../shell/package.json'
import { servedApp } from '../servedApp'
import { EVERY_PROJECT, PHONE_NEEDS } from './phoneNeeds'
import { makeProjects } from './phoneProjects'

/** The packages come from the registry, which a closed network doesn't reach. */
const isReachable = await fetch('https://registry.npmjs.org/node', { method: 'HEAD' }).then(
  ({ ok }) => ok,
  () => false,
)

test.skipIf(!isReachable)('makes projects for both kinds of phones', async () => {
  const pages = await serveLauncher({
    plugins: {
      Facebook: {},
      Notification: {},
      Camera: {},
      Compass: {},
      Contacts: {},
      Geolocation: {},
      Nfc: {},
      SignInWithApple: {},
    },
  })
  onTestFinished(() => pages.close())
  const { launcher, icons } = await servedApp()
  // `makeProjects` deletes the folder it is given before it writes, so it gets one of its own.
  const folder = await mkdtemp(join(tmpdir(), 'projects-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  await makeProjects(
    folder,
    { launcher: { ...launcher!, otherApps: ['whatsapp'] }, icons },
    {
      publicFolder: pages.folder,
      server: 'https://town.test',
      facebook: { appId: '123', clientToken: 'a&b' },
    },
  )

  const read = (path: string): Promise<string> => readFile(join(folder, path), 'utf8')
  // Inside this test the name hides the imported `package.json`.
  const manifest = await read('android/app/src/main/AndroidManifest.xml')
  expect(manifest).toContain('android:scheme="brisella"')
  expect(manifest).toContain('ACCESS_FINE_LOCATION')
  expect(manifest).toMatch(/<queries>[^]*<data android:scheme="whatsapp" \/>[^]*<\/queries>/)
  // The icon's name comes from the manifest, and the drawable and `smallIcon` must agree with it.
  // Without a match `exec` gives null, and taking it apart throws.
  const [, icon] = /default_notification_icon"\s+android:resource="@drawable\/(\w+)"/.exec(manifest)!
  expect(await read(`android/app/src/main/res/drawable/${icon!}.xml`)).toContain('<vector')
  expect(await read('capacitor.config.json')).toContain(`"smallIcon": "${icon!}"`)
  const properties = await read('ios/App/App/Info.plist')
  expect(properties).toContain('<key>NSCameraUsageDescription</key><string>Per le tue foto</string>')
  expect(properties).toContain('<string>brisella</string><string>fb123</string>')
  expect(properties).toContain(
    '<key>LSApplicationQueriesSchemes</key><array><string>whatsapp</string></array>',
  )
  // The token `a&b` must be escaped in this XML, while `configuration.json` keeps it unchanged.
  expect(properties).toContain('<key>FacebookClientToken</key><string>a&amp;b</string>')
  expect(await read('ios/App/App/AppDelegate.swift')).toMatch(
    /import FBSDKCoreKit\n[^]*FBSDKCoreKit[^\n]*launchOptions\)\n#endif\n {8}return true/,
  )
  expect(await read('ios/App/App/App.entitlements')).toContain('aps-environment')
  expect(await read('ios/App/App.xcodeproj/project.pbxproj')).toContain('App/App.entitlements')
  expect(await read('ios/App/App/CapacitorView.swift')).toMatch(
    / {8}LauncherViewController\(\)[^]*LauncherCompass\(\)[^]*NextTag\(\)[^]*AppleCredentials\(\)/,
  )
  // One package would follow an iPhone's position all the time, and Android's platform can't build the other one.
  const [forAndroid, forIphones] = await Promise.all(
    ['android/capacitor.settings.gradle', 'ios/App/CapApp-SPM/Package.swift'].map(read),
  )
  // Both packages are in the project's `package.json`; `includePlugins` in `capacitor.config.json`
  // decides which platform gets which.
  expect(forAndroid).toContain('capgo-capacitor-compass')
  expect(forAndroid).not.toContain('capgo-capacitor-contacts')
  expect(forIphones).toMatch(/CapgoCapacitorContacts/)
  expect(forIphones).not.toMatch(/compass/i)
  // Frames of apps know the bars of an iPhone only.
  expect(await read('ios/App/App/public/index.html')).toContain('viewport-fit=cover')
  expect(await read('android/app/src/main/assets/public/index.html')).not.toContain('viewport-fit=cover')
  const ownIcon = await readFile('app/served/icons/ios.png')
  expect(
    ownIcon.equals(
      await readFile(join(folder, 'ios/App/App/Assets.xcassets/AppIcon.appiconset/AppIcon-512@2x.png')),
    ),
  ).toBe(true)
  // The names are relative to `res`. Any further PNG there, such as one left from the platform's
  // template, fails the check.
  const pictures = await readdir(join(folder, 'android/app/src/main/res'), { recursive: true })
  expect(pictures.filter((name) => name.endsWith('.png'))).toEqual([
    'mipmap-xxxhdpi/ic_launcher_foreground.png',
  ])
  // Finds the Java package's folder by a file in it: `a/b/ContactRows.java` leads to
  // `a/b/MainActivity.java`.
  const [ownPlugin] = (await readdir(join(folder, 'android/app/src/main/java'), { recursive: true })).filter(
    (name) => name.endsWith('ContactRows.java'),
  )
  expect(
    await read(`android/app/src/main/java/${ownPlugin!.replace('ContactRows', 'MainActivity')}`),
  ).toMatch(/^package [^]*import android.os.Bundle;[^]*registerPlugin\(ContactRows.class\);[^]*\}\n\}\n$/)
  // This launcher doesn't offer the calendar.
  expect(await read('android/capacitor.settings.gradle')).not.toContain('calendar')
  for (const pages of ['android/app/src/main/assets/public', 'ios/App/App/public']) {
    expect(JSON.parse(await read(`${pages}/configuration.json`))).toMatchObject({
      launcherUpdateURL: 'https://town.test/shell/updates.json',
      parameters: { syncServerUrl: 'https://town.test' },
      plugins: { Facebook: { appId: '123', clientToken: 'a&b' }, Notification: { androidPush: false } },
    })
    expect(await read(`${pages}/apps/VYK/client/offlineLocal.html`)).toContain('A small app')
  }
})

// Equal sets check both directions. A dependency that nothing needs fails, and so does a needed
// package that the manifest lacks: `packagesFor` only filters the manifest's dependencies, so it
// would drop that package without an error.
test('each package belongs to a plugin', () => {
  const needed = Object.values(PHONE_NEEDS).flatMap(({ packages = [] }) => packages)
  expect(new Set([...EVERY_PROJECT, ...needed])).toEqual(new Set(Object.keys(manifest.dependencies)))
})
