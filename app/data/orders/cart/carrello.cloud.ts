// Carts on the cloud. A new line is filled from the catalogue. Afterwards only its quantity can change.

import { sameKey } from '../../../../common/ids'
import { Collection, cloudPart, translatorOf } from '../../../../runtime'
import type { Session } from '../../../../runtime'
import { inTurnOfVisitor } from '../../../../runtime/cloud'
import { dbVyk } from '../../../tables/dbVyk'
import { vlTipoCarrello } from '../../../valueLists/app'
import { findClosedShop } from '../../shops/chiusuraNegozio'
import { scriviLogApp } from '../../tenants/scriviLog.cloud'
import { readersNames } from '../readersNames.cloud'
import { Carrello } from './carrello'
import { isOneCart, priceLine } from './cartLines'
import { fillNewLine } from './newLine.cloud'

const MOST_PIECES = 9999
/** Whoever adds a line has the whole cart read. */
const MOST_LINES = 100
const QUANTITA_NON_VALIDA = { t: 'La quantità non è valida' }
const CARRELLO_PIENO = { t: 'Il carrello è pieno' }
/** What the diary says of a cart whose shop takes no orders any more. */
const CHIUSO = ['deleteCarrelloNegozioChiuso() ', 'Negozio del carrello recuperato chiuso'] as const
const NON_ATTIVO = [
  'deleteCarrelloNegozioNonAttivo() ',
  'Negozio del carrello recuperato non attivo',
] as const

export const carrello = cloudPart(Carrello, {
  load: { IDUtente: 'owner' },
  insert: {
    rows: { IDUtente: 'owner' },
    columns: ['IDProdotto', 'Quantita', 'Scelte', 'Varianti', 'TestoBundle'],
  },
  update: { rows: { IDUtente: 'owner' }, columns: ['Quantita'] },
  delete: { IDUtente: 'owner' },
  call: {
    prendiCarrello: {
      by: 'everybody',
      // Pages from before the last deployment say nothing, and only call it to get the guest's cart.
      run: (session, daOspite) => prendiCarrello(session, daOspite !== false),
    },
  },
  async onValidate(line, reason) {
    if (reason === 'change' || line.deleted) return
    if (line.inserted) await fillNewLine(line)
    const quantity = line.Quantita ?? 0
    if (!Number.isSafeInteger(quantity) || quantity < 1 || quantity > MOST_PIECES)
      line.setError(translatorOf(line.app)(QUANTITA_NON_VALIDA), 'Quantita')
    else if (line.inserted || line.updated) priceLine(line)
  },
  async onSave(line, phase, step) {
    if (phase !== 'inserting' || !line.inserted || line.deleted) return
    await lockCart(line.app)
    const lines = await cartLines(line.app)
    if (isOneCart([...lines, line])) step.skip = await addToKnownLine(lines, line)
    else step.cancel = true
    if (step.skip || lines.length < MOST_LINES) return
    line.setError(translatorOf(line.app)(CARRELLO_PIENO), 'IDProdotto')
    step.cancel = true
  },
})

/**
 * Several phones of a customer may fill his cart at once. Without this lock none of them would know the cart as it is by
 * now.
 */
function lockCart(session: Session): Promise<void> {
  return dbVyk(session).lock(`carrello di ${session.visitor.owner}`)
}

/** Adds the pieces to the line that the cart already has of the product. Goods with options have a line each time. */
async function addToKnownLine(lines: readonly Carrello[], added: Carrello): Promise<boolean> {
  const isSimple = ({ Assemblato, DescOpzioni }: Carrello): boolean => !Assemblato && !DescOpzioni
  const line = lines.find((known) => isSimple(known) && sameKey(known.IDProdotto, added.IDProdotto))
  if (!line || !isSimple(added)) return false
  line.Prezzo = added.Prezzo
  line.Quantita = (line.Quantita ?? 0) + (added.Quantita ?? 0)
  if (await line.save()) return true
  // Another phone may have ordered the line meanwhile. Then the new one begins the next cart.
  const left = await cartLines(added.app)
  if (left.some(({ Codice }) => sameKey(Codice, line.Codice))) throw new Error(line.getDocErrors())
  return false
}

/** The lines of the visitor's cart in the order in which he has added them. */
export async function cartLines(session: Session): Promise<Carrello[]> {
  const { user, owner } = session.visitor
  if (!owner || !session.appAttiva) return []
  const lines = await Carrello.loadCollection(session, {
    IDApp: session.appAttiva.Codice,
    Tipo: user ? vlTipoCarrello.Utente : vlTipoCarrello.Ospite,
    IDUtente: owner,
  })
  // Each change only writes what differs from what it has read. So two at once can leave the total of one with the pieces of
  // the other.
  for (const line of lines) priceLine(line)
  return [...lines].toSorted((a, b) => (a.DataCreazione?.getTime() ?? 0) - (b.DataCreazione?.getTime() ?? 0))
}

export async function hasGuestCart(session: Session): Promise<boolean> {
  const { user } = session.visitor
  return !user && (await cartLines(session)).length > 0
}

/** For a customer who reads another language than when he filled his cart. */
export async function translateCart(session: Session): Promise<void> {
  const lines = await cartLines(session)
  const names = lines.length > 0 ? await readersNames(session, lines) : []
  // One that another phone has deleted meanwhile can't be saved, and needs no names.
  for (const [at, line] of lines.entries()) await Object.assign(line, names[at]).save()
}

async function prendiCarrello(session: Session, daOspite: boolean): Promise<Collection<Carrello>> {
  if (daOspite && (await inTurnOfVisitor(session, () => takeGuestCart(session)))) await translateCart(session)
  const lines = await loadCart(session)
  const [first] = lines
  const closed = first && (await findClosedShop(session, first.IDNegozio))
  if (!closed) return lines
  const [step, reason] = closed.Attivo ? CHIUSO : NON_ATTIVO
  await scriviLogApp(session, step, reason)
  for (const line of lines) line.deleted = true
  const isDeleted = await inTurnOfVisitor(session, () => lines.save())
  await scriviLogApp(
    session,
    'deleteCarrello() ',
    isDeleted ? 'Carrello eliminato' : 'Carrello non eliminato',
  )
  return loadCart(session)
}

/** As the phone loads it. */
async function loadCart(session: Session): Promise<Collection<Carrello>> {
  const { owner: IDUtente } = session.visitor
  if (!IDUtente) return new Collection(session, Carrello)
  return Carrello.loadCollection(session, { IDUtente }, { orderBy: 'DataCreazione' })
}

/**
 * Gives a customer who signs in the cart that he has filled as a guest. It replaces his earlier one. Merchants have no
 * cart, so theirs is emptied.
 */
async function takeGuestCart(session: Session): Promise<boolean> {
  const { customer, merchant, user, guest } = session.visitor
  const IDApp = session.appAttiva?.Codice
  if (!(customer || merchant) || !user || !guest || !IDApp) return false
  return dbVyk(session).transaction(async () => {
    await lockCart(session)
    const taken = await Carrello.loadCollection(session, {
      IDApp,
      Tipo: vlTipoCarrello.Ospite,
      IDUtente: guest,
    })
    if (taken.length === 0) return false
    if (!customer) {
      for (const line of taken) line.deleted = true
      if (!(await taken.save())) throw new Error('The cart could not be emptied')
      await scriviLogApp(session, 'deleteCarrello() ', 'Carrello eliminato')
      return false
    }
    const own = await Carrello.loadCollection(session, {
      IDApp,
      Tipo: vlTipoCarrello.Utente,
      IDUtente: user,
    })
    for (const line of own) line.deleted = true
    for (const line of taken) {
      line.IDUtente = user
      line.Tipo = vlTipoCarrello.Utente
    }
    for (const lines of [own, taken])
      if (!(await lines.save())) throw new Error('The cart could not be handed over')
    return true
  })
}
