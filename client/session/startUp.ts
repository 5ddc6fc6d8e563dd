// Tells the session that the renderer starts, and the native shell that the first screen is complete.

import type { ClientEvent, CookieMap } from '../../common/protocol'
import { asRecord, isRecord } from '../../common/values'
import type { Client } from '../client'

/** Milliseconds after which the shell is asked again for the stored cookies. */
const COOKIE_RETRY = 3000
const START_POLL = 100

export class StartUp {
  private cookieRequest: ReturnType<typeof setInterval> | undefined
  private watching = false

  constructor(private readonly client: Client) {}

  /**
   * Where the shell keeps the cookies, the start waits for them. Without them the session would take the user for a new
   * one, and store that.
   */
  start(): void {
    const { client } = this
    if (!client.isOffline() && client.mainFrame.device.operatingSystem !== 'ios') {
      this.announce()
      return
    }
    clearInterval(this.cookieRequest)
    this.cookieRequest = setInterval(() => {
      console.warn('The native shell has not handed over the cookies yet')
      this.askForCookies()
    }, COOKIE_RETRY)
    this.askForCookies()
  }

  /** Only the first answer counts. */
  startWithCookies(cookies: unknown): void {
    if (this.cookieRequest === undefined) return
    clearInterval(this.cookieRequest)
    this.cookieRequest = undefined
    this.announce(asRecord(cookies))
  }

  /** Older shells answer with an ordinary event. It isn't meant for the session. */
  takesAnswer([event]: readonly ClientEvent[]): boolean {
    if (this.cookieRequest === undefined) return false
    if (event?.source !== 'shell' || event.id !== 'getCookiesCB') return false
    if (isRecord(event.content) && isRecord(event.content.result)) this.startWithCookies(event.content.result)
    return true
  }

  watch(): void {
    const { mainFrame } = this.client
    if (mainFrame.appStarted || this.watching) return
    this.watching = true
    setTimeout(() => {
      this.watching = false
      if (mainFrame.loop.cache.length > 0) {
        mainFrame.loop.runSlice()
        this.watch()
        return
      }
      mainFrame.appStarted = true
      mainFrame.device.postToShell({ viewmsg: 'appStarted', params: { sid: mainFrame.sid } })
    }, START_POLL)
  }

  private askForCookies(): void {
    const cnt = { mode: 'startWithCookies' }
    this.client.mainFrame.device.postToShell({ obj: 'device-lscookies', id: 'getCookies', cnt })
  }

  private announce(cookies?: CookieMap): void {
    const { device } = this.client.mainFrame
    this.client.mainFrame.sendEvents([
      { id: 'onStart', content: device.getProp(), ...(cookies && { cookies }) },
      { id: 'defineStyle' },
    ])
  }
}
