// Push messages that the user opens. When one of them has started the app, it is shown after the first screen.

import { isRecord, parseObject } from '../../common/values'
import { inBackground } from '../../runtime'
import type { Session } from '../../runtime'
import { showNotification } from '../screens/content/cards'
import { Actions } from '../screens/shared/actions'

export function showNotifications(session: Session, firstScreen: Promise<void>): void {
  const { notification } = session.device
  const show = (message: unknown): void => {
    const id = idOf(message)
    if (id === undefined) return
    inBackground(session, async () => {
      await firstScreen
      await new Actions(session).run(() => showNotification(session, id))
    })
  }
  notification.onClick = show
  notification.onTrigger = show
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
