// Copies the app's files to where the page finds them: its pictures, and icons and fonts from packages.

import { copyFile, mkdir, readFile, writeFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { basename, dirname, join } from 'node:path'
import subsetFont from 'subset-font'
import { CATEGORY_ICON_PREFIX, FILES, ICON_FONT_FORMATS, MAIL_TEMPLATES, resMap } from '../resMap'
import { CATEGORY_ICONS, ICONS } from '../resourceIcons'
import { buildIconFont } from './iconFont'
import { drawIcon } from '../../tools/styles/iconSets'
import { drawMailTemplate } from './mailTemplates'
import type { MailTemplate } from './mailTemplates'

export const PICTURES = 'app/served/pictures'
/**
 * The scripts copied unchanged from the font package. The names are parts of its file names, so
 * they have to be spelled as the package spells them.
 */
const SCRIPTS = ['latin', 'latin-ext', 'cyrillic', 'cyrillic-ext', 'vietnamese']
const WEIGHTS = [400, 600, 700, 800]
/** The letters of Italian texts. `_fonts.scss` lists the same ones. */
const BASIC_LETTERS =
  Array.from({ length: 0x7f - 0x20 }, (_, index) => String.fromCharCode(0x20 + index)).join('') +
  '\u00a0«°·»ÀÈÉÌÒÙàèéìòù–—‘’“”…€'

export async function writeResources(publicFolder: string): Promise<void> {
  const folder = join(publicFolder, 'resources')
  // The folder has to exist before the parallel writes below begin. With `recursive`, a folder
  // that is already there is no error.
  await mkdir(folder, { recursive: true })
  // Keeps only the file name of the mapped path, so two resources with the same file name would
  // collide even if their paths differ. A name that `resMap` lacks makes `basename` throw.
  const place = (name: string): string => join(folder, basename(resMap.get(name)!))
  const iconFont = await buildIconFont()
  // One failed copy or write rejects the whole call, but those already begun aren't stopped.
  await Promise.all([
    ...Object.entries(FILES).map(([name, file]) => copyFile(join(PICTURES, file), place(name))),
    ...Object.entries(ICONS).map(([name, icon]) => writeFile(place(name), drawIcon(icon))),
    ...Object.entries(CATEGORY_ICONS).map(([name, icon]) =>
      writeFile(place(CATEGORY_ICON_PREFIX + name), drawIcon(icon)),
    ),
    writeMailTemplates(folder),
    ...ICON_FONT_FORMATS.map((format) => writeFile(place(`icomoon-${format}`), iconFont[format])),
    ...copyTextFont(folder),
  ])
}

/**
 * Makes no folder itself, so the caller has to create it first.
 */
export async function writeMailTemplates(folder: string): Promise<void> {
  const names = Object.keys(MAIL_TEMPLATES) as MailTemplate[]
  await Promise.all(
    names.map((name) => writeFile(join(folder, basename(resMap.get(name)!)), drawMailTemplate(name))),
  )
}

function copyTextFont(folder: string): Promise<void>[] {
  // Asks Node's module resolution for the package, so it's found wherever it is installed.
  const fontPackage = dirname(createRequire(import.meta.url).resolve('@fontsource/montserrat/package.json'))
  const nameOf = (script: string, weight: number): string => `montserrat-${script}-${weight}-normal.woff2`
  const source = (script: string, weight: number): string =>
    join(fontPackage, 'files', nameOf(script, weight))
  // Gives six files for each weight: five copies and the subset. The subset is cut from the latin
  // file, so it can only hold letters which that file has.
  return WEIGHTS.flatMap((weight) => [
    ...SCRIPTS.map((script) => copyFile(source(script, weight), join(folder, nameOf(script, weight)))),
    readFile(source('latin', weight))
      .then((font) => subsetFont(font, BASIC_LETTERS, { targetFormat: 'woff2' }))
      .then((font) => writeFile(join(folder, nameOf('basic', weight)), font)),
  ])
}
