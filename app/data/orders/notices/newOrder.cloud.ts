// Tells shop, rider and customer of a new order, independently of each other. It can be called again: whoever has been
// told isn't told twice.

import type { Session } from '../../../../runtime'
import { vlTipoLog } from '../../../valueLists/app'
import { scriviLog } from '../../tenants/scriviLog.cloud'
import { sendAll } from './sendAll.cloud'
import { openDossier } from './dossier.cloud'
import { callRider } from './rider.cloud'
import { mailCustomer, mailShop } from './mail.cloud'
import { pushToMerchants } from './pushes.cloud'
import { smsToShop } from './sms.cloud'
import type { Ordine } from '../ordine'

const FOR_EACH_SHOP = [pushToMerchants, mailShop, smsToShop, callRider]

export async function tellEverybody(session: Session, ordine: Ordine): Promise<void> {
  // When no mail arrives, these rows of the diary tell how far it came.
  await scriviLog(session, vlTipoLog.Library, 'B-sendEmailOrdine()', `codOrdine: ${ordine.Codice}`)
  const dossier = await openDossier(session, ordine)
  const { app, cliente } = dossier
  const name = `${app.Codice} - #${ordine.Numero} [${cliente?.Username ?? 'no-cli'}]`
  const description = 'Pre SendEmailCliente/SendEmailEsercente'
  await scriviLog(session, vlTipoLog.Library, `B-sendEmailOrdine() ${name}`, description)
  const notices = [
    () => mailCustomer(session, dossier),
    ...dossier.parts.flatMap((parte) => FOR_EACH_SHOP.map((notice) => () => notice(session, dossier, parte))),
  ]
  await sendAll(session, ordine, notices)
}
