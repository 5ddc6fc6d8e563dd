/*
 * Checks the pure functions that price and describe chosen options, and the check that decides
 * whether a choice is possible at all. No session or database is needed, as products, groups and
 * choices are plain objects built by small helpers. Option prices go in as euros and totals come
 * out as cents. The choice tests share one set of groups and write each choice as a short string
 * of option keys, which is split before it reaches checkChoice.
 */
import { expect, test } from 'vitest'
import {
  describeOptions,
  optionLabel,
  showsOptionPrices,
  optionsPrice,
  unitPrice,
  variantsPrice,
} from './productPrice'
import type { DescribedOption } from './productPrice'
import { checkChoice } from './optionChoice'
import type { OptionGroup, SentChoice } from './optionChoice'

const scelta = (DescCategoria: string, Nome: string, Prezzo: number, Quantita = 1): DescribedOption => ({
  DescCategoria,
  Nome,
  Prezzo,
  Quantita,
})

test('options make the price of variable and bookable products alone', () => {
  // Together 200 + 3 × 10 = 230 cents.
  const scelte = [scelta('a', 'b', 2), scelta('a', 'c', 0.1, 3)]
  const price = (Tipo: string | null, Assemblato = true): number =>
    unitPrice({ Prezzo: 9, Assemblato, Tipo }, scelte)
  expect(['V', 'P', 'F', 'M', null].map((type) => price(type))).toEqual([230, 230, 900, 900, 900])
  // Without Assemblato the type is ignored, so the product's own 9 euros count.
  expect([price('V', false), optionsPrice([])]).toEqual([900, 0])
  // The sixty count once: 500 - 50 = 450. With 7 euros off, the sum of -200 is raised to 0.
  const cheaper = (by: number) => optionsPrice([scelta('a', 'dough', 5), scelta('a', 'no olives', -by, 60)])
  expect([cheaper(0.5), cheaper(7)]).toEqual([450, 0])
  // Type M has its own price and the ticked options come on top: 100 + 230 and 900 + 230.
  const ticked = (Prezzo: number): number => variantsPrice({ Prezzo, Assemblato: true, Tipo: 'M' }, scelte)
  expect([ticked(1), ticked(9)]).toEqual([330, 1130])
})

test('options are described in the order of their groups, capitals first', () => {
  const scelte = [
    scelta('acqua', 'naturale', 0),
    scelta('Impasto', 'integrale', 2.25, 2),
    scelta('Impasto', 'sottile', -1),
  ]
  // 2.25 twice gives 4,50, and the negative price isn't shown. Names compare by character code,
  // which puts "Impasto" before "acqua"; options of one group keep their order.
  expect(describeOptions(scelte, true)).toBe(
    'Impasto: integrale (qt.2) - €4,50<br>Impasto: sottile<br>acqua: naturale',
  )
  // Without prices the quantity is dropped too.
  expect(describeOptions(scelte, false)).toBe('Impasto: integrale<br>Impasto: sottile<br>acqua: naturale')
  expect(describeOptions([], true)).toBe('')
  // Not the same types as those priced by options: P takes its price from them but hides the
  // single prices, while M shows them.
  const shown = ['V', 'F', 'P', 'M'].map((Tipo) => showsOptionPrices({ Prezzo: 1, Assemblato: true, Tipo }))
  expect(shown).toEqual([true, false, false, true])
  const label = (Prezzo: number, Tipo: string): string =>
    optionLabel({ Nome: 'rossa', Prezzo }, { Prezzo: 1, Assemblato: true, Tipo })
  expect([label(2.5, 'V'), label(2.5, 'F'), label(0, 'V')]).toEqual(['rossa - €  2,50', 'rossa', 'rossa'])
})

/**
 * An explicit null for Nome stays null, as defaults only replace undefined. Such an option isn't
 * offered.
 */
const opzione = (Codice: string, Fisso = false, Nome: string | null = Codice, Prezzo = 1) => ({
  Codice,
  Fisso,
  Nome,
  Prezzo,
})
/**
 * Contains letters, so that its form in capitals differs and the comparison of keys is really
 * tested.
 */
const GUID = '5b0c6c1e-0d5e-4b9a-9c43-6a4c7c1d2e10'
/**
 * The box has a fixed option, so every choice that passes must contain "red". The last group has
 * no name and is left out, so its being mandatory blocks nobody.
 */
const gruppi: OptionGroup[] = [
  {
    Codice: 'dough',
    Nome: 'Impasto',
    Obbligatorio: true,
    QtaVisibile: false,
    opzioni: [opzione('thin'), opzione(GUID), opzione('secret', false, null)],
  },
  {
    Codice: 'extra',
    Nome: 'Extra',
    Obbligatorio: false,
    QtaVisibile: true,
    opzioni: [opzione('egg'), opzione('ham')],
  },
  {
    Codice: 'box',
    Nome: 'Scatola',
    Obbligatorio: true,
    QtaVisibile: false,
    opzioni: [opzione('red', true), opzione('blue')],
  },
  {
    Codice: 'gift',
    Nome: 'Omaggio',
    Obbligatorio: false,
    QtaVisibile: false,
    opzioni: [opzione('cola', false, 'cola', 0), opzione('beer')],
  },
  { Codice: 'foreign', Nome: null, Obbligatorio: true, QtaVisibile: false, opzioni: [opzione('x')] },
]

// The last column is true for an accepted choice, the message for a mandatory group left empty, or
// false for a refusal without text. A missing box falls under the last, since a fixed option can't
// be removed.
test.each([
  ['all that is needed', 'thin red', 'V', true],
  ['a key in capitals', `${GUID.toUpperCase()} red`, 'V', true],
  ['an extra three times', 'thin red egg*3', 'V', true],
  ['three times where the type has no quantities', 'thin red egg*3', 'F', false],
  ['no dough', 'red', 'V', 'Compila tutte le opzioni obbligatorie'],
  ['two kinds of dough', `thin ${GUID} red`, 'V', false],
  ['another box than the fixed one', 'thin blue', 'V', false],
  ['no box', 'thin', 'V', false],
  ['an option of another product', 'thin red other', 'V', false],
  ['one that is not offered', 'secret red', 'V', false],
  ['one of a group that is not offered', 'thin red x', 'V', false],
  ['half an egg', 'thin red egg*0.5', 'V', false],
  ['less than none', 'thin red egg*-1', 'V', false],
  ['two boxes', 'thin red*2', 'V', false],
] as const)('a choice with %s', (_name, chosen, Tipo, result) => {
  const scelte = chosen.split(' ').map((text): SentChoice => {
    const [IDOpzione = '', quantity = 1] = text.split('*')
    return { IDOpzione, Quantita: Number(quantity) }
  })
  const Testo = typeof result === 'string' ? result : ''
  expect(checkChoice({ Prezzo: 1, Assemblato: true, Tipo }, gruppi, scelte)).toEqual({
    EsitoBool: result === true,
    Testo,
  })
})

// Several are allowed only in optional groups where every option costs something. "Omaggio"
// contains the free cola, so it allows one.
test.each<[name: string, chosen: string, isFine: boolean, Tipo?: string]>([
  ['several extras', 'thin red egg ham', true],
  ['several extras of what has a price of its own', 'thin red egg ham', true, 'M'],
  ['two of a group in which something is free', 'thin red cola beer', false],
  ['the same extra twice', 'thin red egg egg', false],
  ['two kinds of dough', `thin ${GUID} red`, false],
  ['no dough', 'red egg', false],
])('ticked options with %s', (_name, chosen, isFine, Tipo = 'V') => {
  const scelte = chosen.split(' ').map((IDOpzione) => ({ IDOpzione, Quantita: 1 }))
  const prodotto = { Prezzo: 1, Assemblato: true, Tipo }
  expect(checkChoice(prodotto, gruppi, scelte, { varianti: true }).EsitoBool).toBe(isFine)
})

test('a simple product has no options', () => {
  const simple = { Prezzo: 1, Assemblato: false, Tipo: null }
  expect(checkChoice(simple, gruppi, []).EsitoBool).toBe(true)
  // No group is offered for a simple product, so "thin" matches nothing and the counts differ, 0
  // against 1.
  expect(checkChoice(simple, gruppi, [{ IDOpzione: 'thin', Quantita: 1 }]).EsitoBool).toBe(false)
})
