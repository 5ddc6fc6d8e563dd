// Somebody records a walk through the app on the development page, and it goes the same way again.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ReplayOptions } from '../../client/preview/recorder/replay'
import type { Progress, Step, Walk } from '../../client/preview/recorder/walk'
import { launchBrowser } from '../support/browser'
import { newWindow, openDevelopmentPage, reloadApp } from '../support/developmentPage'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'

/**
 * One host and one browser serve all three tests. What a test must keep to itself, such as its
 * routes or a replaced function, it ties to a window of its own.
 */
let server: TestHost
let browser: Browser

beforeAll(async () => {
  server = await startTestHost({ development: true, workers: 1 })
  browser = await launchBrowser()
})
afterAll(async () => {
  await browser.close()
  await server.stop()
})

/** A window whose walks aren't kept. `saved`: the first one, however long it takes to record. */
async function newRecording(): Promise<{ page: Page; saved: Promise<Walk> }> {
  // Must run after beforeAll, since it opens its window in the shared browser. The route is set
  // before the caller opens the development page, so even the first request for walks is answered
  // here.
  const page = await newWindow(browser)
  // The promise runs its callback at once, so this empty function is replaced by the resolver
  // before the route can call it.
  let save = (_walk: Walk): void => undefined
  const saved = new Promise<Walk>((resolve) => (save = resolve))
  await page.route('**/dev/walks', (route) => {
    const request = route.request()
    // Only a POST carries a walk. A promise settles once, so a second save would change nothing.
    // Every request, POST or not, gets an empty list and goes no further.
    if (request.method() === 'POST') save(request.postDataJSON() as Walk)
    return route.fulfill({ json: [] })
  })
  return { page, saved }
}

/** `change`: the step that must fail, and what the app shows then. Nothing more comes, so nobody has to wait for it. */
async function replay(steps: readonly Step[], change?: { at: number; sight: string }): Promise<Progress> {
  const page = await newWindow(browser)
  await openDevelopmentPage(page, server.origin)
  // The callback runs inside the page and sees nothing of this file's scope. Steps and change
  // therefore travel as a serialised argument, and the options, which hold functions, have to be
  // built in there.
  return page.evaluate(
    ([walk, expected]) => {
      const options: ReplayOptions = {
        password: (user) => `of ${user}`,
        async next({ done }) {
          // Without a change, expected?.at is undefined, which no count equals, so a plain replay
          // never waits here.
          if (done !== expected?.at) return
          const { document } = window.Preview.frame.window
          // The loop has no limit of its own: if the sight never appears, only the test's timeout
          // ends it.
          while (!document.body.innerText.includes(expected.sight))
            await new Promise((resolve) => setTimeout(resolve, 50))
          // This alters the same object that was handed to replay. The failing step then needn't
          // use up the 60 seconds which the earlier steps may need.
          options.patience = 0
        },
        patience: 60_000,
      }
      return window.Preview.replay(walk, options)
    },
    [{ description: '', steps }, change] as const,
  )
}

test(
  'a recorded walk holds no password, and says in a replay what has changed',
  { timeout: 300_000 },
  async () => {
    const { page, saved } = await newRecording()
    const app = await openDevelopmentPage(page, server.origin)
    // Without exact, Playwright would match the name as a part of any longer button name, ignoring
    // case.
    const press = (name: string): Promise<void> => page.getByRole('button', { name, exact: true }).click()
    await press('Record')
    await press('Pause')
    // A second click takes back what the first one has chosen.
    await app.getByText('Buongiorno!').click()
    await press('Check these')
    await app.getByText('Buongiorno!').click()
    await press('Go on')
    // The expected steps start with this 'type', with no 'check' before it: that shows the choice
    // of “Buongiorno!” was really taken back.
    await app.getByPlaceholder('Come ti chiami?').fill('Ada')
    await app.getByRole('button', { name: 'Saluta' }).click()
    await app.getByText('Piacere, Ada').waitFor()
    await press('Pause')
    await app.getByText('Piacere, Ada').click()
    await press('Check these')
    await press('Go on')
    await app.getByRole('button', { name: 'Consegna' }).click()
    await app.getByText('Consegna al piano').first().click()
    await app.locator('input[type=password]').fill('segreta')
    await press('Stop')
    await press('Save')

    const { steps } = await saved
    // The clicks made during both pauses are missing here; the second pause leaves just its
    // 'check'. The closing 'see' belongs to no action above.
    expect(steps.map((step) => step.do)).toEqual(['type', 'tap', 'check', 'tap', 'tap', 'type', 'see'])
    expect(JSON.stringify(steps)).not.toContain('segreta')
    expect(await replay(steps)).toEqual({ done: steps.length })

    const [name, greet, check] = steps as [Step, Extract<Step, { do: 'tap' }>, Step]
    // Each row holds the changed steps, how many of them succeed, the text to wait for and the
    // failure. In the first row “Bea” is typed and the button tapped, so done is 2 when the check,
    // still expecting “Piacere, Ada”, fails.
    const changes: [Step[], number, string, RegExp][] = [
      [
        [{ ...name, text: 'Bea' } as Step, greet, check],
        2,
        'Piacere, Bea',
        /innerText .* is "Piacere, Bea.* and was "Piacere, Ada/,
      ],
      [[{ ...greet, on: { ...greet.on, text: 'Ciao' } }], 0, 'Saluta', /“Ciao” .* There stands “Saluta”/],
      [
        [{ ...greet, on: { ...greet.on, place: 'Gone' } }],
        0,
        'Saluta',
        /“Saluta” \(Gone\) isn’t on “Buongiorno!”/,
      ],
    ]
    // The replays run side by side, each in its own window. Promise.all keeps the order, so every
    // outcome meets its own row below.
    const outcomes = await Promise.all(changes.map(([changed, at, sight]) => replay(changed, { at, sight })))
    expect(outcomes).toEqual(
      changes.map(([, done, , failure]) => ({ done, failure: expect.stringMatching(failure) as string })),
    )
  },
)

test(
  'what is dragged is dragged again, and nothing is recorded while the recording pauses',
  { timeout: 300_000 },
  async () => {
    const { page, saved } = await newRecording()
    const app = await openDevelopmentPage(page, server.origin)
    const press = (name: string): Promise<void> => page.getByRole('button', { name, exact: true }).click()
    const open = (name: string): Promise<void> => app.getByRole('button', { name }).click()
    await press('Record')
    await press('Pause')
    // The app is reloaded during the pause. The tap on “Saluta” after it must leave no step, and
    // “Check these” must still be offered.
    await reloadApp(page)
    await app.getByRole('button', { name: 'Saluta' }).click()
    await page.getByText('Check these').waitFor()
    await press('Go on')

    await open('Consegna')
    await app.locator('input[type=range]').click({ position: { x: 200, y: 16 } })
    await open('Banco')
    const [first, second, third] = ['Sfornare il pane', 'Chiamare il mugnaio', 'Pulire il forno']
    const tasks = app.getByText(new RegExp(`^(${first}|${second}|${third})$`))
    const calendar = app.locator('.calendar')
    await calendar.waitFor()
    // The calendar and the chart above move them while they are drawn.
    await expect.poll(() => app.locator('[aria-busy=true]').count()).toBe(0)
    // Bounding boxes are relative to the viewport, so scrolling has to come before measuring.
    await calendar.scrollIntoViewIfNeeded()
    const { y } = (await calendar.boundingBox())!
    const { x } = (await calendar.getByRole('columnheader').last().boundingBox())!
    await page.mouse.move(x + 5, y + 250)
    await page.mouse.down()
    await page.mouse.move(x + 5, y + 330, { steps: 5 })
    await page.mouse.up()
    await app.getByText('Nuovo turno').waitFor()
    await tasks.first().scrollIntoViewIfNeeded()
    const handles = app.getByRole('button', { name: 'Sposta' })
    const place = async (): Promise<string> => JSON.stringify(await handles.first().boundingBox())
    let before = ''
    // The left side is read before the new position is assigned, so this compares two readings.
    // The first compares with an empty string and fails; it passes once the handle has stayed put
    // between two polls.
    await expect.poll(async () => before === (before = await place()), { interval: 500 }).toBe(true)
    const [from, to] = [(await handles.first().boundingBox())!, (await handles.nth(2).boundingBox())!]
    await page.mouse.move(from.x + 5, from.y + 5)
    await page.mouse.down()
    await page.mouse.move(from.x + 5, from.y + 25, { steps: 5 })
    const pull = async (): Promise<string[]> => {
      // Two different heights make the mouse really move at every poll. With a handle at y 300 and
      // 40 high, it goes to 336, then 338.
      for (const end of [4, 2]) await page.mouse.move(to.x + 5, to.y + to.height - end, { steps: 5 })
      return tasks.allInnerTexts()
    }
    // The other rows make room while somebody drags, not when he arrives.
    await expect.poll(pull, { interval: 500 }).toEqual([second, third, first])
    await page.mouse.up()
    const pad = app.locator('canvas').last()
    await pad.scrollIntoViewIfNeeded()
    const paper = (await pad.boundingBox())!
    await page.mouse.move(paper.x + 20, paper.y + 20)
    await page.mouse.down()
    await page.mouse.move(paper.x + 150, paper.y + 60, { steps: 10 })
    await page.mouse.up()
    // Nothing reacts to this.
    await page.mouse.move(paper.x + 20, paper.y - 20)
    await page.mouse.down()
    await page.mouse.move(paper.x + 150, paper.y - 20, { steps: 10 })
    await page.mouse.up()
    await press('Stop')
    await press('Save')
    const walk = await saved
    // The click on the slider counts as 'type'. Four drags were made after “Banco”, but the one
    // above the canvas leaves no step.
    expect(walk.steps.map((step) => step.do)).toEqual(['tap', 'type', 'tap', 'drag', 'drag', 'drag', 'see'])

    const other = await newWindow(browser)
    const replayed = await openDevelopmentPage(other, server.origin)
    const progress = await other.evaluate(
      (recorded) => window.Preview.replay(recorded, { patience: 60_000 }),
      walk,
    )
    expect(progress).toEqual({ done: 7 })
    await replayed.getByText('Nuovo turno').waitFor()
    const texts = replayed.getByText(new RegExp(`^(${first}|${second}|${third})$`))
    // Counting finished steps isn't enough: the new shift and the changed order show that the
    // drags had their effect again.
    await expect.poll(() => texts.allInnerTexts()).toEqual([second, third, first])
  },
)

test('a replay that breaks off gives the app back', async () => {
  const page = await newWindow(browser)
  const walk: Walk = { description: 'Saluto', steps: [] }
  await page.route('**/dev/walks', (route) => route.fulfill({ json: [walk] }))
  const app = await openDevelopmentPage(page, server.origin)
  // Replaced after the page has loaded and before the button is pressed, so the click meets a
  // replay that rejects.
  await page.evaluate(() => {
    window.Preview.replay = () => Promise.reject(new Error('Silence'))
  })
  await page.getByRole('button', { name: 'Replay: Saluto' }).click()
  await page.getByText('Error: Silence').waitFor()
  await page.getByRole('button', { name: 'Close' }).click()
  await page.getByRole('button', { name: 'Record', exact: true }).waitFor()
  // The app must still take input and answer after the failure was closed.
  await app.getByPlaceholder('Come ti chiami?').fill('Ada')
  await app.getByRole('button', { name: 'Saluta' }).click()
  await app.getByText('Piacere, Ada').waitFor()
})
