/*
 * Compares the complete result of each check with the expected one, so an error too many fails a
 * test just like a missing one. Each case changes a few columns of a sample, SHOP or NOTHING, and
 * leaves the rest as they are. No translator is passed, so the expected messages are the Italian
 * ones.
 */
import { expect, test } from 'vitest'
import { errorsOfShop, errorsOfTexts, checkTexts } from './shopChecks'
import type { ShopTexts } from './shopChecks'

/**
 * Passes as it stands: the spaces around the mail address are trimmed before its format is
 * checked, and a blank mobile number counts as none.
 */
const SHOP = {
  Email: ' Gino@Town.test ',
  Nome: 'Da Gino',
  CellulareSms: ' ',
  IDCategoria: 'k',
  Immagine1: 'a.jpg',
  Immagine2: 'b.jpg',
}

// A blank mail address gets only the message for a required column, as the format check skips it.
// The mobile number is tested untrimmed, so a space at its end is an error. 3031234567 fails
// because the digit after the 3 must be 1 to 9.
test.each<[changes: object, errors: object]>([
  [{}, {}],
  [
    { Email: ' ', Nome: ' ', IDCategoria: null, Immagine1: '', Immagine2: null },
    { Email: 'Email', Nome: 'Nome', IDCategoria: 'Categoria', Immagine1: 'Sfondo box', Immagine2: 'Logo' },
  ],
  [{ Email: 'gino@town' }, { Email: 'Email non corretta' }],
  [{ CellulareSms: '3331234567' }, {}],
  [{ CellulareSms: '+393331234567' }, {}],
  [{ CellulareSms: '00393331234567' }, {}],
  ...['333 1234567', '333123456', '33312345678', '3031234567', '3331234567 '].map(
    (CellulareSms): [object, object] => [{ CellulareSms }, { CellulareSms: 'Formato incorretto' }],
  ),
])('a shop with %j', (changes, errors) => {
  expect(Object.fromEntries(errorsOfShop({ ...SHOP, ...changes }))).toEqual(errors)
})

/**
 * The empty Titolo2 among the nulls shows that both count as missing.
 */
const NOTHING: ShopTexts = {
  Titolo1: null,
  Descrizione1: null,
  Titolo2: '',
  Descrizione2: null,
  Titolo3: null,
  Descrizione3: null,
  Titolo4: null,
  Descrizione4: null,
  OrariConsegna: null,
  OrariApertura: null,
  CostiConsegna: null,
}
const HOURS = { OrariConsegna: 'a', OrariApertura: 'b', CostiConsegna: 'c' }
const NO_TEXTS = 'È necessario inserire dei testi nella sezione TESTI E PDF'

test('texts go in pairs, and all hours are told', () => {
  const errors = (changes: Partial<ShopTexts>): unknown =>
    Object.fromEntries(errorsOfTexts({ ...NOTHING, ...changes }))
  expect(errors(HOURS)).toEqual({ Titolo1: NO_TEXTS })
  expect(errors({ ...HOURS, Titolo3: 'x' })).toEqual({ Descrizione3: 'Descrizione3' })
  // Texts aren't trimmed: the single space completes block 1, and only block 4 lacks its title.
  expect(errors({ ...HOURS, Titolo1: ' ', Descrizione1: 'x', Descrizione4: 'x' })).toEqual({
    Titolo4: 'Titolo4',
  })
  expect(errors({})).toEqual({
    Titolo1: NO_TEXTS,
    OrariConsegna: 'Orari consegna',
    OrariApertura: 'Orari apertura',
    CostiConsegna: 'Info consegna',
  })
})

test('one message names all texts that a shop lacks', () => {
  expect(checkTexts(undefined)).toEqual({ EsitoBool: false, Testo: NO_TEXTS })
  expect(checkTexts({ ...NOTHING, ...HOURS, Titolo1: 'a', Descrizione1: 'b' })).toEqual({
    EsitoBool: true,
    Testo: '',
  })
  // Blocks come first, in order of their number, then the hours. The column Descrizione2 becomes
  // 'Descrizione 2', as a space is put before the digit.
  expect(checkTexts({ ...NOTHING, Titolo2: 'a', Descrizione3: 'b' }).Testo).toBe(
    'Descrizione 2<br>Titolo 3<br>Orari consegna<br>Orari apertura<br>Info consegna<br>',
  )
})
