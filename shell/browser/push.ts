// Plays the push service of a phone. `npm start` keeps the push messages that the app's cloud sends, and this asks for them.

import { WebPlugin } from '@capacitor/core'
import { generateUID24 } from '../../common/ids'
import { isRecord } from '../../common/values'
import { inBackground } from '../launcher/background'

interface Kept {
  id: number
  title: string
  text: string
  payload?: unknown
}

const MESSAGES = '/outbox/push'
const INTERVAL = 2000
/** Milliseconds for which a message stays on the screen. */
const SHOWN = 10_000
const TOKEN = 'played-phone'

export class BrowserPush extends WebPlugin {
  /**
   * The highest message id seen so far, sent with the next question as the point after which
   * messages are wanted.
   */
  private last = 0
  private isAsking = false
  private readonly banners = document.createElement('div')

  async requestPermissions(): Promise<{ receive: string }> {
    return { receive: 'granted' }
  }

  async register(): Promise<void> {
    // Made on the first call and kept in the browser's storage, so later loads register with the
    // same token.
    const token = (localStorage[TOKEN] ??= `played:${generateUID24().replace(/\W/g, '')}`) as string
    const known = await messagesFor(token, 0)
    if (!known) {
      this.notifyListeners('registrationError', { error: 'This browser gets no push messages' })
      return
    }
    // What was kept before this registration is passed over, not shown: with ids 3 and 7 the
    // asking starts after 7. The 0 covers an empty list, for which Math.max alone would give
    // -Infinity.
    this.last = Math.max(0, ...known.map(({ id }) => id))
    this.notifyListeners('registration', { value: token })
    // The timer is never cleared, so a further registration must not start another.
    if (!this.isAsking) setInterval(() => inBackground(this.ask(token)), INTERVAL)
    this.isAsking = true
  }

  private async ask(token: string): Promise<void> {
    // A failed question counts as no messages, and the next tick asks again from the same id.
    for (const message of (await messagesFor(token, this.last)) ?? []) {
      this.last = Math.max(this.last, message.id)
      this.show(message)
    }
  }

  /** As a phone does, at the top of the screen. */
  private show({ title, text, payload }: Kept): void {
    const notification = { title, body: text, data: { payload } }
    this.notifyListeners('pushNotificationReceived', notification)
    const banner = document.createElement('button')
    this.banners.className = 'push-messages'
    const name = document.createElement('b')
    name.textContent = title
    // Title and text both go in as plain text, so markup in a message shows as letters.
    banner.append(name, text)
    banner.addEventListener('click', () => {
      banner.remove()
      this.notifyListeners('pushNotificationActionPerformed', { actionId: 'tap', notification })
    })
    this.banners.prepend(banner)
    // Appending an element that is already in the page moves it, so one container serves all
    // banners and comes last again.
    document.body.append(this.banners)
    setTimeout(() => banner.remove(), SHOWN)
  }
}

/** Undefined where no messages are kept. */
async function messagesFor(token: string, after: number): Promise<Kept[] | undefined> {
  try {
    const answer = await fetch(
      `${MESSAGES}?${new URLSearchParams({ to: token, after: String(after) }).toString()}`,
    )
    const found: unknown = answer.ok ? await answer.json() : undefined
    return Array.isArray(found)
      ? found.filter(isRecord).map((message) => message as unknown as Kept)
      : undefined
  } catch {
    return undefined
  }
}
