// What a guest has to correct before the cloud hears of him, and what it gets then.

import { expect, test, vi } from 'vitest'
import { openSession } from '../../../test/support/session'
import { register } from '../../app'
import { Indirizzo } from '../../data/accounts/indirizzo'
import { Utente } from '../../data/accounts/utente'
import { RemElem } from '../../../runtime/view/remElem'
import { Appl } from '../../data/tenants/appl'
import type { Registrazione } from './registration'
import { PATIENCE } from '../../../test/support/patience'

/**
 * One session serves all tests, including its cookies, in which the screen keeps what is typed.
 * That is why the tests close their screens: a form left open would hand its texts to the next.
 */
const { session } = openSession({ register })
// Loaded beforehand, because `open` creates the screen by name and shows it in the same
// expression.
await session.application.classes.loadAll()
const popup = vi.spyOn(session, 'popup').mockResolvedValue(0)
/**
 * The cloud is never reached. The answer is a refusal with an error at one column, so the tests
 * end before anybody is signed in.
 */
const registra = vi
  .spyOn(Utente, 'registra')
  .mockResolvedValue({ EsitoBool: false, Testo: 'Verificare', errori: { Username: 'Username già in uso' } })
vi.spyOn(Appl, 'getCollLingua').mockRejectedValue(new Error('not asked here'))

/**
 * A form without faults, from which each test departs. The spaces around Pwd are deliberate: it
 * matches PwdConf only after trimming.
 */
const FORM = {
  Username: 'Ada',
  Pwd: ' Pomodoro1! ',
  PwdConf: 'Pomodoro1!',
  Email: 'ada@town.test',
  Telefono: '333',
  Nome: 'Ada',
  Cognome: 'Rossi',
  IDLingua: 'ITA',
}
const objIndirizzo = new Indirizzo(session, {
  Completo: 'Via Dante, 00010, Borgochiaro (BC)',
  Indirizzo: 'Via Dante',
  Civico: 'SN',
  Cap: '00010',
  Citta: 'Borgochiaro',
  Provincia: 'BC',
  Latitudine: 44.5,
  Longitudine: 10.5,
})

/**
 * Resolves once the user name field is bound to its record, so the caller can type at once.
 */
async function open(): Promise<Registrazione> {
  const screen = session.createView('Registrazione', {}).show() as Registrazione
  // Before it shows the record, nothing that is typed reaches it.
  const { field } = screen.page.content.form.Username.item
  await vi.waitFor(() => expect(field.dataRow).toBeTruthy(), { interval: 1, timeout: PATIENCE })
  return screen
}

/**
 * Imitates the browser with two events: the first sets the new value, the second reports the
 * input. Fields that aren't named keep their values.
 */
function type(screen: Registrazione, texts: Partial<typeof FORM>): void {
  for (const [name, value] of Object.entries(texts)) {
    const { field } = screen.page.content.form[name as keyof typeof FORM].item
    field.handleEvent({ id: 'chgProp', content: { name: 'value', value } })
    field.handleEvent({ id: 'onInput', content: {} })
  }
}

/**
 * Opens a new form, fills it, presses the button and returns the alerts of that press. The screen
 * stays open, and closing it is up to the caller.
 */
async function send(changes: Partial<typeof FORM>, hasAddress = true) {
  const screen = await open()
  const { form, btnRegistrati } = screen.page.content
  if (hasAddress) screen.onBack(screen, { objIndirizzo })
  type(screen, { ...FORM, ...changes })
  popup.mockClear()
  await btnRegistrati.onClick!({}, btnRegistrati)
  const messages = popup.mock.calls.flatMap(([options]) =>
    options.type === 'alert' ? [options.message] : [],
  )
  return { messages, form, screen }
}

// The first four rows hold two faults each and so fix the order of the checks. In the second,
// "Pom1!" has 5 characters and also differs from its confirmation, yet the message is about the
// length.
test.each([
  [{ Nome: '', Pwd: 'x' }, 'Verificare i dati inseriti', 'Nome'],
  [{ Pwd: 'Pom1!', PwdConf: 'x' }, 'almeno 8 caratteri', 'Pwd'],
  [{ Pwd: 'Pomodoro1', PwdConf: 'x' }, 'un carattere speciale', 'Pwd'],
  [{ PwdConf: 'Pomodoro2!', Telefono: '' }, 'Le password non coincidono', 'PwdConf'],
  [{ Telefono: ' ' }, 'Inserire il numero di telefono', 'Telefono'],
] as const)('%o: %s, at %s', async (changes, text, name) => {
  // Watches all elements through the prototype, and `using` puts the method back when the test
  // ends, even if it fails. The contexts below are the elements that got the focus: exactly one is
  // expected.
  using focus = vi.spyOn(RemElem.prototype, 'focus')
  const { messages, form, screen } = await send(changes)
  expect(messages).toEqual([expect.stringContaining(text)])
  expect(focus.mock.contexts).toEqual([form[name].item.field])
  await screen.close()
  // The calls aren't cleared between tests, so this holds only as long as these cases run before
  // the test that does send.
  expect(registra).not.toHaveBeenCalled()
})

test('without an address nobody registers; the cloud gets it with its place, and says what it refuses', async () => {
  // Address and phone number are both missing. Both fields must show an error after a single
  // press.
  const first = await send({ Telefono: '' }, false)
  expect(first.messages).toEqual([expect.stringContaining('Verificare i dati')])
  const errors = (): unknown[] =>
    [first.form.IndirizzoGeo, first.form.Telefono].map(({ item }) => item.field.errorText)
  await vi.waitFor(() => expect(errors()).toEqual(Array(2).fill('Campo obbligatorio')), PATIENCE)
  // Taking the address clears the error at that field and leaves the one at the phone number.
  first.screen.onBack(first.screen, { objIndirizzo })
  await vi.waitFor(() => expect(errors()).toEqual(['', 'Campo obbligatorio']), PATIENCE)
  await first.screen.close()
  const { messages, form, screen } = await send({})
  expect(messages).toEqual(['Verificare'])
  // The password arrives trimmed, the province under the column PV, and the place with its
  // coordinates.
  expect(registra.mock.lastCall?.[1]).toMatchObject({
    Pwd: 'Pomodoro1!',
    Civico: 'SN',
    PV: 'BC',
    Latitudine: 44.5,
  })
  await vi.waitFor(() => expect(form.Username.item.field.errorText).toBe('Username già in uso'), PATIENCE)
  await screen.close()
})

test('what is typed is there again in a page that was loaded anew, passwords aren’t; who leaves begins anew', async () => {
  // Left open on purpose. Closing it would drop the kept texts, whereas a page that is loaded anew
  // never gets to close its screen.
  const before = await open()
  before.onBack(before, { objIndirizzo })
  // A semicolon, a percent sign and a letter beyond ASCII would be damaged in a cookie without
  // proper encoding.
  type(before, { Nome: 'Zoë; 100%', Pwd: FORM.Pwd })
  const texts = ({ page }: Registrazione): unknown[] => {
    const { Nome, Pwd, IndirizzoGeo } = page.content.form
    return [Nome, Pwd, IndirizzoGeo].map(({ item }) => item.field.value ?? '')
  }
  expect(JSON.stringify(session.cookies)).not.toContain('Pomodoro')
  const reloaded = await open()
  await vi.waitFor(
    () => expect(texts(reloaded)).toEqual(['Zoë; 100%', '', 'Via Dante, 00010, Borgochiaro (BC)']),
    PATIENCE,
  )
  await reloaded.close()
  // After a regular close the cookie entry itself is gone, not merely emptied.
  expect(session.cookies).not.toHaveProperty('vykTyped')
})
