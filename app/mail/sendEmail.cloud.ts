// Sends a mail with a title and a text to one person. All such mails of the app have the same frame.

import { htmlEscape } from '../../common/texts'
import type { Session } from '../../runtime'
import { cloudOf, Mailer } from '../../runtime/cloud'
import { recordFileAddress } from '../library/recordFiles'
import type { Appl } from '../data/tenants/appl'
import { fillTemplate } from './templates.cloud'

export interface AppMail {
  readonly oggetto: string
  readonly titolo: string
  /** Markup. Texts that people have typed must already be escaped in it. */
  readonly testo: string
  readonly destinatario: string
  readonly bcc?: readonly string[]
}

const PRODUCT = 'Lunaverde'
const ACCEPTED = new Set([200, 202])

/** Whether the mail service has taken the mail. Fails when nobody can tell. */
export async function sendEmail(
  session: Session,
  { oggetto, titolo, testo, destinatario, bcc = [] }: AppMail,
  doApp: Appl | null,
): Promise<boolean> {
  const { application } = session
  const { mailSender } = application.cloudServices
  const mailer = new Mailer({ application: cloudOf(session) })
  mailer.fromName = doApp?.Nome ?? PRODUCT
  mailer.from = mailSender
  mailer.subject = oggetto
  mailer.addTO(destinatario)
  for (const address of bcc) mailer.addBCC(address)
  mailer.htmlBody = await fillTemplate(session, 'templateEmailUtente', {
    nomeApp: htmlEscape(doApp?.Nome ?? PRODUCT),
    imgLogo: logoAddress(session, doApp),
    titolo: htmlEscape(titolo),
    testo,
  })
  const { statusCode } = await mailer.send()
  return ACCEPTED.has(statusCode)
}

export function logoAddress({ application }: Session, doApp: Appl | null): string {
  return `${application.serverUrl}/app/files/${recordFileAddress('Appl', doApp?.Codice, doApp?.Logo2)}`
}
