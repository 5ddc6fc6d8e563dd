// The text message by which a shop without a computer at hand learns of an order.

import { usesTestAccounts } from '../../../../../common/serviceSettings'
import { sendSms } from '../../../../connectors/sms'
import type { Session } from '../../../../runtime'
import * as tables from '../../../DBVyk/orderTables'
import { formatData } from '../../../library/dates'
import { formatNumToLocal } from '../../../library/numbers'
import { scriviColonne } from '../../scriviColonne.cloud'
import type { Fascicolo, Parte } from './fascicolo.cloud'

/**
 * Sends one text for one shop's part of an order, then stores the outcome on that part, where it
 * also marks the part as done.
 */
export async function inviaSms(
  session: Session,
  fascicolo: Fascicolo,
  { parte, negozio }: Parte,
): Promise<void> {
  const { MdlSms, TwlAttivo, TwlApi, TwlToken, TwlTelefono, TwlTelefonoTest } = fascicolo.app
  // A part that already carries an EsitoSms is skipped, so calling again with it sends no second
  // text. A shop without CellulareSms is passed over silently.
  if (!MdlSms || !TwlAttivo || !negozio?.CellulareSms || parte.EsitoSms) return
  const { application } = session
  // Only the sender depends on the test setting; id, token and recipient are the same either way.
  const from = usesTestAccounts(application.cloudServices) ? TwlTelefonoTest : TwlTelefono
  const EsitoSms = await sendSms(
    application,
    { id: TwlApi ?? '', token: TwlToken ?? '' },
    { to: negozio.CellulareSms, from: from ?? '', text: testo(fascicolo, parte) },
  )
  // Comes after the sending: if sendSms throws, the column stays as it was and a later call can
  // try again.
  await scriviColonne(session, tables.OrdineNegozio, parte.Codice, { EsitoSms })
}

function testo({ ordine, app }: Fascicolo, parte: Parte['parte']): string {
  const euro = (amount: number | null): string => `€${formatNumToLocal(amount, true)}`
  // Customer data comes from the order, but the amounts come from the part, so each shop reads its
  // own totals. A missing text leaves its label standing; only the coupon line disappears.
  return [
    `Hai ricevuto un nuovo ordine #${ordine.Numero} da ${app.Nome}`,
    '',
    `Data: ${ordine.DataConsegna ? formatData(ordine.DataConsegna) : ''}`,
    `Oraria: ${ordine.DescFasciaOraria ?? ''}`,
    `Consegna: ${ordine.DescTipoConsegna ?? ''}`,
    `Nome: ${ordine.CognomeDestinatario ?? ''} ${ordine.NomeDestinatario ?? ''}`,
    `Telefono: ${ordine.Telefono ?? ''}`,
    `Indirizzo: ${ordine.IndirizzoGeo ?? ''}`,
    `Pagamento: ${ordine.DescMetodoPagamento ?? ''}`,
    `Totale prodotti: ${euro(parte.Importo)}`,
    ...(ordine.IDCoupon ? [`Coupon: ${euro(parte.ImportoCoupon)}`] : []),
    `Consegna: ${euro(parte.CostoConsegna)}`,
    `Totale: ${euro(parte.Totale)}`,
    '',
    '',
    `Saluti da ${app.Nome}`,
  ].join('\n')
}
