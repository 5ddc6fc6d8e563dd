// Sends the welcome mail of a new account. The user was told that it will come, so it is tried again until it has left.

import { setTimeout as delay } from 'node:timers/promises'
import { inBackground } from '../../../runtime'
import type { Session } from '../../../runtime'
import { forNetwork, inOwnSession, MailError, mayUse } from '../../../runtime/cloud'
import { dbVyk } from '../../tables/dbVyk'
import { sendWelcome } from './accountMails.cloud'
import { Utente } from './utente'

const MINUTE = 60_000
/** The pause before each further try. After a launch on which thousands share a network, the last mails leave on the next day. */
const PAUSES = [1, 5, 15, 40, 120, 240, 480, 480, 480].map((minutes) => minutes * MINUTE)
const TOO_MANY_REQUESTS = 429
/** Welcomes in an hour to people who have registered from one network. Each goes to whatever address was typed. */
const MOST_WELCOMES = 200

/**
 * Starts the mail without waiting for it. `registering`: the session that has made the account. `drawn`: the password, if the
 * cloud has made it.
 */
export function promiseWelcome(
  registering: Session,
  Codice: string,
  drawn?: string,
  pauses: readonly number[] = PAUSES,
): void {
  const { application } = registering
  const limits = forNetwork(registering, 'welcome', MOST_WELCOMES)
  const send = async (session: Session): Promise<void> => {
    const user = await Utente.loadByKey(session, { Codice })
    if (!user) return
    if (!(await mayUse(session, dbVyk(session), limits))) throw new Error('too many people register there')
    await sendWelcome(session, user, drawn)
  }
  const isOver = async (): Promise<boolean> => {
    try {
      await inOwnSession(application, send)
      return true
    } catch (error) {
      if (error instanceof MailError && isFinal(error)) return true
      application.log('WARN', `A welcome has not left yet: ${String(error)}`, 'accounts')
      return false
    }
  }
  inBackground({ id: Codice, application }, async () => {
    if (await isOver()) return
    for (const pause of pauses) {
      await delay(pause, undefined, { ref: false })
      if (await isOver()) return
    }
    application.log('WARN', 'A welcome has not left, and is not tried again', 'accounts')
  })
}

/** A refusal is final, unless the service is down or overloaded. */
function isFinal({ statusCode = 0 }: MailError): boolean {
  return statusCode >= 400 && statusCode < 500 && statusCode !== TOO_MANY_REQUESTS
}
