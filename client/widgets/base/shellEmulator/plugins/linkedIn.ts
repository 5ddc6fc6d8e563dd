// Signs the user in at the professional network, with the script that the network provides. The theme says where it is.

import { plainText } from '../../../../../common/texts'
import type { PluginRequest } from '../pluginRequest'
import type { ShellEmulator } from '../shellEmulator'

interface Query {
  method(name: string): Query
  body(text: string): Query
  result(hear: (answer: unknown) => void): Query
  error(hear: (error: unknown) => void): Query
}

/** The parts of the network's script that are used here. */
interface Sdk {
  init(options: object): void
  User: { authorize(done: () => void): void; logout(): void }
  API: { Raw(path: string): Query }
  ENV: { auth: unknown }
}

type Page = Window & {
  /** Exists once the script has loaded. */
  IN?: Sdk
  /** Called by the script when it is ready. */
  initEnd?: () => void
}

const page = window as Page
const SCOPES = ['r_basicprofile', 'r_emailaddress']
const NOT_READY = 'the plugin was not correctly initialized: api Key is not valid'
const FAILED = 'Plugin error: see detail in browser log'
/** All that a page learns of a failure in a script from elsewhere. */
const FOREIGN_ERROR = 'Script error.'
/** Milliseconds. */
const PATIENCE = 20_000

export class LinkedIn {
  private isReady = false
  private loading: Promise<void> | undefined

  constructor(private readonly emulator: ShellEmulator) {}

  async init(request: PluginRequest): Promise<void> {
    if (!this.isReady) await (this.loading ??= this.load(request).finally(() => (this.loading = undefined)))
    this.isReady = true
    request.setResult()
  }

  /** Answers when the user has signed in, or has closed the window in which he could. */
  login(request: PluginRequest): void {
    if (!this.isReady) return request.setResult()
    const known = new Set(document.body.children)
    const watch = new MutationObserver((changes) => {
      const removed = changes.flatMap(({ removedNodes }) => [...removedNodes])
      if (removed.some((node) => node instanceof Element && !known.has(node))) end()
    })
    const end = (): void => {
      watch.disconnect()
      request.setResult()
    }
    watch.observe(document.body, { childList: true })
    page.IN!.User.authorize(end)
  }

  logout(): void {
    if (this.isReady) page.IN!.User.logout()
  }

  getActiveSession(request: PluginRequest): void {
    request.setResult(this.isReady ? page.IN!.ENV.auth : null)
  }

  get(request: PluginRequest): void {
    this.ask(request, (query) => query.method('GET'))
  }

  post(request: PluginRequest): void {
    this.ask(request, (query) => query.method('POST').body(plainText(request.params.body)))
  }

  openProfile(request: PluginRequest): void {
    request.setResult()
  }

  private ask(request: PluginRequest, complete: (query: Query) => Query): void {
    if (!this.isReady) throw new Error(NOT_READY)
    complete(page.IN!.API.Raw(plainText(request.params.path)))
      .result((answer) => request.setResult(answer))
      .error((error) => request.setError(error))
  }

  /** After a failure the next call loads the script again. */
  private async load({ params: { appId, scopes } }: PluginRequest): Promise<void> {
    const { mainFrame } = this.emulator.client
    const { linkedInScriptUrl } = mainFrame.theme ?? {}
    if (!linkedInScriptUrl) throw new Error(NOT_READY)
    const address = new URL(plainText(linkedInScriptUrl), location.href)
    address.searchParams.set('async', 'true')
    const end = new AbortController()
    const failure = new Promise<never>((_resolve, reject) => {
      const fail = (): void => reject(new Error(FAILED))
      addEventListener('error', ({ message }) => message === FOREIGN_ERROR && fail(), end)
      setTimeout(fail, PATIENCE)
    })
    const ready = new Promise<void>((resolve) => (page.initEnd = resolve))
    const scope = (Array.isArray(scopes) ? scopes.map(plainText) : SCOPES).join(',')
    const begin = async (): Promise<void> => {
      if (!page.IN) await mainFrame.loadScript(address.href)
      page.IN!.init({ api_key: appId, authorize: true, onLoad: 'initEnd', scope })
      await ready
    }
    try {
      await Promise.race([begin(), failure])
    } catch (error) {
      delete page.IN
      throw error
    } finally {
      end.abort()
    }
  }
}
