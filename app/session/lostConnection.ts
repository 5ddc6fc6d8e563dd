// Tells the user when the cloud can't be reached, and lets him go on with what he is doing. He isn't told of short
// interruptions. Afterwards open screens load what they have missed.

import { inBackground, toError } from '../../runtime'
import type { Session } from '../../runtime'
import { fillPagesAgain } from '../screens/shared/actions'
import { hasNetwork, showToast, tellOffline } from '../screens/shared/messages'
import { showOrderNews, tellOfMissedOrders } from './orderNews'

export const CONNESSIONE = { t: 'Connessione in corso...' }

const SHORT_LOSS = 1000
const LONG_LOSS = 9000
/** Nobody types there. */
const PLACE = { position: 'top' } as const

export function tellOfLostConnection(session: Session): void {
  const { sync } = session
  if (!sync) return
  let isBack = (): void => undefined
  const note = (...words: readonly string[]): void => session.dttobj.log(...words)
  // An error may repeat what somebody has typed, so the trace has its kind.
  const kindOf = (error: unknown): string => (error === undefined ? '' : toError(error).name)
  sync.DO.onSync = ({ status, full, error }) => note('onSync: ', status, full ? 'full' : '', kindOf(error))
  sync.DO.onError = ({ error, doc }) => note('onError: ', kindOf(error), doc?.schema.className ?? '')
  sync.DO.onConnect = ({ success, cancel, timeout, error }) => {
    note('onConnect: ', success ? 'success' : cancel ? 'cancel' : timeout ? 'timeout' : kindOf(error))
    if (!success) return
    isBack()
    session.loadBrokenPictures()
    fillPagesAgain(session)
    showOrderNews(session)
    inBackground(session, () => tellOfMissedOrders(session))
  }
  // The line may only be very slow.
  sync.onSilence = () => showToast(session, CONNESSIONE, PLACE)
  sync.DO.onDisconnect = () => {
    const back = new Promise<boolean>((resolve) => {
      isBack = () => resolve(true)
    })
    const backWithin = (time: number): Promise<boolean> =>
      Promise.race([back, session.sleep(time).then(() => false)])
    inBackground(session, async () => {
      // The app closes the connection itself while it is in the background.
      if (!sync.enabled || (await backWithin(SHORT_LOSS)) || !sync.enabled) return
      note('onDisconnect - DISCONNESSO')
      if (hasNetwork(session)) {
        showToast(session, CONNESSIONE, PLACE)
        if (await backWithin(LONG_LOSS)) return
      }
      tellOffline(session, PLACE)
    })
  }
}
