// The session of the sample app.

import type { ClientSettings } from '../../common/screens'
import { AppSession } from '../../app/session/appSession'
import { joinCloud, launcherOf } from '../../app/session/cloudChannel'
import { createStylePayload } from '../../app/style/payload'
import { widgetSheets } from '../../runtime'
import type { AppRequest, StylePayload } from '../../runtime'
import { sendScript } from './screens/scripts'
import { Shell } from './screens/shell'
import { css } from './style'

export class SampleSession extends AppSession {
  override initSession(): void {
    super.initSession()
    this.feedback.enabled = true
  }

  override stylePayload(): StylePayload {
    const payload = createStylePayload()
    return { ...payload, css: payload.css + css, req: { ...payload.req, ...widgetSheets } }
  }

  override openApp(): void {
    // Some tests serve the pages alone. There is no cloud then.
    if (!this.runsLocally() || this.getParameter('syncServerUrl')) {
      joinCloud(this, { launcher: launcherOf(this) })
    }
    this.show(Shell)
  }

  override onCommand({ query }: AppRequest): unknown {
    return query && sendScript(this, query.script)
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
