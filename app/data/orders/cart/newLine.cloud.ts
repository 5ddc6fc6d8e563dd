// Fills a new line of a cart from the catalogue. Of the phone's words only the product, the options and the quantity count.

import { sameKey } from '../../../../common/ids'
import { plainText } from '../../../../common/texts'
import { isRecord } from '../../../../common/values'
import { join, op, source, tableOf, translatorOf, value } from '../../../../runtime'
import type { Session } from '../../../../runtime'
import * as tables from '../../../tables/catalogueTables'
import { dbVyk } from '../../../tables/dbVyk'
import { readKey, readNumber, readText } from '../../../library/sent'
import { vlMessage, vlTipoCarrello } from '../../../valueLists/app'
import { NON_DISPONIBILE, productsOnSale } from '../../catalogue/onSale.cloud'
import { checkChoice } from '../../catalogue/optionChoice'
import type { OptionGroup, SentChoice } from '../../catalogue/optionChoice'
import { hasOptions, isPricedByOptions } from '../../catalogue/productPrice'
import type { DescribedOption } from '../../catalogue/productPrice'
import { VCategoriaOpzioni, VOpzione } from '../../catalogue/opzione'
import { VProdotto } from '../../catalogue/vProdotto'
import { closureOn, refusalWhileClosed } from '../../shops/chiusuraNegozio'
import { NEGOZIO_CHIUSO } from '../../shops/opening'
import { Negozio } from '../../shops/negozio'
import type { Carrello } from './carrello'
import { errorOfLine, fillLine } from './cartLines'

const NON_TRADOTTO = {
  t: "Alcune opzioni di questo prodotto non sono tradotte nella tua lingua. Per ordinarlo, scegli un'altra lingua nei tuoi dati.",
}
/**
 * Used when `checkChoice` refuses without giving a text of its own.
 */
const SCELTA_IMPOSSIBILE = { t: vlMessage.ErroreInatteso }

/** When the product can't be ordered so, the line gets the reason as its error. */
export async function fillNewLine(line: Carrello): Promise<void> {
  const { app: session } = line
  const translate = translatorOf(session)
  const prodotto = await VProdotto.loadByKey(session, { Codice: line.IDProdotto })
  // Without a product neither call is made, and both results are as empty as `prodotto`. The
  // checks below therefore handle a missing product, a missing shop and a product that isn't on
  // sale in one go.
  const [negozio, offered] = await Promise.all([
    prodotto && Negozio.loadByKey(session, { Codice: prodotto.IDNegozio }),
    prodotto && productsOnSale(session, prodotto.IDNegozio, [prodotto.Codice]),
  ])
  // When the shop and the active app are both missing, the two sides of the comparison are both
  // undefined and therefore equal. That is why the next line still asks for `negozio` itself.
  const isOffered = negozio?.IDApp === session.appAttiva?.Codice && offered?.has(prodotto?.Codice ?? '')
  if (!prodotto || !negozio || !isOffered) return line.setError(translate(NON_DISPONIBILE), 'IDProdotto')
  if (!negozio.Attivo) return line.setError(translate(NEGOZIO_CHIUSO), 'IDProdotto')
  const closure = await closureOn(session, negozio)
  if (closure) return line.setError(refusalWhileClosed(session, closure), 'IDProdotto')
  // Whoever writes what he wants chooses no options, but older pages still send those that were always chosen.
  const scelte = prodotto.FilePdf ? [] : readChoices(line.Scelte)
  // A product without options keeps an empty list, so `describeChoices` finds nothing to describe,
  // whatever the phone sent.
  const groups = hasOptions(prodotto) ? await groupsOf(session, prodotto) : []
  if (isPricedByOptions(prodotto) && (await lacksPrices(session, prodotto, groups)))
    return line.setError(translate(NON_TRADOTTO), 'IDProdotto')
  // This has to come before `describeChoices`, which silently drops ids it can't find and takes
  // over each quantity as it is. `Varianti` counts only when it is exactly true, not when it is
  // merely truthy.
  const esito = checkChoice(prodotto, groups, scelte, { translate, varianti: line.Varianti === true })
  if (!esito.EsitoBool) return line.setError(esito.Testo || translate(SCELTA_IMPOSSIBILE), 'Scelte')
  // The app comes from the shop, which was compared with the active app above, and the type from
  // the session. Whatever the line had in these two fields is overwritten.
  line.IDApp = negozio.IDApp
  line.Tipo = session.visitor.user ? vlTipoCarrello.Utente : vlTipoCarrello.Ospite
  // The phone compares the line with what its customer adds next, so what it left out stays so.
  line.TestoBundle = readText(line.TestoBundle) || null
  fillLine(line, prodotto, describeChoices(groups, scelte))
  line.setError(errorOfLine(line, translate), 'DescOpzioni')
}

/**
 * Anything but an array counts as no choice, and entries that aren't records are dropped. An entry
 * with an unreadable quantity stays in the list as NaN, which equals no number, so it can't pass
 * for a real quantity such as 0 or 1.
 */
function readChoices(sent: unknown): SentChoice[] {
  if (!Array.isArray(sent)) return []
  return sent.filter(isRecord).map(({ IDOpzione, Quantita }) => ({
    IDOpzione: readKey(IDOpzione),
    Quantita: readNumber(Quantita) ?? Number.NaN,
  }))
}

/**
 * Holds the loaded options themselves, so `describeChoices` takes names and prices from the
 * catalogue. A choice from the phone adds only its quantity.
 */
interface PricedGroup extends OptionGroup {
  readonly opzioni: readonly VOpzione[]
}

/**
 * One query finds the groups, then one query per group runs side by side. `Promise.all` keeps the
 * order of the groups, however late an answer comes.
 */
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
  // These rows come straight from the two tables and are then compared with the loaded groups. An
  // option that has no name there is still found here with its price.
  const [group, option] = [source(tables.CategoriaOpzione, 'G'), source(tables.Opzione, 'O')]
  const rows = await dbVyk(session).rows({
    select: [option.Codice, option.IDCategoriaOpzione, option.Prezzo, option.Fisso, group.Obbligatorio],
    from: [tableOf(option), join(group, group.Codice, option.IDCategoriaOpzione)],
    where: [op('=', group.IDProdotto, value(IDProdotto))],
  })
  // An option counts as offered only when both it and its group have a name.
  const offered = groups.flatMap(({ Nome, opzioni }) => (Nome ? opzioni.filter((each) => each.Nome) : []))
  const keys = new Set(rows.map(({ IDCategoriaOpzione }) => plainText(IDCategoriaOpzione)))
  return [...keys].some((key) => {
    const all = rows.filter(({ IDCategoriaOpzione }) => plainText(IDCategoriaOpzione) === key)
    const fixed = all.filter(({ Fisso }) => Fisso)
    // Fixed options decide alone when a group has some. Otherwise all options count if the group
    // is mandatory, and none if it isn't, because `Obbligatorio` is the same in each row of a
    // group. With none needed, the group can't lack anything.
    const needed = fixed.length > 0 ? fixed : all.filter(({ Obbligatorio }) => Obbligatorio)
    // A mandatory group with prices 0 and 1.50 and no named option gives true. One named option is
    // enough for false, and so are prices that are all 0 or null.
    return (
      needed.some(({ Prezzo }) => Number(Prezzo)) &&
      !needed.some((row) => offered.some(({ Codice }) => sameKey(Codice, row.Codice)))
    )
  })
}

function describeChoices(groups: readonly PricedGroup[], scelte: readonly SentChoice[]): DescribedOption[] {
  return groups.flatMap(({ Nome: DescCategoria, opzioni }) =>
    opzioni.flatMap(({ Codice, Nome, Prezzo }) => {
      // The search goes from the catalogue to the choices, so the result follows the order of the
      // groups and their options. If an option was sent twice, the first entry counts.
      const scelta = scelte.find(({ IDOpzione }) => sameKey(IDOpzione, Codice))
      return scelta ? [{ DescCategoria, Nome, Prezzo, Quantita: scelta.Quantita }] : []
    }),
  )
}
