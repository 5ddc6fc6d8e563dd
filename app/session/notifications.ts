// Push messages. One that the user opens is shown at once, or after the first screen when it has started the app. One
// that comes while he uses the app waits until he is back on the first screen.

import { isRecord, parseObject } from '../../common/values'
import { inBackground } from '../../runtime'
import type { Session } from '../../runtime'
import { showNotification } from '../screens/content/cards'
import { Main } from '../screens/navigation/main'
import { Actions } from '../screens/shared/actions'

export function showNotifications(session: Session, firstScreen: Promise<void>): void {
  const { notification } = session.device
  const show = (message: unknown, isTapped: boolean): void => {
    const id = idOf(message)
    if (id === undefined) return
    inBackground(session, async () => {
      await firstScreen
      // Whoever orders isn't interrupted by a message that he hasn't asked for.
      if (!isTapped) await Main.of(session)?.stack.untilFirst()
      await new Actions(session).run(() => showNotification(session, id, !isTapped))
    })
  }
  notification.onClick = (message) => show(message, true)
  notification.onTrigger = (message) => show(message, false)
}

/**
 * The key of the campaign or the order. Phones put the sender's data into different places of the message, and sometimes write it as
 * text.
 */
function idOf(message: unknown): string | undefined {
  const added = isRecord(message) ? parseObject(message.additionalData) : undefined
  const payload = isRecord(added) ? parseObject(added.payload ?? added.additionalData) : undefined
  return isRecord(payload) && typeof payload.id === 'string' ? payload.id : undefined
}
