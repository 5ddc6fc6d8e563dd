// What the customer of a phone does, step by step, in the app's diary: whoever is asked about an order that didn't come
// reads there how far it got.

import { inBackground } from '../../runtime'
import type { Session } from '../../runtime'
import { Log } from '../ZOVIR/tenants/log'

/** Nobody waits for it. Never holds a secret. `what`: text, or a record that is written as it is. */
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
