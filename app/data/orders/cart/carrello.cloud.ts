// Carts on the cloud. For a new line the phone names the product, the options and the quantity. The cloud takes prices
// and names from the catalogue. Afterwards only the quantity can change.

import { sameKey } from '../../../../common/ids'
import { isRecord } from '../../../../common/values'
import { plainText } from '../../../../common/texts'
import { cloudPart } from '../../../../runtime'
import type { Session } from '../../../../runtime'
import { dbVyk } from '../../../tables/dbVyk'
import { readNumber } from '../../../library/sent'
import { translatorOf } from '../../../library/translation'
import { vlTipoCarrello } from '../../../valueLists/app'
import { prodottiInVendita } from '../../catalogue/inVendita.cloud'
import { controllaScelta } from '../../catalogue/sceltaOpzioni'
import type { GruppoOpzioni, Scelta } from '../../catalogue/sceltaOpzioni'
import type { OpzioneDescritta } from '../../catalogue/prezzoProdotto'
import { VCategoriaOpzioni, VOpzione } from '../../catalogue/opzione'
import { VProdotto } from '../../catalogue/vProdotto'
import { NEGOZIO_CHIUSO } from '../../shops/apertura'
import { Negozio } from '../../shops/negozio'
import { Carrello } from './carrello'
import { calcolaRiga, compilaRiga, erroreRiga, isUnCarrello } from './righeCarrello'

const MOST_PIECES = 9999
const NON_DISPONIBILE = { t: 'Il prodotto non è più disponibile' }
const SCELTA_IMPOSSIBILE = { t: 'Si è verificato un errore inatteso' }

export const carrello = cloudPart(Carrello, {
  load: { IDUtente: 'owner' },
  insert: {
    rows: { IDUtente: 'owner' },
    columns: ['IDUtente', 'IDProdotto', 'Quantita', 'Scelte', 'Varianti', 'TestoBundle'],
  },
  update: { rows: { IDUtente: 'owner' }, columns: ['Quantita'] },
  delete: { IDUtente: 'owner' },
  call: { prendiCarrello: { by: 'everybody', run: prendiCarrello } },
  async onValidate(riga, reason) {
    if (reason === 'change' || riga.deleted) return
    if (riga.inserted) await compilaNuovaRiga(riga)
    const quantita = riga.Quantita ?? 0
    if (!Number.isSafeInteger(quantita) || quantita < 1 || quantita > MOST_PIECES)
      riga.setError('La quantità non è valida', 'Quantita')
    else if (riga.inserted || riga.updated) calcolaRiga(riga)
  },
  async onSave(riga, phase, step) {
    if (phase !== 'inserting' || !riga.inserted || riga.deleted) return
    await bloccaCarrello(riga.app)
    const righe = await righeDelCarrello(riga.app)
    if (isUnCarrello([...righe, riga])) step.skip = await aggiungiAllaRiga(righe, riga)
    else step.cancel = true
  },
})

/**
 * Several phones of a customer may fill his cart at once. Without this lock none of them would know the cart as it is by
 * now.
 */
function bloccaCarrello(session: Session): Promise<void> {
  return dbVyk(session).lock(`carrello di ${session.visitor.owner}`)
}

/** Adds the pieces to the line that the cart already has of the product. Goods with options have a line each time. */
async function aggiungiAllaRiga(righe: readonly Carrello[], nuova: Carrello): Promise<boolean> {
  const isSemplice = ({ Assemblato, DescOpzioni }: Carrello): boolean => !Assemblato && !DescOpzioni
  const riga = righe.find((known) => isSemplice(known) && sameKey(known.IDProdotto, nuova.IDProdotto))
  if (!riga || !isSemplice(nuova)) return false
  riga.Prezzo = nuova.Prezzo
  riga.Quantita = (riga.Quantita ?? 0) + (nuova.Quantita ?? 0)
  if (await riga.save()) return true
  // Another phone may have ordered the line meanwhile. Then the new one begins the next cart.
  const rimaste = await righeDelCarrello(nuova.app)
  if (rimaste.some(({ Codice }) => sameKey(Codice, riga.Codice))) throw new Error(riga.getDocErrors())
  return false
}

/** The lines of the visitor's cart in the order in which he has added them. */
export async function righeDelCarrello(session: Session): Promise<Carrello[]> {
  const { user, owner } = session.visitor
  if (!owner || !session.appAttiva) return []
  const righe = await Carrello.loadCollection(session, {
    IDApp: session.appAttiva.Codice,
    Tipo: user ? vlTipoCarrello.Utente : vlTipoCarrello.Ospite,
    IDUtente: owner,
  })
  return [...righe].toSorted((a, b) => (a.DataCreazione?.getTime() ?? 0) - (b.DataCreazione?.getTime() ?? 0))
}

async function compilaNuovaRiga(riga: Carrello): Promise<void> {
  const { app: session } = riga
  const translate = translatorOf(session)
  const prodotto = await VProdotto.loadByKey(session, { Codice: riga.IDProdotto })
  const [negozio, offered] = await Promise.all([
    prodotto && Negozio.loadByKey(session, { Codice: prodotto.IDNegozio }),
    prodottiInVendita(session, prodotto?.IDNegozio ?? null),
  ])
  const isOffered = negozio?.IDApp === session.appAttiva?.Codice && offered.has(prodotto?.Codice ?? '')
  if (!prodotto || !negozio || !isOffered) return riga.setError(translate(NON_DISPONIBILE), 'IDProdotto')
  if (!negozio.Attivo) return riga.setError(translate(NEGOZIO_CHIUSO), 'IDProdotto')
  const scelte = leggiScelte(riga.Scelte)
  const gruppi = prodotto.Assemblato ? await gruppiDi(session, prodotto) : []
  const esito = controllaScelta(prodotto, gruppi, scelte, { translate, varianti: riga.Varianti === true })
  if (!esito.EsitoBool) return riga.setError(esito.Testo || translate(SCELTA_IMPOSSIBILE), 'Scelte')
  riga.IDApp = negozio.IDApp
  riga.Tipo = session.visitor.user ? vlTipoCarrello.Utente : vlTipoCarrello.Ospite
  compilaRiga(riga, prodotto, descritte(gruppi, scelte))
  riga.setError(erroreRiga(riga, translate), 'DescOpzioni')
}

function leggiScelte(sent: unknown): Scelta[] {
  if (!Array.isArray(sent)) return []
  return sent.filter(isRecord).map(({ IDOpzione, Quantita }) => ({
    IDOpzione: plainText(IDOpzione),
    Quantita: readNumber(Quantita) ?? Number.NaN,
  }))
}

interface GruppoConPrezzi extends GruppoOpzioni {
  readonly opzioni: readonly VOpzione[]
}

async function gruppiDi(session: Session, { Codice }: VProdotto): Promise<GruppoConPrezzi[]> {
  const gruppi = await VCategoriaOpzioni.loadCollection(session, { IDProdotto: Codice })
  return Promise.all(
    Array.from(gruppi, async (gruppo) => ({
      Codice: gruppo.Codice,
      Nome: gruppo.Nome,
      Obbligatorio: gruppo.Obbligatorio,
      QtaVisibile: gruppo.QtaVisibile,
      opzioni: [...(await VOpzione.loadCollection(session, { IDCategoriaOpzione: gruppo.Codice }))],
    })),
  )
}

function descritte(gruppi: readonly GruppoConPrezzi[], scelte: readonly Scelta[]): OpzioneDescritta[] {
  return gruppi.flatMap(({ Nome: DescCategoria, opzioni }) =>
    opzioni.flatMap(({ Codice, Nome, Prezzo }) => {
      const scelta = scelte.find(({ IDOpzione }) => sameKey(IDOpzione, Codice))
      return scelta ? [{ DescCategoria, Nome, Prezzo, Quantita: scelta.Quantita }] : []
    }),
  )
}

/** Gives a customer who signs in the cart that he has filled as a guest. It replaces his earlier one. */
async function prendiCarrello(session: Session): Promise<boolean> {
  const { customer, user, guest } = session.visitor
  const IDApp = session.appAttiva?.Codice
  if (!customer || !user || !guest || !IDApp) return false
  return dbVyk(session).transaction(async () => {
    await bloccaCarrello(session)
    const presi = await Carrello.loadCollection(session, {
      IDApp,
      Tipo: vlTipoCarrello.Ospite,
      IDUtente: guest,
    })
    if (presi.length === 0) return false
    const propri = await Carrello.loadCollection(session, {
      IDApp,
      Tipo: vlTipoCarrello.Utente,
      IDUtente: user,
    })
    for (const riga of propri) riga.deleted = true
    for (const riga of presi) {
      riga.IDUtente = user
      riga.Tipo = vlTipoCarrello.Utente
    }
    for (const righe of [propri, presi])
      if (!(await righe.save())) throw new Error('The cart could not be handed over')
    return true
  })
}
