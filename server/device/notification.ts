// The notification plugin with what the session does itself.

import type { ClientEvent } from '../../common/protocol'
import { DevicePlugin } from './plugin'

export class Notification extends DevicePlugin {
  override handleEvent(event: ClientEvent): unknown {
    const result = super.handleEvent(event)
    // The user has answered the alert in one renderer; others of the session may still show it.
    if (event.id === 'alertCB') this.device.session.sendCommands([{ id: 'closePopup' }])
    return result
  }
}
