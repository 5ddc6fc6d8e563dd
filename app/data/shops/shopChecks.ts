// Checks a shop and its texts before they are saved.

import { checkRegularEmail } from '../../library/checks'
import type { Esito } from '../../library/esitoFx'
import { inItalian } from '../../library/translation'

type Text = string | null

export interface ShopData {
  readonly Email: Text
  readonly Nome: Text
  readonly CellulareSms: Text
  readonly IDCategoria: Text
  readonly Immagine1: Text
  readonly Immagine2: Text
}

/** For each column that is wrong, the reason. */
export type Errors<Column extends string> = ReadonlyMap<Column, string>

/** An Italian mobile number. */
const CELLULARE = /^(?:\+39|0039)?3[1-9]\d{8}$/
const FORMATO = { id: 'XLuhZqcpil6pu+DfS0C2EQ==', t: 'Formato incorretto' }
const EMAIL_ERRATA = 'Email non corretta'

const OBBLIGATORI = [
  { column: 'Email', text: { id: 'CX18MZbqN20D7givWQSIPw==', t: 'Email' } },
  { column: 'Nome', text: { id: 'BKXBhyIOmki4Wv5tJqA2lQ==', t: 'Nome' } },
  { column: 'IDCategoria', text: { id: 'vP5JA4b8JyN7j2oD9EXXPQ==', t: 'Categoria' } },
  { column: 'Immagine1', text: { id: '0Ezl2GlXmmx+RmGJruGNPw==', t: 'Sfondo box' } },
  { column: 'Immagine2', text: { id: 'UyQx1sdbEgVk6Bky6tgIpg==', t: 'Logo' } },
] as const

/** Checks the shop's own data. Only the cloud can check whether another shop has the same mail address. */
export function errorsOfShop(negozio: ShopData, translate = inItalian): Errors<keyof ShopData> {
  const errori = new Map<keyof ShopData, string>()
  for (const { column, text } of OBBLIGATORI)
    if (!negozio[column]?.trim()) errori.set(column, translate(text))
  const [email, mobile] = [negozio.Email?.trim(), negozio.CellulareSms]
  if (email && !checkRegularEmail(email)) errori.set('Email', EMAIL_ERRATA)
  if (mobile?.trim() && !CELLULARE.test(mobile)) errori.set('CellulareSms', translate(FORMATO))
  return errori
}

const BLOCKS = [1, 2, 3, 4] as const
type Block = (typeof BLOCKS)[number]
type BlockColumn = `Titolo${Block}` | `Descrizione${Block}`
const INFO = [
  { column: 'OrariConsegna', text: { id: 'ctrklksVjfu5iCm2BRjn3g==', t: 'Orari consegna' } },
  { column: 'OrariApertura', text: { id: 'MhJVlVGKbKhMn/L8RPytXQ==', t: 'Orari apertura' } },
  { column: 'CostiConsegna', text: { id: 'ne95XPduNlA9Hs34Wnrsmw==', t: 'Info consegna' } },
] as const

export type ShopTexts = Readonly<Record<BlockColumn | (typeof INFO)[number]['column'], Text>>

const NESSUN_TESTO = {
  id: '91hQovGBjjvx9BD1Xv/E7A==',
  t: 'È necessario inserire dei testi nella sezione TESTI E PDF',
}

/**
 * What is missing in an active shop's texts in one language. A title needs a description, and a description needs a
 * title.
 */
export function errorsOfTexts(testi: ShopTexts, translate = inItalian): Errors<keyof ShopTexts> {
  const errori = new Map<keyof ShopTexts, string>()
  if (hasNoBlock(testi)) errori.set('Titolo1', translate(NESSUN_TESTO))
  for (const column of missingHalves(testi)) errori.set(column, translate({ t: column }))
  for (const { column, text } of INFO) if (!testi[column]) errori.set(column, translate(text))
  return errori
}

/** The same as a single message. `testi`: missing when the shop has no texts in the language. */
export function checkTexts(testi: ShopTexts | undefined, translate = inItalian): Esito {
  if (!testi) return { EsitoBool: false, Testo: translate(NESSUN_TESTO) }
  const missing = [
    ...missingHalves(testi).map((column) => column.replace(/\d/, ' $&')),
    ...INFO.filter(({ column }) => !testi[column]).map(({ text }) => translate(text)),
  ]
  const Testo =
    (hasNoBlock(testi) ? translate(NESSUN_TESTO) : '') + missing.map((name) => `${name}<br>`).join('')
  return { EsitoBool: Testo === '', Testo }
}

function hasNoBlock(testi: ShopTexts): boolean {
  return BLOCKS.every((block) => !testi[`Titolo${block}`] && !testi[`Descrizione${block}`])
}

function missingHalves(testi: ShopTexts): BlockColumn[] {
  return BLOCKS.flatMap((block): BlockColumn[] => {
    const [title, description] = [`Titolo${block}`, `Descrizione${block}`] as const
    if (Boolean(testi[title]) === Boolean(testi[description])) return []
    return [testi[title] ? description : title]
  })
}
