// Writes each step of the phone's customer into the app's diary. When an order doesn't arrive, people read there how
// far it has got.

import { inBackground } from '../../runtime'
import type { Session } from '../../runtime'
import { Log } from '../data/tenants/log'

/**
 * Writes a step without waiting for it. `what`: a text, or a record that is written as JSON. It must not contain
 * secrets.
 */
export function noteStep(session: Session, step: string, what: unknown = ''): void {
  const text = typeof what === 'string' ? what : JSON.stringify(what)
  inBackground(session, async () => {
    try {
      await Log.scriviLog(session, step, text)
    } catch (error) {
      session.dttobj.addWarning('', `The diary lacks "${step}": ${String(error)}`)
    }
  })
}
