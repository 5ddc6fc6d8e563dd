// What customers change of themselves reaches the cloud, or is forgotten.

import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { openAppCloud } from '../../../test/support/appCloud'
import type { AppCloud } from '../../../test/support/appCloud'
import { installTown } from '../../../test/support/borgochiaro'
import { signIn, TOWN_LAUNCHER } from '../../../test/support/customers'
import { Cliente } from '../../data/accounts/cliente'
import { Indirizzo } from '../../data/accounts/indirizzo'
import { Appl } from '../../data/tenants/appl'
import { signOut } from '../../session/identity'
import { speak } from '../../session/language'
import { Main } from '../navigation/main'
import { MieiDatiCli } from './profiles'

/**
 * All tests here share this one cloud, so what the first test saves is still stored when the next
 * ones sign in.
 */
let cloud: AppCloud

beforeAll(async () => {
  cloud = await openAppCloud({
    install: installTown,
    // createView looks the screen up by this name, so the class has to be registered under it.
    register: ({ classes }) => classes.register('MieiDatiCli', MieiDatiCli),
  })
})
afterAll(() => cloud.close())

// Runs through one form in turn: an address that is taken and then dropped by going back, two
// refusals for missing data, a save without a connection, and at last a save that succeeds.
test('a customer changes his profile; what he leaves unsaved is forgotten', async () => {
  const { phone } = await signIn(cloud)
  phone.appAttiva = await Appl.loadByKey(phone, { IDLauncher: TOWN_LAUNCHER })
  const cliente = [...(await Cliente.loadCollection(phone, {}))][0]!
  // The screen edits this very object, so what the test writes to `cliente` stands for what a
  // customer types.
  phone.cliente = cliente
  // With this replacement the back button doesn't close the screen, and the test can go on using
  // the same form afterwards.
  vi.spyOn(Main, 'pop').mockImplementation(() => undefined)
  // Resolves at once, as if the message had been dismissed. Otherwise a save that shows an alert
  // would wait for a press.
  const popup = vi.spyOn(phone, 'popup').mockResolvedValue(0)
  const screen = phone.createView('MieiDatiCli', {}).show() as MieiDatiCli
  const { header, content } = screen.page
  const { IndirizzoGeo: before, Cognome } = cliente
  const objIndirizzo = new Indirizzo(phone, {
    Completo: 'Via Dante 5, 00010, Borgochiaro (BC)',
    Indirizzo: 'Via Dante',
    Civico: '5',
    Cap: '00010',
    Citta: 'Borgochiaro',
    Provincia: 'BC',
    Latitudine: 44.5,
    Longitudine: 10.5,
  })
  // Presses the button and returns the alerts of this press alone: earlier calls are cleared
  // first, and popups of another type are left out.
  const save = async () => {
    popup.mockClear()
    await content.bntSalva.onClick!({}, content.bntSalva)
    return popup.mock.calls.flatMap(([options]) => (options.type === 'alert' ? [options.message] : []))
  }
  // Asks the database itself, so that the checks don't rest on the record in memory, which holds
  // unsaved values too.
  const stored = async () => {
    const sql = `select "Indirizzo", "Civico", "Cognome", u."IDLingua" from "Cliente" c
                   join "Utente" u on u."IDCodice" = c."Codice" where u."Username" = 'ada'`
    return (await cloud.sql.query(sql)).rows[0]
  }

  // Stands for the return from the map, which hands the chosen address to onBack.
  screen.onBack(screen, { objIndirizzo })
  expect(cliente.IndirizzoGeo).toBe('Via Dante 5, 00010, Borgochiaro (BC)')
  header.navbar.handleEvent({ id: 'onBackButton', content: {} })
  // The address is the old one again, while the user name is still there: going back restores the
  // record and doesn't empty it.
  expect([cliente.IndirizzoGeo, cliente.Username]).toEqual([before, 'ada'])

  const { Cognome: surname, Telefono: phoneNumber } = content.form
  const led = [surname, phoneNumber].map(({ item }) => vi.spyOn(item.field, 'focus'))
  // The counts add up over the whole test. [1, 0] and then [1, 1] means that the second save led
  // to the phone number and not again to the surname.
  const timesLed = (): number[] => led.map(({ mock }) => mock.calls.length)
  // Two faults at once, an empty surname and a phone number of one space. One message is expected,
  // and the focus goes to the surname.
  Object.assign(cliente, { Cognome: '', Telefono: ' ' })
  expect(await save()).toEqual([expect.stringContaining('Verificare i dati inseriti')])
  expect(timesLed()).toEqual([1, 0])
  cliente.Cognome = 'Verdi'
  expect(await save()).toEqual(['Inserire il numero di telefono'])
  expect(timesLed()).toEqual([1, 1])
  expect(await stored()).toMatchObject({ Cognome })

  Object.assign(cliente, { Telefono: '333', IDLingua: 'ENG' })
  // Fails just once, so the later save reaches the cloud. Surname, phone number and language
  // aren't entered again before it, which shows that a failed save keeps them in the record.
  vi.spyOn(cliente, 'save').mockResolvedValueOnce(false)
  const isConnected = vi.spyOn(phone.sync!, 'isConnected').mockReturnValue(false)
  expect(await save()).toEqual(['Connessione non disponibile...'])
  isConnected.mockRestore()

  // Going back dropped the address earlier, so it has to be taken once more before it can be
  // saved.
  screen.onBack(screen, { objIndirizzo })
  expect(await save()).toEqual(['Salvataggio eseguito'])
  expect(await stored()).toEqual({
    Indirizzo: 'Via Dante',
    Civico: '5',
    Cognome: 'Verdi',
    IDLingua: 'ENG',
  })
  // Saving the profile also changes the language of the signed-in user, not just the column of the
  // customer.
  expect(phone.utente!.IDLinguaApp).toBe('ENG')
})

test('what is on its way to the cloud stays when its user goes back or signs out meanwhile, and in the form that he opens again', async () => {
  const { phone } = await signIn(cloud)
  phone.appAttiva = await Appl.loadByKey(phone, { IDLauncher: TOWN_LAUNCHER })
  const cliente = [...(await Cliente.loadCollection(phone, {}))][0]!
  phone.cliente = cliente
  vi.spyOn(Main, 'pop').mockImplementation(() => undefined)
  const leave = vi.spyOn(Main, 'leave').mockImplementation(() => undefined)
  vi.spyOn(phone, 'popup').mockResolvedValue(0)
  const screen = phone.createView('MieiDatiCli', {}).show() as MieiDatiCli
  const { header, content } = screen.page
  cliente.Telefono = '0521 7'
  // Not awaited on purpose: the save is still pending while the back button is pressed and the
  // screen closes.
  const saved = content.bntSalva.onClick!({}, content.bntSalva)
  header.navbar.handleEvent({ id: 'onBackButton', content: {} })
  await screen.close()
  expect(cliente.Telefono).toBe('0521 7')
  // A second form on the same record, opened before the first save has ended.
  phone.createView('MieiDatiCli', {}).show()
  await Promise.all([saved, signOut(phone)])
  expect([cliente.Telefono, cliente.isModified()]).toEqual(['0521 7', false])
  // The save began in a form that is closed by now. It must not close the second form, in which
  // the customer may be writing.
  expect(leave).not.toHaveBeenCalled()
})

test('open screens follow the language of whoever uses the app', async () => {
  const { phone } = await signIn(cloud)
  phone.appAttiva = await Appl.loadByKey(phone, { IDLauncher: TOWN_LAUNCHER })
  phone.cliente = [...(await Cliente.loadCollection(phone, {}))][0]!
  const { header, content } = (phone.createView('MieiDatiCli', {}).show() as MieiDatiCli).page
  const { Nome, Telefono, Genere } = content.form
  // Reads the texts anew at each call: title, caption, button, field title and choices, and the
  // language noted in the head of the page, which is undefined until one has been set.
  const said = (): unknown[] => [
    header.navbar.title.innerText,
    Nome.caption.innerText,
    content.bntSalva.label,
    Telefono.item.field.title,
    Genere.item.field.list?.map(({ n }) => n).join(),
    phone.head.getList().find(({ headType }) => headType === 'html')?.lang,
  ]
  const italian = ['I miei dati', 'Nome *', 'Salva', 'Telefono *', 'Maschio,Femmina,Altro']
  expect(said()).toEqual([...italian, undefined])
  speak(phone, 'ENG')
  // Polled, because the English texts needn't be in place at the moment when `speak` returns.
  await expect
    .poll(said)
    .toEqual(['My details', 'First name *', 'Save', 'Phone *', 'Male,Female,Other', 'en'])
  // What the app itself has written since doesn't change.
  Nome.caption.innerText = 'Ada'
  await signOut(phone)
  // Entry 1 is the caption that the test wrote itself. It stays "Ada" while the other texts return
  // to Italian, and the head now says "it".
  expect(said()).toEqual(italian.with(1, 'Ada').concat('it'))
})
