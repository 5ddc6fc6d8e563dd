// Sends the welcome mail of a new account. The user was told that it will come, so it is tried again until the mail
// service takes it.

import { setTimeout as delay } from 'node:timers/promises'
import { MailError } from '../../../connectors/mailer'
import type { Application } from '../../../runtime'
import { inBackground } from '../../../session/inBackground'
import { inOwnSession } from '../../../session/serverSessions'
import { sendWelcome } from './accountMails.cloud'
import { Utente } from './utente'

const MINUTE = 60_000
/** The pause before each further try. */
const PAUSES = [1, 5, 15, 40].map((minutes) => minutes * MINUTE)
const TOO_MANY_REQUESTS = 429

/** Starts the mail without waiting for it. `drawn`: the password, if the cloud has made it. */
export function promiseWelcome(
  application: Application,
  Codice: string,
  drawn?: string,
  pauses: readonly number[] = PAUSES,
): void {
  const isOver = (): Promise<boolean> =>
    inOwnSession(application, async (session) => {
      const [user] = await Utente.loadCollection(session, { Codice })
      if (!user) return true
      try {
        await sendWelcome(session, user, drawn)
        return true
      } catch (error) {
        if (!(error instanceof MailError)) throw error
        return isFinal(error)
      }
    })
  inBackground({ id: Codice, application }, async () => {
    if (await isOver()) return
    for (const pause of pauses) {
      await delay(pause, undefined, { ref: false })
      if (await isOver()) return
    }
    application.log('WARN', 'A welcome has not left: the mail service takes no mails', 'accounts')
  })
}

/** A refusal is final, unless the service is down or overloaded. */
function isFinal({ statusCode = 0 }: MailError): boolean {
  return statusCode >= 400 && statusCode < 500 && statusCode !== TOO_MANY_REQUESTS
}
