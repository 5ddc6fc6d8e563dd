/*
 * Makes the projects for both platforms once in a temporary folder, then checks the permissions,
 * the address scheme and the pages that ended up in them. The pages come from the launcher that
 * `serveLauncher` provides, and the folder and that launcher are cleaned up when the test ends.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { serveLauncher } from '../test/support/launcherPages'
import { makeProjects } from './phoneProjects'

/** The packages come from the registry, which a closed network doesn't reach. */
const isReachable = await fetch('https://registry.npmjs.org/node', { method: 'HEAD' }).then(
  ({ ok }) => ok,
  () => false,
)

test.skipIf(!isReachable)('makes projects for both kinds of phones', async () => {
  const pages = await serveLauncher()
  onTestFinished(() => pages.close())
  const folder = await mkdtemp(join(tmpdir(), 'projects-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  await makeProjects(folder, { publicFolder: pages.folder, server: 'https://town.test' })

  const read = (path: string): Promise<string> => readFile(join(folder, path), 'utf8')
  const manifest = await read('android/app/src/main/AndroidManifest.xml')
  expect(manifest).toContain('android:scheme="brisella"')
  // `makeProjects` derives this from the configured plugins, so the launcher served here must have
  // Geolocation, and Camera for the iPhone's text below.
  expect(manifest).toContain('ACCESS_FINE_LOCATION')
  expect(await read('ios/App/App/Info.plist')).toContain('NSCameraUsageDescription')
  for (const pages of ['android/app/src/main/assets/public', 'ios/App/App/public']) {
    expect(JSON.parse(await read(`${pages}/configuration.json`))).toMatchObject({
      launcherUpdateURL: 'https://town.test/shell/updates.json',
      parameters: { syncServerUrl: 'https://town.test' },
    })
    // The app's package has been unpacked under `apps/`, in a folder with the app's name.
    expect(await read(`${pages}/apps/VYK/client/offlineLocal.html`)).toContain('A small app')
  }
})
