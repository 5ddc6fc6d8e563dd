// Lines of orders keep the names that their customer has read. A kitchen must know what it is to cook, so it reads its own
// names of products and options. What is called differently by now keeps the name under which it was ordered.

import { sameKey } from '../../../common/ids'
import { plainText } from '../../../common/texts'
import { as, join, op, source, tableOf, value } from '../../../runtime'
import type { Document, Session } from '../../../runtime'
import * as tables from '../../tables/catalogueTables'
import { dbVyk } from '../../tables/dbVyk'
import { ProdottoLingua } from '../catalogue/prodotto'

/** An option in one language. */
interface OptionName {
  readonly IDProdotto: string
  readonly Codice: string
  readonly IDLingua: string
  /** "Impasto: integrale" */
  readonly text: string
}

/** What a line of an order or a cart says about its product. */
interface LineNames {
  NomeProdotto?: string | null
  DescBreveProdotto?: string | null
  DescOpzioni?: string
}

/** Shows the lines in the reader's language. What is stored stays as it is. */
export async function translateLines(session: Session, righe: readonly Document[]): Promise<void> {
  const names = await readersNames(session, righe)
  for (const [at, riga] of righe.entries())
    for (const [name, text] of Object.entries(names[at]!)) riga.assignValue(name, text)
}

/** For each line the names that are different in the reader's language. */
export async function readersNames(session: Session, righe: readonly Document[]): Promise<LineNames[]> {
  const language = session.utente?.IDLinguaApp ?? ''
  const keyOf = (riga: Document): string => plainText(riga.getColumn('IDProdotto'))
  const composed = righe.filter((riga) => riga.getColumn('DescOpzioni')).map(keyOf)
  const [texts, options] = await Promise.all([
    ProdottoLingua.loadCollection(session, { IDProdotto: righe.map(keyOf) }),
    composed.length > 0 ? optionNames(session, composed) : [],
  ])
  return righe.map((riga) => {
    const names: LineNames = {}
    const known = [...texts].filter(({ IDProdotto }) => sameKey(IDProdotto, keyOf(riga)))
    // A margherita is called so in several languages, with other words below.
    const read = known.filter(({ Nome }) => Nome === riga.getColumn('NomeProdotto'))
    const own = known.find(({ IDLingua }) => IDLingua === language)
    if (read.length > 0 && own?.Nome) {
      names.NomeProdotto = own.Nome
      const words = riga.getColumn('DescBreveProdotto')
      if (read.some(({ DescrizioneSintetica }) => DescrizioneSintetica === words))
        names.DescBreveProdotto = own.DescrizioneSintetica
    }
    const ofProduct = options.filter(({ IDProdotto }) => sameKey(IDProdotto, keyOf(riga)))
    const chosen = riga.getColumn('DescOpzioni')
    if (typeof chosen === 'string' && ofProduct.length > 0)
      names.DescOpzioni = translateOptions(chosen, ofProduct, language)
    return names
  })
}

/** Each line of the text begins with an option, which its quantity and price may follow. */
function translateOptions(chosen: string, options: readonly OptionName[], language: string): string {
  const translate = (line: string): string => {
    const read = options.filter(({ text }) => /^( \(qt\.| - €|$)/.test(withoutStart(line, text) ?? '?'))
    const ownText = ({ Codice }: OptionName): string | undefined =>
      options.find((option) => option.Codice === Codice && option.IDLingua === language)?.text
    // Two options may have the same name in the customer's language. Then the kitchen has to ask which one he wants.
    const [own, ...others] = new Set(read.map(ownText))
    return own && others.length === 0 ? own + withoutStart(line, read[0]!.text)! : line
  }
  return chosen.split('<br>').map(translate).join('<br>')
}

function withoutStart(text: string, start: string): string | undefined {
  return text.startsWith(start) ? text.slice(start.length) : undefined
}

async function optionNames(session: Session, products: readonly string[]): Promise<OptionName[]> {
  const [group, option] = [source(tables.CategoriaOpzione, 'G'), source(tables.Opzione, 'O')]
  const groupText = source(tables.CategoriaOpzioniLingua, 'GT')
  const optionText = source(tables.OpzioneLingua, 'OT')
  const rows = await dbVyk(session).rows({
    select: [
      group.IDProdotto,
      option.Codice,
      optionText.IDLingua,
      as(groupText.Nome, 'Gruppo'),
      as(optionText.Nome, 'Opzione'),
    ],
    from: [
      tableOf(group),
      join(option, option.IDCategoriaOpzione, group.Codice),
      join(groupText, groupText.IDCategoriaOpzioni, group.Codice),
      join(optionText, optionText.IDOpzione, option.Codice),
    ],
    where: [
      op('in', group.IDProdotto, value([...products])),
      op('=', optionText.IDLingua, groupText.IDLingua),
    ],
  })
  return rows.map(({ IDProdotto, Codice, IDLingua, Gruppo, Opzione }) => ({
    IDProdotto: plainText(IDProdotto),
    Codice: plainText(Codice),
    IDLingua: plainText(IDLingua),
    text: `${plainText(Gruppo)}: ${plainText(Opzione)}`,
  }))
}
