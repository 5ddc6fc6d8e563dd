// The session of the sample app.

import type { ClientSettings } from '../../common/screens'
import { parseObject } from '../../common/values'
import { AppSession } from '../../app/session/appSession'
import type { Claim } from '../../app/session/visitor'
import { createStylePayload } from '../../app/style/payload'
import { joinCloud, launcherOf, widgetSheets } from '../../runtime'
import type { AppRequest, Session, StylePayload } from '../../runtime'
import { Servizi } from './servizi'
import { sendScript } from './screens/scripts'
import { Shell } from './screens/shell'
import { css } from './style'

type Login = Pick<Claim, 'username' | 'loginKey'>
const LOGIN = 'prova'
const DAYS = 30

/** For the next start, which may have no network. */
export function rememberLogin(session: Session, login: Login): void {
  session.setCookie(LOGIN, JSON.stringify(login), { exdays: DAYS })
}

function rememberedLogin({ cookies }: Session): Login {
  return parseObject(cookies[LOGIN]) ?? {}
}

export class SampleSession extends AppSession {
  override initSession(): void {
    super.initSession()
    this.feedback.enabled = true
  }

  override stylePayload(): StylePayload {
    const payload = createStylePayload(this)
    return { ...payload, css: payload.css + css, req: { ...payload.req, ...widgetSheets } }
  }

  override openApp(): void {
    // Some tests serve the pages alone. There is no cloud then.
    if (!this.runsLocally() || this.getParameter('syncServerUrl')) {
      joinCloud(this, { launcher: launcherOf(this), ...rememberedLogin(this) })
    }
    this.show(Shell)
  }

  override async onCommand({ query }: AppRequest): Promise<void> {
    if (query?.cmd === 'gauth') {
      const { text } = await Servizi.compila(this, query.code ?? '', query.state ?? '')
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
