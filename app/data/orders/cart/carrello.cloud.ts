// Carts on the cloud. For a new line the phone names the product, the options and the quantity. The cloud takes prices
// and names from the catalogue. Afterwards only the quantity can change.

import { sameKey } from '../../../../common/ids'
import { plainText } from '../../../../common/texts'
import { isRecord } from '../../../../common/values'
import { cloudPart, join, op, source, tableOf, value } from '../../../../runtime'
import type { Session } from '../../../../runtime'
import * as tables from '../../../tables/catalogueTables'
import { dbVyk } from '../../../tables/dbVyk'
import { readKey, readNumber, readText } from '../../../library/sent'
import { translatorOf } from '../../../library/translation'
import { vlMessage, vlTipoCarrello } from '../../../valueLists/app'
import { NON_DISPONIBILE, productsOnSale } from '../../catalogue/onSale.cloud'
import { checkChoice } from '../../catalogue/optionChoice'
import type { OptionGroup, SentChoice } from '../../catalogue/optionChoice'
import { hasOptions, isPricedByOptions } from '../../catalogue/productPrice'
import type { DescribedOption } from '../../catalogue/productPrice'
import { VCategoriaOpzioni, VOpzione } from '../../catalogue/opzione'
import { VProdotto } from '../../catalogue/vProdotto'
import { NEGOZIO_CHIUSO } from '../../shops/opening'
import { Negozio } from '../../shops/negozio'
import { scriviLogApp } from '../../tenants/scriviLog.cloud'
import { Carrello } from './carrello'
import { priceLine, fillLine, errorOfLine, isOneCart } from './cartLines'

const MOST_PIECES = 9999
/** Whoever adds a line has the whole cart read. */
const MOST_LINES = 100
const NON_TRADOTTO = {
  t: "Alcune opzioni di questo prodotto non sono tradotte nella tua lingua. Per ordinarlo, scegli un'altra lingua nei tuoi dati.",
}
const QUANTITA_NON_VALIDA = { t: 'La quantità non è valida' }
const CARRELLO_PIENO = { t: 'Il carrello è pieno' }
const SCELTA_IMPOSSIBILE = { t: vlMessage.ErroreInatteso }

export const carrello = cloudPart(Carrello, {
  load: { IDUtente: 'owner' },
  insert: {
    rows: { IDUtente: 'owner' },
    columns: ['IDProdotto', 'Quantita', 'Scelte', 'Varianti', 'TestoBundle'],
  },
  update: { rows: { IDUtente: 'owner' }, columns: ['Quantita'] },
  delete: { IDUtente: 'owner' },
  call: { prendiCarrello: { by: 'everybody', run: prendiCarrello } },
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

async function fillNewLine(line: Carrello): Promise<void> {
  const { app: session } = line
  const translate = translatorOf(session)
  const prodotto = await VProdotto.loadByKey(session, { Codice: line.IDProdotto })
  const [negozio, offered] = await Promise.all([
    prodotto && Negozio.loadByKey(session, { Codice: prodotto.IDNegozio }),
    prodotto && productsOnSale(session, prodotto.IDNegozio, [prodotto.Codice]),
  ])
  const isOffered = negozio?.IDApp === session.appAttiva?.Codice && offered?.has(prodotto?.Codice ?? '')
  if (!prodotto || !negozio || !isOffered) return line.setError(translate(NON_DISPONIBILE), 'IDProdotto')
  if (!negozio.Attivo) return line.setError(translate(NEGOZIO_CHIUSO), 'IDProdotto')
  const scelte = readChoices(line.Scelte)
  const groups = hasOptions(prodotto) ? await groupsOf(session, prodotto) : []
  if (isPricedByOptions(prodotto) && (await lacksPrices(session, prodotto, groups)))
    return line.setError(translate(NON_TRADOTTO), 'IDProdotto')
  const esito = checkChoice(prodotto, groups, scelte, { translate, varianti: line.Varianti === true })
  if (!esito.EsitoBool) return line.setError(esito.Testo || translate(SCELTA_IMPOSSIBILE), 'Scelte')
  line.IDApp = negozio.IDApp
  line.Tipo = session.visitor.user ? vlTipoCarrello.Utente : vlTipoCarrello.Ospite
  line.TestoBundle = readText(line.TestoBundle)
  fillLine(line, prodotto, describeChoices(groups, scelte))
  line.setError(errorOfLine(line, translate), 'DescOpzioni')
}

function readChoices(sent: unknown): SentChoice[] {
  if (!Array.isArray(sent)) return []
  return sent.filter(isRecord).map(({ IDOpzione, Quantita }) => ({
    IDOpzione: readKey(IDOpzione),
    Quantita: readNumber(Quantita) ?? Number.NaN,
  }))
}

interface PricedGroup extends OptionGroup {
  readonly opzioni: readonly VOpzione[]
}

async function groupsOf(session: Session, { Codice }: VProdotto): Promise<PricedGroup[]> {
  const groups = await VCategoriaOpzioni.loadCollection(session, { IDProdotto: Codice })
  return Promise.all(
    Array.from(groups, async (group) => ({
      Codice: group.Codice,
      Nome: group.Nome,
      Obbligatorio: group.Obbligatorio,
      QtaVisibile: group.QtaVisibile,
      opzioni: [...(await VOpzione.loadCollection(session, { IDCategoriaOpzione: group.Codice }))],
    })),
  )
}

/**
 * Whether the customer's language lacks what he must take of a group, and it costs something. He would pay nothing for the
 * dough of his pizza.
 */
async function lacksPrices(
  session: Session,
  { Codice: IDProdotto }: VProdotto,
  groups: readonly PricedGroup[],
): Promise<boolean> {
  const [group, option] = [source(tables.CategoriaOpzione, 'G'), source(tables.Opzione, 'O')]
  const rows = await dbVyk(session).rows({
    select: [option.Codice, option.IDCategoriaOpzione, option.Prezzo, option.Fisso, group.Obbligatorio],
    from: [tableOf(option), join(group, group.Codice, option.IDCategoriaOpzione)],
    where: [op('=', group.IDProdotto, value(IDProdotto))],
  })
  const offered = groups.flatMap(({ Nome, opzioni }) => (Nome ? opzioni.filter((each) => each.Nome) : []))
  const keys = new Set(rows.map(({ IDCategoriaOpzione }) => plainText(IDCategoriaOpzione)))
  return [...keys].some((key) => {
    const all = rows.filter(({ IDCategoriaOpzione }) => plainText(IDCategoriaOpzione) === key)
    const fixed = all.filter(({ Fisso }) => Fisso)
    const needed = fixed.length > 0 ? fixed : all.filter(({ Obbligatorio }) => Obbligatorio)
    return (
      needed.some(({ Prezzo }) => Number(Prezzo)) &&
      !needed.some((row) => offered.some(({ Codice }) => sameKey(Codice, row.Codice)))
    )
  })
}

function describeChoices(groups: readonly PricedGroup[], scelte: readonly SentChoice[]): DescribedOption[] {
  return groups.flatMap(({ Nome: DescCategoria, opzioni }) =>
    opzioni.flatMap(({ Codice, Nome, Prezzo }) => {
      const scelta = scelte.find(({ IDOpzione }) => sameKey(IDOpzione, Codice))
      return scelta ? [{ DescCategoria, Nome, Prezzo, Quantita: scelta.Quantita }] : []
    }),
  )
}

/**
 * Gives a customer who signs in the cart that he has filled as a guest. It replaces his earlier one. Merchants have no
 * cart, so theirs is emptied.
 */
async function prendiCarrello(session: Session): Promise<boolean> {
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
