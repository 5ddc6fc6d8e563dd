// The engine of all browsers on iPhones, in a window on a screen that nobody sees. Its driver takes commands over HTTP.

import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { PATIENCE } from '../patience'
import { startProgram, startServer } from '../program'
import type { Program } from '../program'
import { callText, tapActions, typeActions } from './engine'
import type { EnginePage, Screen } from './engine'

/** The window's own buttons would make it wider than a phone. */
const SMALL_BUTTONS =
  '* { min-width: 0; min-height: 0; padding: 0; margin: 0; font-size: 4px; -gtk-icon-transform: scale(0.1) }'
const IPHONE =
  'Mozilla/5.0 (iPhone; CPU iPhone OS 18_0 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/18.0 Mobile/15E148 Safari/604.1'

/** Milliseconds. By default the driver gives up after half a minute, in which a busy machine may not have drawn a page. */
const LONGEST_SCRIPT = 2 * PATIENCE

type Call = <Result>(method: string, path: string, body?: object) => Promise<Result>

export async function openWebkit({ isPhone, ...viewport }: Screen): Promise<EnginePage> {
  const home = await mkdtemp(join(tmpdir(), 'webkit-'))
  await mkdir(join(home, 'gtk-3.0'))
  await writeFile(join(home, 'gtk-3.0/gtk.css'), SMALL_BUTTONS)
  const size = `${viewport.width + 300}x${viewport.height + 300}x24`
  const screen = startProgram('Xvfb', ['-displayfd', '1', '-screen', '0', size])
  const environment = {
    DISPLAY: `:${await screen.says(/^(\d+)$/m)}`,
    // With the bare "C" locale the browser has no language.
    LANG: 'it_IT.UTF-8',
    ...Object.fromEntries(['CONFIG', 'CACHE', 'DATA'].map((kind) => [`XDG_${kind}_HOME`, home])),
    // Root may not open the sandbox. The pages are our own.
    WEBKIT_DISABLE_SANDBOX_THIS_IS_DANGEROUS: '1',
    LIBGL_ALWAYS_SOFTWARE: '1',
  }
  const { driver, call } = await startDriver(environment, isPhone ? [`--user-agent=${IPHONE}`] : [])
  const run = <Result>(text: string): Promise<Result> =>
    call('POST', '/execute/sync', { script: `return ${text}`, args: [] })
  await fitWindow(viewport, call, run)
  const act = (actions: object[]): Promise<void> => call('POST', '/actions', { actions })
  return {
    go: (url) => call('POST', '/url', { url }),
    run: (work: (input: never) => unknown, input?: unknown) => run(callText(work, input)),
    // The driver has no fingers.
    tap: (x, y) => act(tapActions('mouse', x, y)),
    type: (text) => act(typeActions(text)),
    picture: async () => Buffer.from(await call<string>('GET', '/screenshot'), 'base64'),
    async close() {
      await call('DELETE', '')
      await driver.stop()
      await screen.stop()
      await rm(home, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}

async function startDriver(
  environment: Record<string, string>,
  options: readonly string[],
): Promise<{ driver: Program; call: Call }> {
  const browserOptions = { args: ['--automation', ...options] }
  const capabilities = {
    alwaysMatch: { timeouts: { script: LONGEST_SCRIPT }, 'webkitgtk:browserOptions': browserOptions },
  }
  const ask = async <Result>(port: number, method: string, path: string, body?: object): Promise<Result> => {
    const given = { method, ...(body && { body: JSON.stringify(body) }) }
    const answer = await fetch(`http://127.0.0.1:${port}/session${path}`, given)
    const { value } = (await answer.json()) as { value: Result & { error?: string; message?: string } }
    if (value?.error) throw new Error(`${value.error}: ${value.message}`)
    return value
  }
  let id = ''
  const { port, program } = await startServer(
    'WebKitWebDriver',
    (free) => [`--port=${free}`],
    async (free) => {
      const session = await ask<{ sessionId: string }>(free, 'POST', '', { capabilities }).catch((error) => {
        // Nobody listens there yet.
        if (!(error instanceof TypeError)) throw error
      })
      id = session?.sessionId ?? ''
      return id !== ''
    },
    environment,
  )
  return { driver: program, call: (method, path, body) => ask(port, method, `/${id}${path}`, body) }
}

/** The page is smaller than its window by what the browser's own bars take. */
async function fitWindow(
  { width, height }: Screen,
  call: Call,
  run: <Result>(text: string) => Promise<Result>,
): Promise<void> {
  let window = { width, height }
  for (;;) {
    await call('POST', '/window/rect', { x: 0, y: 0, ...window })
    await pause(100)
    const [innerWidth, innerHeight] = await run<[number, number]>('[innerWidth, innerHeight]')
    if (innerWidth === width && innerHeight === height) return
    window = { width: window.width + width - innerWidth, height: window.height + height - innerHeight }
  }
}
