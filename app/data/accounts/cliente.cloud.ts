// What the cloud does with the profiles of customers. Customers change their own.

import { cloudPart } from '../../../runtime'
import type { SavePhase, SaveStep } from '../../../runtime'
import { vlRuolo, vlTipoPunto } from '../../valueLists/app'
import { PuntoOrdine } from '../orders/puntoOrdine'
import { Cliente } from './cliente'
import { withLoginOf } from './profileLogin.cloud'
import { Utente } from './utente'

const login = withLoginOf(vlRuolo.Cliente)

/**
 * The columns that customers may update leave out StripeCustomerID and StripeCardID, which the
 * card functions set in the cloud.
 */
export const cliente = cloudPart(Cliente, {
  ...login,
  async onSave(profile: Cliente, phase: SavePhase, step: SaveStep) {
    // This onSave replaces the one spread in from login, which would not run at all unless it were
    // called here.
    await login.onSave?.(profile, phase, step)
    // Only the first save of a profile credits points; later changes and deletions don't.
    if (phase === 'afterSave' && profile.inserted && !profile.deleted) await creditPoints(profile)
  },
  load: { Codice: 'customer' },
  update: {
    rows: { Codice: 'customer' },
    columns: [
      'Nome',
      'Cognome',
      'Telefono',
      'Indirizzo',
      'Civico',
      'Cap',
      'Citta',
      'PV',
      'IndirizzoGeo',
      'Latitudine',
      'Longitudine',
      'Genere',
      'Foto',
      'CodiceFiscale',
      'DataNascita',
      'IDLingua',
    ],
  },
})

async function creditPoints({ app: session, Codice, PuntiImport: Punti }: Cliente): Promise<void> {
  // No entry is written for null or 0.
  if (!Punti) return
  const [user] = await Utente.loadCollection(session, { IDCodice: Codice })
  const punti = new PuntoOrdine(session, { Tipo: vlTipoPunto.Saldo, DataOrdine: new Date(), Punti })
  // If no user has this profile's Codice, the entry is saved without one.
  punti.IDUtente = user?.Codice ?? null
  punti.inserted = true
  // Throwing makes onSave fail too, so missing points don't go unnoticed.
  if (!(await punti.save())) throw new Error(punti.getDocErrors())
}
