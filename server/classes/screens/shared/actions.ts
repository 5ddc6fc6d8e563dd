// Runs what a screen's buttons ask for, one thing at a time. Whatever goes wrong, the user hears of it.

import type { Session } from '../../../runtime'
import { EndedError, toError } from '../../../session/exceptions'
import { Main } from '../navigation/main'
import type { OptionsOf, ScreenName } from '../navigation/screens'
import { failureText, retePresente, showMessage } from './messages'

/** Milliseconds in which the next screen covers the button that has opened it. */
const OPENING_TIME = 400

export class Actions {
  private isBusy = false

  constructor(private readonly session: Session) {}

  /** Taps that come meanwhile count for nothing. */
  async run(action: () => Promise<void>): Promise<void> {
    const { session } = this
    if (this.isBusy || !retePresente(session)) return
    this.isBusy = true
    const isUser = Boolean(session.utente?.Codice)
    try {
      await action()
    } catch (error) {
      // The user has left the screen meanwhile.
      if (error instanceof EndedError) return
      session.dttobj.addException('', toError(error))
      // Whoever was signed out by the cloud reads that, and nothing else.
      if (isUser && !session.utente?.Codice) return
      await showMessage(session, failureText(error))
    } finally {
      this.isBusy = false
    }
  }

  open<Name extends ScreenName>(name: Name, ...options: OptionsOf<Name>): Promise<void> {
    return this.leave(() => Main.push(this.session, name, ...options))
  }

  /** For what opens a screen by itself. */
  leave(action: () => Promise<void> | void): Promise<void> {
    return this.run(async () => {
      await action()
      await this.session.sleep(OPENING_TIME)
    })
  }
}
