// Tells a tester what somebody has said of his ticket, if he wants to know.

import { htmlEscape } from '../../common/texts'
import type { Session } from '../../runtime'
import type { TicketNews } from '../../runtime/cloud'
import { sendEmail } from './sendEmail.cloud'

export async function tellTester(session: Session, { to, code, author, comment }: TicketNews): Promise<void> {
  await sendEmail(
    session,
    {
      oggetto: `Novità sul tuo feedback n. ${code}`,
      titolo: 'Grazie del tuo aiuto!',
      testo: `${htmlEscape(author)} ha scritto: ${htmlEscape(comment)}`,
      destinatario: to,
    },
    session.appAttiva,
  )
}
