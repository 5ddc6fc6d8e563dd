// Every widget in every state and look: what it says can be read, and what can be pressed is large enough for a finger.

import type { Browser, Frame } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { groups } from '../gallery/groups'
import { startPages } from '../support/appPages'
import type { PageServer } from '../support/appPages'
import { launchBrowser } from '../support/browser'

let browser: Browser
let server: PageServer
beforeAll(async () => {
  ;[browser, server] = await Promise.all([launchBrowser(), startPages({ development: true })])
})
afterAll(async () => {
  await browser.close()
  await server.close()
})

test.each(groups.map((screen) => screen.designs.at(-1)!.name))('%s', async (group) => {
  const page = await browser.newPage({ viewport: { width: 1640, height: 844 }, reducedMotion: 'reduce' })
  const errors: unknown[] = []
  page.on('pageerror', (error) => errors.push(error))
  await page.goto(`${server.origin}/client/gallery.html?group=${group}`)
  const looks: Record<string, string[]> = {}
  for (const frame of page.frames().slice(1)) {
    await frame.waitForSelector('ion-page')
    // A cover only appears when the wait lasts.
    if (group === 'Loading') await frame.waitForSelector('ion-loading')
    // Libraries draw their widgets later.
    await frame.waitForFunction(() => !document.querySelector('[aria-busy=true]'))
    await frame.waitForFunction(() =>
      document
        .getAnimations()
        .every((one) => one.playState !== 'running' || one.effect?.getComputedTiming().endTime === Infinity),
    )
    const faults = await findFaults(frame)
    if (faults.length > 0) looks[new URL(frame.url()).search] = faults
  }
  expect({ errors, looks }).toEqual({ errors: [], looks: {} })
  await page.close()
})

test('a field offers what fits the typed text, and the list goes to whom is tapped', async () => {
  const page = await browser.newPage({ viewport: { width: 400, height: 800 } })
  await page.goto(`${server.origin}/client/gallery.html?group=LongList&platform=md&dark=false`)
  await page.getByText('Ada Bianchi').waitFor()
  await page.getByPlaceholder('Nome o telefono').fill(', 055765')
  const person = page.getByRole('option', { name: '055765007' })
  await person.waitFor()
  // Nobody has seen it before.
  await page.waitForTimeout(500)
  await person.click()
  await page.locator('ion-item[primary]').getByText('055765007').waitFor()
  await page.close()
})

function findFaults(frame: Frame): Promise<string[]> {
  return frame.evaluate(() => {
    const READABLE = 4.5
    const FINGER = 44
    const canvas = document.createElement('canvas').getContext('2d', { willReadFrequently: true })!
    canvas.canvas.width = canvas.canvas.height = 1

    /** The colour that is seen where these lie one upon the other. */
    const seen = (...colours: string[]): number[] => {
      canvas.globalAlpha = 1
      canvas.fillStyle = '#fff'
      canvas.fillRect(0, 0, 1, 1)
      for (const colour of colours) {
        canvas.fillStyle = colour
        canvas.fillRect(0, 0, 1, 1)
      }
      return [...canvas.getImageData(0, 0, 1, 1).data].slice(0, 3)
    }
    const luminance = (colour: number[]): number => {
      const [red, green, blue] = colour.map((part) => {
        const share = part / 255
        return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
      }) as [number, number, number]
      return 0.2126 * red + 0.7152 * green + 0.0722 * blue
    }
    const around = (node: Element | null): Element[] => (node ? [...around(node.parentElement), node] : [])
    const isOff = (node: Element): boolean =>
      node.closest('[inert], :disabled, [disabled], [aria-hidden=true]') !== null

    const faults = new Set<string>()
    const nameOf = (node: Element): string =>
      `${node.tagName.toLowerCase()}.${node.className} "${node.textContent?.trim().slice(0, 20)}"`
    for (const node of document.querySelectorAll<HTMLElement>('#app-ui *')) {
      if (!node.checkVisibility({ opacityProperty: true, visibilityProperty: true }) || isOff(node)) continue
      const hasText = [...node.childNodes].some((child) => child instanceof Text && child.data.trim() !== '')
      if (hasText) {
        const behind = around(node).map((each) => getComputedStyle(each).backgroundColor)
        const [text, ground] = [seen(...behind, getComputedStyle(node).color), seen(...behind)]
          .map(luminance)
          .sort((a, b) => b - a) as [number, number]
        const contrast = (text + 0.05) / (ground + 0.05)
        if (contrast < READABLE) faults.add(`${nameOf(node)} has a contrast of ${contrast.toFixed(1)}`)
      }
      if (node.matches('button, a[href], input, select, textarea')) {
        const { width, height } = node.getBoundingClientRect()
        if (Math.round(width) < FINGER || Math.round(height) < FINGER)
          faults.add(`${nameOf(node)} is ${Math.round(width)} × ${Math.round(height)}`)
      }
    }
    return [...faults]
  })
}
