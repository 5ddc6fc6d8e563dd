// Firefox without a window. It takes commands over a web socket.

import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { WebSocket } from 'ws'
import { findProgram } from '../../../common/programs'
import { startProgram } from '../program'
import { callText, tapActions, typeActions } from './engine'
import type { EnginePage, Screen } from './engine'

const PREFERENCES = {
  'intl.accept_languages': 'it-IT',
  'ui.useOverlayScrollbars': 1,
  // Otherwise it asks its maker's servers.
  'app.update.enabled': false,
  'datareporting.policy.dataSubmissionEnabled': false,
}
const PHONE = {
  'dom.w3c_touch_events.enabled': 1,
  'general.useragent.override': 'Mozilla/5.0 (Android 15; Mobile; rv:153.0) Gecko/153.0 Firefox/153.0',
}

/**
 * A message from Firefox. With a result the call has succeeded; without one it has failed, and the
 * message becomes the error's text.
 */
interface Answer {
  id: number
  result?: object
  message?: string
}

export async function openFirefox({ isPhone, ...viewport }: Screen): Promise<EnginePage> {
  const profile = await mkdtemp(join(tmpdir(), 'firefox-'))
  // Gives lines such as user_pref("ui.useOverlayScrollbars", 1); since JSON puts quotes around
  // strings and leaves numbers and booleans bare. Without a phone the second spread adds nothing.
  const lines = Object.entries({ ...PREFERENCES, ...(isPhone && PHONE) }).map(
    ([name, value]) => `user_pref(${JSON.stringify(name)}, ${JSON.stringify(value)});\n`,
  )
  // Firefox reads this file while it starts, so it must be complete before the program runs.
  await writeFile(join(profile, 'user.js'), lines.join(''))
  // With port 0 Firefox picks a free port itself, so the address is known only from what it
  // prints.
  const options = ['--headless', '--no-remote', '--profile', profile, '--remote-debugging-port=0']
  const program = startProgram(findProgram('firefox-esr', 'firefox') ?? 'firefox', options)
  const address = await program.says(/WebDriver BiDi listening on (\S+)/)
  const socket = new WebSocket(`${address}/session`)
  await new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject))
  const waiting = new Map<number, (answer: Answer) => void>()
  socket.on('message', (data: Buffer) => {
    const answer = JSON.parse(data.toString()) as Answer
    waiting.get(answer.id)?.(answer)
  })
  const call = <Result>(method: string, params: object): Promise<Result> =>
    new Promise((resolve, reject) => {
      // Answered calls stay in the map, so its size grows with each call and the ids run 1, 2, 3.
      // If they were deleted, an answer to call 1 while call 2 is open would give the next call
      // the id 2 again.
      const id = waiting.size + 1
      waiting.set(id, ({ result, message }) =>
        result ? resolve(result as Result) : reject(new Error(message)),
      )
      socket.send(JSON.stringify({ id, method, params }))
    })

  await call('session.new', { capabilities: {} })
  // The first tab never gets the focus, and fields report their changes only when they lose it.
  const { context } = await call<{ context: string }>('browsingContext.create', { type: 'tab' })
  await call('browsingContext.setViewport', { context, viewport })
  const act = (actions: object[]): Promise<void> => call('input.performActions', { context, actions })
  return {
    go: (url) => call('browsingContext.navigate', { context, url, wait: 'complete' }),
    // The page turns the outcome into JSON text, so {a: 1} comes back as one string and the
    // protocol's own format for objects needn't be decoded. A promise is awaited first.
    async run(work: (input: never) => unknown, input?: unknown) {
      const { result, exceptionDetails } = await call<{
        result?: { value?: string }
        exceptionDetails?: { text: string }
      }>('script.evaluate', {
        expression: `Promise.resolve(${callText(work, input)}).then(JSON.stringify)`,
        target: { context },
        awaitPromise: true,
      })
      if (exceptionDetails) throw new Error(exceptionDetails.text)
      // JSON.stringify makes undefined of undefined, so then no value arrives and there is nothing
      // to parse.
      return result?.value === undefined ? undefined : JSON.parse(result.value)
    },
    tap: (x, y) => act(tapActions(isPhone ? 'touch' : 'mouse', x, y)),
    type: (text) => act(typeActions(text)),
    async picture() {
      const { data } = await call<{ data: string }>('browsingContext.captureScreenshot', { context })
      return Buffer.from(data, 'base64')
    },
    async close() {
      // A running Firefox still writes to its profile, so it must end before the folder goes.
      await program.stop()
      await rm(profile, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}
