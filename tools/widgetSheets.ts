// Writes the sheets of the mobile widgets: one for each platform, and one with the icon font.

import { transform } from 'esbuild'
import { copyFile, mkdir, readFile, writeFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { platformSheet } from './platformSheet'
import type { Platform } from './platformSheet'
import { compileSheet } from './sheets'

const OWN_SHEET = 'client/objects/ionic/style/ionic.scss'
const PLATFORMS: readonly Platform[] = ['ios', 'md']

export async function writeWidgetSheets(publicFolder: string): Promise<void> {
  const folder = join(publicFolder, 'client/ionic')
  await mkdir(folder, { recursive: true })
  const [kit, own] = await Promise.all([
    readFile(join(packageFolder('ionic-angular'), 'css/ionic.css'), 'utf8'),
    compileSheet(OWN_SHEET),
  ])
  await Promise.all([
    ...PLATFORMS.map((platform) =>
      writeSheet(join(folder, `${platform}.css`), platformSheet(kit, platform) + own.css),
    ),
    writeIcons(folder),
  ])
}

async function writeIcons(folder: string): Promise<void> {
  const icons = join(packageFolder('ionicons'), 'dist')
  const css = await readFile(join(icons, 'css/ionicons.css'), 'utf8')
  const letters = [...css.matchAll(/\.(ion-[\w-]+):before\s*\{\s*(content:[^;}]+)/g)]
  const sheet = `@font-face{font-family:Ionicons;src:url(ionicons.woff2) format("woff2");font-display:block}
ion-icon::before{font-family:Ionicons;font-style:normal;font-weight:normal;line-height:1;display:inline-block}
${letters.map(([, name, content]) => `.${name}::before{${content}}`).join('\n')}`
  await copyFile(join(icons, 'fonts/ionicons.woff2'), join(folder, 'ionicons.woff2'))
  await writeSheet(join(folder, 'icons.css'), sheet)
}

async function writeSheet(path: string, css: string): Promise<void> {
  const { code } = await transform(css, { loader: 'css', minify: true })
  await writeFile(path, code)
}

function packageFolder(name: string): string {
  return dirname(createRequire(import.meta.url).resolve(`${name}/package.json`))
}
