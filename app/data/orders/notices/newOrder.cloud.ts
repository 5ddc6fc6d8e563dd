// Tells shop, rider and customer of a new order, independently of each other. It can be called again: whoever has been
// told isn't told twice.

import type { Session } from '../../../../runtime'
import { vlTipoLog } from '../../../valueLists/app'
import { scriviLog } from '../../tenants/scriviLog.cloud'
import { sendAll } from './sendAll.cloud'
import { openDossier } from './dossier.cloud'
import type { Dossier, ShopPart } from './dossier.cloud'
import { callRider } from './rider.cloud'
import { mailCustomer, mailShop } from './mail.cloud'
import { pushToMerchants } from './pushes.cloud'
import { smsToShop } from './sms.cloud'
import type { Ordine } from '../ordine'

const BEFORE_THE_MAIL = [pushToMerchants, smsToShop, callRider]
/** Milliseconds from the order on. The sweep tries some times in them. */
const MAIL_WAITS = 600_000

/** `isHeld`: whether this process still has the lock for that. Without it, it leaves everything else to others. */
export async function tellEverybody(session: Session, ordine: Ordine, isHeld: () => boolean): Promise<void> {
  // When no mail arrives, these rows of the diary tell how far it came.
  const note = (oggetto: string, text: string) => scriviLog(session, vlTipoLog.Library, oggetto, text)
  const [dossier] = await Promise.all([
    openDossier(session, ordine, isHeld),
    note('B-sendEmailOrdine()', `codOrdine: ${ordine.Codice}`),
  ])
  if (!isHeld()) return
  const { app, cliente } = dossier
  const name = `${app.Codice} - #${ordine.Numero} [${cliente?.Username ?? 'no-cli'}]`
  const description = 'Pre SendEmailCliente/SendEmailEsercente'
  const notices = [
    () => mailCustomer(session, dossier),
    ...dossier.parts.map((part) => () => tellShop(session, dossier, part)),
  ]
  await Promise.all([note(`B-sendEmailOrdine() ${name}`, description), sendAll(session, ordine, notices)])
}

/**
 * The sweep goes on with orders whose mail hasn't left. So the mail comes last, and waits for the sweep when anything else
 * fails. Services answer their failures, so that mostly means that the database is lost. But what fails each time must not
 * keep the mail back for ever.
 */
async function tellShop(session: Session, dossier: Dossier, part: ShopPart): Promise<void> {
  const notices = BEFORE_THE_MAIL.map((notice) => notice(session, dossier, part))
  const failed = (await Promise.allSettled(notices)).find((outcome) => outcome.status === 'rejected')
  const isNew = Date.now() - dossier.ordine.DataOrdine!.getTime() < MAIL_WAITS
  if (!failed || !isNew) await mailShop(session, dossier, part)
  if (failed) throw failed.reason
}
