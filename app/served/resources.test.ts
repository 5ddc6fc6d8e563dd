/*
 * Builds the page and its resources into a temporary folder, then compares the files there with
 * the paths that `resMap` and the compiled sheet name.
 */
import { mkdtemp, readFile, rm, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { resMap } from '../resMap'
import { writePageFiles } from '../../tools/build/pageFiles'
import { compileSheet } from '../../tools/styles/sheets'
import { writeResources } from './resources'

test('every resource that the app can name, and every font of its sheet, has its file', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'resources-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  await writePageFiles(folder)
  await writeResources(folder)
  const { css } = compileSheet('app/style/app.scss')
  const fonts = Array.from(css.matchAll(/url\("?([^")]+)"?\)/g), ([, address]) => address!)
  const paths = [...resMap.values(), ...fonts]
  // `copyTextFont` writes 4 weights × (5 scripts + 1 basic subset) = 24 files. Without this count,
  // a sheet that lost a font would still pass the loop below.
  expect(fonts).toHaveLength(24)
  // Two names with one path would overwrite each other's file.
  expect(new Set(paths).size).toBe(paths.length)
  for (const path of paths) expect((await stat(join(folder, 'client', path))).size).toBeGreaterThan(100)
  const icon = await readFile(join(folder, 'client', resMap.get('icons8-pizza')!), 'utf8')
  expect(icon).toMatch(/^<svg .*<\/svg>$/)
})
