// Writes what the pages of every app ask for.

import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { drawSprites } from '../styles/iconSets'
import { currentSheet } from '../styles/sheets'

/** Icons that the renderer needs, by the ids that it uses. */
const SPRITES = new Map([['icon-offlinestate', 'wifi-slash']])

export async function writePageFiles(publicFolder: string): Promise<void> {
  const folder = join(publicFolder, 'client')
  await Promise.all([folder, join(publicFolder, 'resources')].map((each) => mkdir(each, { recursive: true })))
  const { css } = await currentSheet('client/page/palette.scss')
  await Promise.all([
    writeFile(join(folder, 'palette.css'), css),
    writeFile(join(folder, 'svgdefs.svg'), drawSprites(SPRITES)),
  ])
}
