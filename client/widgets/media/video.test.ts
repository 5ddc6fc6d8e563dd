/*
 * Plays silence in a real browser and checks what the application side hears of it. Each test
 * opens its own page and changes the widget by command, or the video node by script as a user
 * would. Then it reads the news with `told`, which hands out each piece once. Media events come
 * late, so the tests poll or wait until the node has settled before they go on.
 */
import type { Browser } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { openWidgets, told, update } from '../../../test/support/widgetsPage'
import type { Fixture } from '../base/widgets.fixture'

declare const fixture: Fixture

let browser: Browser
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())

/** Ten seconds of silence, which a film may be, too. */
function silence(): string {
  // One channel with 8000 samples a second of one byte each: 80,000 bytes last ten seconds.
  const [rate, bytes] = [8000, 80_000]
  // The dots keep room for the numbers written below. The header has 44 bytes, and the first size
  // leaves out the 8 up to its own end, hence 36 + `bytes`.
  const head = Buffer.from('RIFF....WAVEfmt ....................data....')
  head.writeUInt32LE(36 + bytes, 4)
  head.writeUInt32LE(16, 16)
  head.writeUInt16LE(1, 20)
  head.writeUInt16LE(1, 22)
  head.writeUInt32LE(rate, 24)
  head.writeUInt32LE(rate, 28)
  head.writeUInt16LE(1, 32)
  head.writeUInt16LE(8, 34)
  head.writeUInt32LE(bytes, 40)
  // Samples of one byte have no sign, so 128 is the middle and therefore silence.
  return `data:audio/wav;base64,${Buffer.concat([head, Buffer.alloc(bytes, 128)]).toString('base64')}`
}

test('an app hears that the film plays and stands still, also when it has asked for that itself', async () => {
  // Muted, because browsers may refuse to start sound before the user has done anything.
  const film = { class: 'Video', id: 'film', src: silence(), muted: true, events: ['onPlayingChange'] }
  const page = await openWidgets(browser, [film], { fixture: 'client/widgets/others.fixture.ts' })
  await page.locator('video').waitFor({ state: 'attached' })
  const set = async (playing: boolean): Promise<unknown[]> => {
    await page.evaluate(
      (on) => fixture.run([{ obj: 'film', id: 'updateElement', cnt: { playing: on } }]),
      playing,
    )
    const heard: unknown[] = []
    // `push` returns the new length, so polling ends with the first news and keeps what each read
    // has taken out.
    await expect.poll(async () => heard.push(...(await told(page)))).toBeGreaterThan(0)
    return heard
  }
  // The app knows the value it has set, so it gets only the event. When the node is started
  // directly, the value comes, too.
  expect(await set(true)).toEqual(['film onPlayingChange'])
  expect(await set(false)).toEqual(['film onPlayingChange'])
  await page.locator('video').evaluate((video) => (video as HTMLVideoElement).play())
  await expect.poll(() => told(page)).toEqual([['film.playing', true], 'film onPlayingChange'])
})

test('an app hears where its user goes in the film, and not where it has gone itself', async () => {
  const film = { class: 'Video', id: 'film', src: silence(), muted: true, playing: true }
  const page = await openWidgets(browser, [film], { fixture: 'client/widgets/others.fixture.ts' })
  const seek = (time?: number): Promise<void> =>
    page.locator('video').evaluate(async (node, to) => {
      const video = node as HTMLVideoElement
      if (to !== undefined) video.currentTime = to
      // Below 2 there is no picture or sound for the current place yet.
      while (video.seeking || video.readyState < 2) await new Promise((resolve) => setTimeout(resolve, 10))
    }, time)
  await seek()
  // A place with more digits than browsers keep. It must still be taken for the app's own, or the
  // first comparison below would find it among the news.
  await update(page, 'film', { seekTime: 10 / 3 })
  await seek()
  // He may go back to the same place again and again.
  for (const time of [0, 5, 5]) {
    await seek(time)
    await expect.poll(() => told(page)).toEqual([['film.seekTime', time]])
  }
  // At its end, the app lets it begin anew.
  await seek(9.9)
  const heard: unknown[] = []
  // Two pieces: the new place, and that the film has stopped at its end.
  await expect.poll(async () => heard.push(...(await told(page)))).toBe(2)
  await update(page, 'film', { playing: true })
  await seek()
  expect(await told(page)).toEqual([])
})

test('a film that takes the place of another one plays on, and none leaves nothing', async () => {
  const film = { class: 'Video', id: 'film', src: silence(), muted: true, playing: true }
  const page = await openWidgets(browser, [film], { fixture: 'client/widgets/others.fixture.ts' })
  const video = page.locator('video')
  const state = (): Promise<unknown[]> =>
    video.evaluate((node) => {
      const { paused, readyState } = node as HTMLVideoElement
      return [paused, readyState > 0]
    })
  await expect.poll(state).toEqual([false, true])
  // The place is meant for the new film, although it is named before the source.
  await update(page, 'film', { seekTime: 5, src: silence() })
  await expect.poll(state).toEqual([false, true])
  expect(await video.evaluate((node) => (node as HTMLVideoElement).currentTime)).toBeGreaterThanOrEqual(5)
  await update(page, 'film', { src: null })
  await expect.poll(state).toEqual([true, false])
})
