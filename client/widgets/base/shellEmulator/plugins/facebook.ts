// Signs the user in at the social network, with the script that the network provides.

import { plainText } from '../../../../../common/texts'
import { asRecord, isRecord } from '../../../../../common/values'
import { within } from '../../../../../common/within'
import type { PluginRequest } from '../pluginRequest'
import type { ShellEmulator } from '../shellEmulator'

type Answer = (response: unknown) => void

/** The parts of the network's script that are used here. */
interface Sdk {
  init(options: object): void
  login(answer: Answer, options: object): void
  logout(answer: Answer): void
  getLoginStatus(answer: Answer, isFresh: boolean): void
  api(path: string, answer: Answer): void
  ui(options: object, answer: Answer): void
}

declare global {
  interface Window {
    /** Exists once the script has loaded. */
    FB?: Sdk
    /** Called by the script when it is ready. */
    fbAsyncInit?: () => void
  }
}

const VERSION = 'v3.2'
const AGAIN = 'rerequest'
const NOT_READY = 'the plugin was not correctly initialized'

export class Facebook {
  /**
   * Milliseconds, for loading the script as well as for each question in `ask`. A value given to
   * `init` stays in force for later calls.
   */
  private timeOut = 30_000
  /**
   * Shared by calls of `init` that overlap, so the script is requested once. It's cleared on
   * success and on failure, so a failed load can be tried again.
   */
  private loading: Promise<void> | undefined

  constructor(private readonly emulator: ShellEmulator) {}

  async init(request: PluginRequest): Promise<void> {
    const { appId, timeOut } = request.params
    if (typeof timeOut === 'number') this.timeOut = timeOut
    // A script that is already there isn't loaded again, but it's still initialized with the new
    // `appId`.
    if (!window.FB) await (this.loading ??= this.load().finally(() => (this.loading = undefined)))
    window.FB?.init({ appId, cookie: true, status: true, xfbml: true, version: VERSION })
    request.setResult()
  }

  /** With "rerequest" the network asks again for permissions that were refused. */
  login(request: PluginRequest): void {
    // AGAIN travels in the list of permissions but isn't one: ['email', 'rerequest'] becomes the
    // scope "email" with `auth_type` set. Without permissions the options stay empty.
    const { permissions } = request.params
    const wanted: unknown[] = Array.isArray(permissions) ? permissions : []
    const scope = wanted.filter((permission) => permission !== AGAIN).join(',')
    const again = wanted.includes(AGAIN) ? { auth_type: AGAIN } : {}
    this.ask(request, (sdk, answer) => sdk.login(answer, wanted.length > 0 ? { ...again, scope } : {}))
  }

  logout(request: PluginRequest): void {
    window.FB?.logout((response) => request.setResult(response))
  }

  getLoginStatus(request: PluginRequest): void {
    this.ask(request, (sdk, answer) => sdk.getLoginStatus(answer, true))
  }

  /**
   * On failure the app gets the whole response, not just its `error` part; `showDialog` passes on
   * the message alone.
   */
  api(request: PluginRequest): void {
    this.ask(
      request,
      (sdk, answer) => sdk.api(plainText(request.params.path ?? ''), answer),
      (response) => response.error && response,
    )
  }

  showDialog(request: PluginRequest): void {
    const { options } = request.params
    // The app's options come last, so they can replace "popup".
    const shown = { display: 'popup', ...asRecord(options) }
    this.ask(
      request,
      (sdk, answer) => sdk.ui(shown, answer),
      (response) => response.error_message,
    )
  }

  /**
   * The callback has to be in place before the script is requested, because the script calls it on
   * its own. Loaded isn't yet ready, so both are awaited, under a single time limit.
   */
  private load(): Promise<void> {
    const { mainFrame } = this.emulator.client
    const isReady = new Promise<void>((resolve) => (window.fbAsyncInit = resolve))
    const script = mainFrame.loadScript(plainText(mainFrame.theme?.facebookScriptUrl ?? ''))
    return within(
      this.timeOut,
      script.then(() => isReady),
      'Timeout',
    )
  }

  /** `errorIn`: finds the failure in an answer. */
  private ask(
    request: PluginRequest,
    call: (sdk: Sdk, answer: Answer) => void,
    errorIn: (response: Record<string, unknown>) => unknown = () => undefined,
  ): void {
    // Looked up at each call, since the script may arrive after this object was made.
    const { FB } = window
    if (!FB) return request.setError(NOT_READY)
    // The clock also runs while the user is busy in the network's window, so a login that takes
    // longer than `timeOut` is reported as "Timeout".
    const timer = setTimeout(() => request.setError('Timeout'), this.timeOut)
    call(FB, (response) => {
      clearTimeout(timer)
      // Only a record can hold a failure. Other answers, and those for which `errorIn` finds
      // nothing truthy, count as success.
      const error = isRecord(response) ? errorIn(response) : undefined
      if (error) request.setError(error)
      else request.setResult(response)
    })
  }
}
