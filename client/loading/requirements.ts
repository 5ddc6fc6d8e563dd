// Scripts, style sheets and SVG symbols that screens need. Each file is loaded once, one after the other, while the
// command loop waits. The command that needs them then runs again from its beginning.

import type { RequirementList } from '../../common/screens'
import type { Client } from '../client'
import { loadCss, loadScript, loadSvg } from './fileLoaders'
import { showWait } from '../../common/patientFetch'

/** Milliseconds until people read why nothing answers their taps. */
const WORDLESS = 3000
/** Milliseconds in which a loaded script must say that it is ready. The whole app waits for that. */
const CALLBACK_LIMIT = 3000
/** Milliseconds for which nobody waits again for a script that hasn't answered. */
const SILENCE = 5 * 60_000

interface RequiredFile {
  url: string
  type: string
  name: string
  /** "callback": the script is loaded, but hasn't said yet that it is ready. "silent": it never has. */
  state: 'queued' | 'loading' | 'callback' | 'complete' | 'failed' | 'silent'
  timer?: ReturnType<typeof setTimeout>
}

const SETTLED: ReadonlySet<RequiredFile['state']> = new Set(['complete', 'failed', 'silent'])

type Loader = (client: Client, url: string, name: string) => Promise<void>

const LOADERS: ReadonlyMap<string, Loader> = new Map<string, Loader>([
  ['jc', loadScript],
  ['cs', loadCss],
  ['fo', loadCss],
  ['svg', loadSvg],
  ['sv', loadSvg],
  // These widgets belong to the build, but aren't loaded with the renderer.
  ['widget', (client, _url, name) => client.widgets.load(client, name)],
])

export class Requirements {
  /** True while files are loading. No command runs then, and none is dropped. */
  paused = false
  private failed = false
  private noticeTimer: ReturnType<typeof setTimeout> | undefined
  private endNotice: (() => void) | undefined
  private readonly files = new Map<string, RequiredFile>()

  constructor(
    private readonly client: Client,
    private readonly resume: () => void,
  ) {}

  /**
   * True when no file of the list is new, so the caller can go on. Otherwise the new files are loaded, the caller
   * returns, and its command runs again.
   */
  load(list: RequirementList | undefined): boolean {
    const missing = Object.entries(list ?? {}).filter(([url]) => !this.files.has(url))
    if (missing.length === 0) return true
    for (const [url, { type, name = '' }] of missing)
      this.files.set(url, { url, type, name, state: 'queued' })
    this.paused = true
    this.noticeTimer ??= setTimeout(() => (this.endNotice = showWait()), WORDLESS)
    this.loadNext()
    return false
  }

  /** Whether a file of the list couldn't be loaded. Only the command that has waited for it is told. */
  hasFailed(list: RequirementList): boolean {
    return Object.keys(list).some((url) => {
      const state = this.files.get(url)?.state
      return state === 'failed' || state === 'silent'
    })
  }

  /** The command has run without the failed files. The next one that needs them tries again. */
  forgetFailed(): void {
    if (!this.failed) return
    this.failed = false
    for (const { url, state } of this.files.values()) if (state === 'failed') this.files.delete(url)
  }

  /** An outside script says that it is ready. That may happen before its load event. */
  onCallback(): void {
    for (const file of this.files.values()) {
      if (awaitsCallback(file) && file.state !== 'queued' && file.state !== 'failed')
        this.settle(file, 'complete')
    }
  }

  private loadNext(): void {
    const files = [...this.files.values()]
    if (files.some((file) => file.state === 'loading')) return
    const next = files.find((file) => file.state === 'queued')
    if (next) {
      // Widgets need no order. Each would wait for itself where the network holds back their set.
      const together = next.type === 'widget' ? files.filter(({ type }) => type === 'widget') : [next]
      for (const file of together) if (file.state === 'queued') this.start(file)
    } else if (this.paused && files.every(({ state }) => SETTLED.has(state))) {
      this.paused = false
      this.endWait()
      this.resume()
    }
  }

  private endWait(): void {
    clearTimeout(this.noticeTimer)
    this.endNotice?.()
    this.noticeTimer = this.endNotice = undefined
  }

  private start(file: RequiredFile): void {
    // Nothing may be settled at once: the command that needs the file only waits once it has returned.
    const load = LOADERS.get(file.type) ?? (() => Promise.reject(new Error(`unknown type "${file.type}"`)))
    file.state = 'loading'
    const limit = this.client.requirementTimeout
    // A late widget takes its place by itself, so nobody waits for it again.
    const late = file.type === 'widget' ? 'silent' : 'failed'
    file.timer = setTimeout(() => this.fail(file, `not ready after ${limit} ms`, late), limit)
    load(this.client, file.url, file.name).then(
      () => this.onLoad(file),
      (error: unknown) => this.fail(file, error),
    )
  }

  private onLoad(file: RequiredFile): void {
    if (file.state !== 'loading') return
    if (!awaitsCallback(file)) {
      this.settle(file, 'complete')
      return
    }
    file.state = 'callback'
    clearTimeout(file.timer)
    file.timer = setTimeout(() => this.giveUp(file), CALLBACK_LIMIT)
    this.loadNext()
  }

  private giveUp(file: RequiredFile): void {
    console.error(`The required file ${file.url} doesn't say that it is ready`)
    this.settle(file, 'silent')
    file.timer = setTimeout(() => this.files.delete(file.url), SILENCE)
  }

  private fail(file: RequiredFile, reason: unknown, state: 'failed' | 'silent' = 'failed'): void {
    if (SETTLED.has(file.state)) return
    this.failed = true
    console.error(`The required file ${file.url} did not load:`, reason)
    this.settle(file, state)
  }

  private settle(file: RequiredFile, state: 'complete' | 'failed' | 'silent'): void {
    clearTimeout(file.timer)
    file.state = state
    this.loadNext()
  }
}

/** Whether the script will say when it is ready. Its address asks for that with this word. */
function awaitsCallback(file: RequiredFile): boolean {
  return file.url.includes('callback')
}
