// The session of the sample app: its look, its first screen, and who its user is.

import type { ClientSettings } from '../../common/screens'
import { joinCloud, Session, widgetSheets } from '../../runtime'
import type { AppRequest, StylePayload } from '../../runtime'
import { CloudServices } from './data/services'
import { identityOf } from './identity'
import { sendScript } from './screens/scripts'
import { Shell } from './screens/shell'
import { css } from './style'

export class SampleSession extends Session {
  override initSession(): void {
    this.feedback.enabled = true
  }

  override stylePayload(): StylePayload {
    return { css, req: widgetSheets }
  }

  override onStart(): void {
    // Some tests serve the pages alone. There is no cloud then.
    if (!this.runsLocally() || this.getParameter('syncServerUrl')) joinCloud(this, identityOf(this))
    Shell.show(this)
  }

  /** Somebody comes back from the page on which he has agreed to something, or a page asks for a script. */
  override async onCommand({ query }: AppRequest): Promise<void> {
    if (query?.cmd === 'gauth') {
      const { text } = await CloudServices.fill(this, query.code ?? '', query.state ?? '')
      this.sendResponse(200, text)
    } else if (query) await sendScript(this, query.script)
  }

  /** What the next one who joins may do. */
  guestRole: ClientSettings['clientRole'] = 'rw'
  /** Whether they also see and hear each other. */
  isCalling = false

  override onConnectingClient(settings: ClientSettings): void {
    settings.clientRole = this.guestRole
    settings.ownerStream = settings.guestStream = this.isCalling ? 'av' : ''
  }
}
