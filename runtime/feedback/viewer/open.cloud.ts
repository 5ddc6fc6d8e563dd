// Opens the trace viewer in place of the app, whichever app it is.

import type { Application } from '../../application/application'
import type { Session } from '../../session/session'
import { addTranslations } from '../../session/translation'
import { widgetSheets } from '../../view/widgets/ionic/sheets'
import { english } from './english'
import { css } from './look'
import { TicketList } from './tickets.cloud'
import { Debug, SessionList } from './viewer.cloud'

/** A language of its own, since the app may say the same words differently. */
const ENGLISH = 'en-x-trace'

export function offerViewer(application: Application): void {
  for (const screen of [SessionList, Debug, TicketList])
    application.classes.register(screen.designs.at(-1)!.name, screen)
  addTranslations(application, { [ENGLISH]: english })
  application.openTrace = openTrace
}

async function openTrace(session: Session, address: string): Promise<void> {
  const isItalian = session.locale.language === 'it'
  session.readsTrace = true
  session.langCode = isItalian ? undefined : ENGLISH
  session.head.set({ headType: 'html', lang: isItalian ? 'it' : 'en' })
  session.stylePayload = () => ({ css, req: widgetSheets })
  session.theme.darkMode = 'false'
  if (address) await Debug.show(session)!.open(address)
  else await SessionList.load(session)
}
