// Draws pictures from icons and words. They are kept with the sources, because mails, shared links and the projects for phones
// need real picture files. `tsx tools/drawPictures.ts` draws the icons of apps that have none of their own.

import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { chromium } from 'playwright-core'
import { findChromium } from '../common/programs'
import { drawIcon } from './styles/iconSets'

export interface Picture {
  width: number
  height: number
  html: string
}

/**
 * An app's icons by their files. Phones cut that of the page to a circle or a square with round corners, and iPhones want no
 * transparent corner. Of Android's, only the middle third is sure to be seen. `draw`: gives the drawing in this size.
 */
export function appIcons(draw: (size: number) => string, colour: string): Record<string, Picture> {
  const square = (size: number, background: string, drawing: number): Picture => ({
    width: size,
    height: size,
    html: ground(background, draw(drawing)),
  })
  return {
    'app-icon.png': square(512, colour, 280),
    'ios.png': square(1024, colour, 560),
    'android.png': square(432, 'transparent', 200),
    'splash.png': square(1366, colour, 200),
  }
}

export function ground(background: string, content: string, corner = 0): string {
  return `<main style="background: ${background}; border-radius: ${corner}px">${content}</main>`
}

export function icon(name: string, size: number): string {
  return drawIcon(name).replace('<svg ', `<svg width="${size}" height="${size}" `)
}

/** `style`: further rules. */
export async function drawPictures(
  folder: string,
  pictures: Readonly<Record<string, Picture>>,
  style = '',
): Promise<void> {
  const browser = await chromium.launch({ executablePath: findChromium() })
  const page = await browser.newPage()
  for (const [file, { width, height, html }] of Object.entries(pictures)) {
    await page.setViewportSize({ width, height })
    await page.setContent(`<!doctype html><style>${STYLE}${style}</style>${html}`)
    await page.evaluate(() => Promise.all([...document.fonts].map((font) => font.load())))
    const kind = file.endsWith('.jpg')
      ? ({ type: 'jpeg', quality: 82 } as const)
      : ({ omitBackground: true } as const)
    await page.screenshot({ path: join(folder, file), ...kind })
  }
  await browser.close()
}

const STYLE = `
  body { margin: 0 }
  main { position: relative; display: flex; gap: 32px; align-items: center; justify-content: center; height: 100vh }
`

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  const grey = (drawing: string): string => `<div style="filter: grayscale(1)">${drawing}</div>`
  const icons = appIcons((size) => grey(icon('line:squares-four', size)), '#ffffff')
  await drawPictures('shell/icons', icons)
}
