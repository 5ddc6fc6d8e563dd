// Orders a courier for each shop of an order that is delivered to the customer's door.

import { op, source } from '../../../../runtime'
import type { Session } from '../../../../runtime'
import { cloudOf, createTask } from '../../../../runtime/cloud'
import { usesTestAccounts } from '../../../../common/serviceSettings'
import * as tables from '../../../tables/orderTables'
import { vlTipoConsegna, vlTipoLog, vlTookanEsito } from '../../../valueLists/app'
import { writeColumns } from '../../base/writeColumns.cloud'
import { shipmentRequest } from '../../shops/shipment'
import { Config } from '../../tenants/config'
import { scriviLog } from '../../tenants/scriviLog.cloud'
import { isPaymentFailed } from '../orderState'
import type { Dossier, ShopPart } from './dossier.cloud'
import { reportMissingRider } from './mail.cloud'

/** The only row of `Config` that counts. */
const SHARED_SETTINGS = 1

export async function callRider(
  session: Session,
  { ordine, app, cliente, isCard, fascia }: Dossier,
  { parte, negozio }: ShopPart,
): Promise<void> {
  const isWanted =
    app.TknAttivo && negozio?.TknAttivo && ordine.TipoConsegna === vlTipoConsegna.Domicilio && cliente
  if (!isWanted || parte.TookanEsito !== null) return
  const key = await keyOf(session)
  const isPaid = isCard && !isPaymentFailed(ordine)
  const { status, message, text } = key
    ? await createOnce(
        session,
        parte.Codice,
        shipmentRequest(key, { app, ordine, negozio, cliente, fascia, isPaid }),
      )
    : { status: vlTookanEsito.INVALID_KEY, message: 'Chiave mancante', text: '' }
  await scriviLog(session, vlTipoLog.App, 'B-inviaOrdToTookan()', text || message)
  if (status !== vlTookanEsito.ACTION_COMPLETE) await reportMissingRider(session, ordine, negozio, message)
  await writeColumns(session, tables.OrdineNegozio, parte.Codice, {
    TookanEsito: status,
    TookanMessaggio: message,
  })
}

/**
 * The shop pays for each courier, and the service doesn't tell which ones it has sent. So the request is noted before it
 * leaves, and is never repeated: a lost process or a silent service may have sent a courier.
 */
async function createOnce(
  session: Session,
  parte: string | null,
  task: object,
): ReturnType<typeof createTask> {
  const { TookanMessaggio } = source(tables.OrdineNegozio)
  const unanswered = { status: vlTookanEsito.ERROR_IN_EXECUTION, message: 'Nessuna risposta', text: '' }
  const noted = await writeColumns(
    session,
    tables.OrdineNegozio,
    parte,
    { TookanMessaggio: unanswered.message },
    op('is null', TookanMessaggio),
  )
  return noted ? createTask(cloudOf(session), task) : unanswered
}

async function keyOf(session: Session): Promise<string | null> {
  const config = await Config.loadByKey(session, SHARED_SETTINGS)
  const isTest = usesTestAccounts(session.application.cloudServices)
  return (isTest ? config?.TknAPITest : config?.TknAPI) ?? null
}
