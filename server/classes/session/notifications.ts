// Push messages that the user opens. One of them may have started the app: it waits for the first screen.

import { isRecord, parseObject } from '../../../common/values'
import { inBackground } from '../../runtime'
import type { Session } from '../../runtime'
import { showNotifica } from '../screens/content/cards'
import { Actions } from '../screens/shared/actions'

export function showNotifications(session: Session, firstScreen: Promise<void>): void {
  const { notification } = session.device
  const show = (message: unknown): void => {
    const id = idOf(message)
    if (id === undefined) return
    inBackground(session, async () => {
      await firstScreen
      await new Actions(session).run(() => showNotifica(session, id))
    })
  }
  notification.onClick = show
  notification.onTrigger = show
}

/** Of the campaign. Phones hand over what its sender has added in different depths, some of them as text. */
function idOf(message: unknown): string | undefined {
  const added = isRecord(message) ? parseObject(message.additionalData) : undefined
  const payload = isRecord(added) ? parseObject(added.payload ?? added.additionalData) : undefined
  return isRecord(payload) && typeof payload.id === 'string' ? payload.id : undefined
}
