// Runs what a screen's buttons ask for and fills its page, one thing at a time. Whatever goes wrong, the user hears of it.

import { FILLING } from '../../../common/screens'
import type { TranslatableText } from '../../../common/texts'
import {
  box,
  button,
  EndedError,
  inBackground,
  InterruptedError,
  text,
  toError,
  translatorOf,
} from '../../../runtime'
import type { ElementOf, RemElem, Session } from '../../../runtime'
import { hasOldPage, loadNewPage } from '../../session/newVersion'
import { Main } from '../navigation/main'
import type { OptionsOf, ScreenName } from '../navigation/screens'
import { ATTENDI, failureText, retePresente, showMessage } from './messages'
import { SHORT, whileLoading, whileSaving } from './waits'

const AGGIORNATA = { t: "L'app è stata aggiornata: ora la pagina si ricarica." }
/** Milliseconds until the next screen covers the button that has opened it. */
const OPENING_TIME = 400

const again = (words: string) =>
  box({
    className: 'text-center p-4',
    children: {
      words: text({ type: 'p', text: words }),
      btnRiprova: button({ label: 'Riprova', round: true, outline: true }),
    },
  })
type Again = ElementOf<typeof again>

/** Resolves once the screen covers the button that has opened it. */
export async function openScreen<Name extends ScreenName>(
  session: Session,
  name: Name,
  ...options: OptionsOf<Name>
): Promise<void> {
  Main.push(session, name, ...options)
  await session.sleep(OPENING_TIME)
}

/** Pages that couldn't be filled, with what tries it again. */
const unfilled = new WeakMap<Session, Map<RemElem, () => Promise<void>>>()

/** Tries for all open pages what their users would otherwise have to ask for. */
export function fillPagesAgain(session: Session): void {
  const pages = unfilled.get(session)
  for (const [page, retry] of pages ?? []) {
    if (page.view.isOpen) inBackground(session, retry)
    else pages!.delete(page)
  }
}

export class Actions {
  private isBusy = false
  /** The end of the present action, which only brings the page up to date. */
  private finishing: Promise<void> | undefined
  private next: (() => Promise<void>) | undefined
  /** What the page lacks once the present action has ended. */
  private refill: (() => Promise<void>) | undefined
  private removeOffer = (): void => undefined

  constructor(private readonly session: Session) {}

  /** Whether a tap waits until the page is up to date. */
  get hasNext(): boolean {
    return this.next !== undefined
  }

  /** Taps during an action are ignored, except the first one while it finishes. Its user sees that he has to wait. */
  async run(action: () => Promise<void>): Promise<void> {
    if (this.isBusy) {
      if (this.finishing) this.next ??= this.after(this.finishing, action)
      return
    }
    if (retePresente(this.session)) await this.goOn(action)
  }

  /** For what follows from the user's answer on another screen. It isn't lost when the network has just gone. */
  async goOn(action: () => Promise<void>): Promise<void> {
    await this.alone(() => this.unasked(action))
  }

  /**
   * For the end of an action, when the user has seen its outcome and the page is only brought up to date. His next tap
   * waits for that, and is dropped when it fails.
   */
  async finish(work: () => Promise<void>): Promise<void> {
    // Taps count from its first moment.
    this.finishing = Promise.resolve().then(work)
    try {
      await this.finishing
    } catch (error) {
      // Whoever reads what has gone wrong decides anew.
      this.next = undefined
      throw error
    } finally {
      this.finishing = undefined
    }
  }

  /** For what the user hasn't asked for: his taps count meanwhile. */
  unasked(action: () => Promise<void>): Promise<void> {
    return this.attempt(action, (error) => showMessage(this.session, failureText(error)))
  }

  open<Name extends ScreenName>(name: Name, ...options: OptionsOf<Name>): Promise<void> {
    return this.run(() => openScreen(this.session, name, ...options))
  }

  /** For actions that open another screen. */
  leave(action: () => Promise<void> | void): Promise<void> {
    return this.run(async () => {
      await action()
      await this.session.sleep(OPENING_TIME)
    })
  }

  /**
   * Brings what the page shows, and covers it meanwhile if there is a text for that. When it doesn't come, the page says so at
   * its end, offers to try again, and does so itself when the connection is back.
   */
  async fill(page: RemElem, load: () => Promise<void>, waiting?: TranslatableText): Promise<void> {
    const retry = (): Promise<void> => this.fill(page, load, waiting)
    if (this.isBusy) {
      // The action may close the page.
      this.refill = async () => {
        if (page.view.isOpen) await retry()
      }
      return
    }
    this.removeOffer()
    const offerAgain = (error: unknown): void => {
      const pages = unfilled.get(this.session) ?? new Map<RemElem, () => Promise<void>>()
      unfilled.set(this.session, pages)
      const words = translatorOf(this.session)(failureText(error))
      const offer = page.view.createNode(again(words), page) as Again
      offer.btnRiprova.onClick = retry
      page.appendChild(offer)
      pages.set(page, retry)
      this.removeOffer = () => {
        pages.delete(page)
        page.removeChild(offer)
      }
    }
    const filled = waiting ? () => whileLoading(this.session, waiting, load, { screen: page.view }) : load
    await this.alone(async () => {
      page.addClass(FILLING)
      await this.attempt(filled, offerAgain)
      page.removeClass(FILLING)
    })
  }

  private after(work: Promise<void>, action: () => Promise<void>): () => Promise<void> {
    const screen = Main.of(this.session)?.stack.top
    const end = whileSaving(this.session, ATTENDI, () => Promise.allSettled([work]), { patience: SHORT })
    return async () => {
      await end
      // Nobody expects anything on a screen that he has left.
      if (Main.of(this.session)?.stack.top === screen) await this.run(action)
    }
  }

  private async alone(work: () => Promise<void>): Promise<void> {
    this.isBusy = true
    try {
      await work()
    } finally {
      this.isBusy = false
    }
    const { refill } = this
    this.refill = undefined
    await refill?.()
    const { next } = this
    this.next = undefined
    await next?.()
  }

  private async attempt(
    action: () => Promise<void>,
    tell: (error: unknown) => Promise<void> | void,
  ): Promise<void> {
    const { session } = this
    const isUser = Boolean(session.utente?.Codice)
    try {
      await action()
    } catch (error) {
      // The user has left the screen.
      if (error instanceof EndedError) return
      session.dttobj.addException('', toError(error))
      // The cloud has signed the user out. He reads that, and no further message.
      if (isUser && (session.isLoginOver || !session.utente?.Codice)) return
      if (hasOldPage(session) && !(error instanceof InterruptedError)) {
        await showMessage(session, AGGIORNATA)
        loadNewPage(session)
        return
      }
      await tell(error)
    }
  }
}
