// The text message about a new order, for shops that aren't looking at a screen.

import { usesTestAccounts } from '../../../../common/serviceSettings'
import type { Session } from '../../../../runtime'
import { cloudOf, sendSms } from '../../../../runtime/cloud'
import * as tables from '../../../tables/orderTables'
import { formatData } from '../../../library/dates'
import { formatNumToLocal } from '../../../library/numbers'
import { vlTipoConsegna } from '../../../valueLists/app'
import { patiently } from '../../base/patiently.cloud'
import { writeColumns } from '../../base/writeColumns.cloud'
import type { Dossier, ShopPart } from './dossier.cloud'

export async function smsToShop(
  session: Session,
  dossier: Dossier,
  { parte, negozio }: ShopPart,
): Promise<void> {
  const { MdlSms, TwlAttivo, TwlApi, TwlToken, TwlTelefono, TwlTelefonoTest } = dossier.app
  if (!MdlSms || !TwlAttivo || !negozio?.CellulareSms || parte.EsitoSms) return
  const { application } = session
  const from = usesTestAccounts(application.cloudServices) ? TwlTelefonoTest : TwlTelefono
  const EsitoSms = await sendSms(
    cloudOf(session),
    { id: TwlApi ?? '', token: TwlToken ?? '' },
    { to: negozio.CellulareSms, from: from ?? '', text: textOf(dossier, parte) },
  )
  await patiently(session, () => writeColumns(session, tables.OrdineNegozio, parte.Codice, { EsitoSms }))
}

/** Sends a sample order with the account of the session's town, and gives the service's answer. */
export function testTwilioAndroidIos(session: Session, to: string): Promise<string> {
  const { TwlApi, TwlToken, TwlTelefonoTest } = session.appAttiva ?? {}
  return sendSms(
    cloudOf(session),
    { id: TwlApi ?? '', token: TwlToken ?? '' },
    { to, from: TwlTelefonoTest ?? '', text: PROVA },
  )
}

const PROVA = `Hai ricevuto un nuovo ordine #000125 da Ada Neri

Pizza margherita [Impasto: integrale] x2 - €12,00

Totale prodotti: €12,00
Consegna: €2,00
Totale: €14,00

Telefono: 0000 100100
Indirizzo: Piazza del Mercato 1
Data: 24/12/2026
Oraria: Cena [19:00-20:00]
Consegna: Consegna a Domicilio
Pagamento: Contanti alla consegna

Saluti da App di prova`

function textOf({ app, ...dossier }: Dossier, parte: ShopPart['parte']): string {
  const ordine = dossier.ownOrdine ?? dossier.ordine
  const euro = (amount: number | null): string => `€${formatNumToLocal(amount, true)}`
  // Whoever asks for a reservation writes in the notes when he wants it.
  const day = parte.Prenotazione ? ordine.Nota : ordine.DataConsegna && formatData(ordine.DataConsegna)
  return (
    [
      `Hai ricevuto un nuovo ordine #${ordine.Numero} da ${app.Nome}`,
      '',
      `Data: ${day ?? ''}`,
      `Oraria: ${ordine.DescFasciaOraria ?? ''}`,
      `Consegna: ${vlTipoConsegna.getText(ordine.TipoConsegna)}`,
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
    ]
      // A customer's name must not bring a line of its own, such as one that says that he has paid.
      .map((line) => line.replace(/[\p{Cc}\p{Zl}\p{Zp}]+/gu, ' '))
      .join('\n')
  )
}
