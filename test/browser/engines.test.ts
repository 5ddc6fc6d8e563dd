// The main road of a customer and a merchant in the engines of all browsers that people have.

import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import pg from 'pg'
import { afterAll, beforeAll, describe, test } from 'vitest'
import { startStandIns } from '../../tools/standIns/start'
import type { RunningStandIns } from '../../tools/standIns/start'
import { LAUNCHER } from '../../app/served/town/tenant'
import { installTown, PASSWORDS } from '../support/borgochiaro'
import { addCustomers } from '../support/customers'
import type { EnginePage } from '../support/engines/engine'
import { ENGINES } from '../support/engines/engines'
import { signIn } from '../support/engines/signIn'
import { chooseTomorrow } from '../support/engines/tomorrow'
import { visit } from '../support/engines/visitor'
import type { Visitor } from '../support/engines/visitor'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'

/** Milliseconds. On a busy machine the visitors wait longer, and each of them says what he has waited for. */
const LONGEST = 900_000
const PHONE = { width: 390, height: 844, isPhone: true }

let folder: string
let standIns: RunningStandIns
let server: TestHost
let sql: pg.Client
/** A user name for each engine. */
let customers: Map<string, string>

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'engines-'))
  standIns = await startStandIns(folder)
  server = await startTestHost({
    app: 'app',
    workers: 1,
    install: installTown,
    environment: { ...standIns.environment, LAUNCHER_ID: LAUNCHER },
    addresses: standIns.addresses,
  })
  sql = new pg.Client(server.database.url)
  await sql.connect()
  const names = await addCustomers(sql, Object.keys(ENGINES).length)
  customers = new Map(Object.keys(ENGINES).map((engine, at) => [engine, names[at]!]))
  // So that the merchant finds their orders.
  for (const [engine, name] of customers)
    await sql.query(
      'update "Cliente" set "Nome" = $1 where "Codice" = (select "IDCodice" from "Utente" where "Username" = $2)',
      [engine, name],
    )
})
afterAll(async () => {
  await sql.end()
  await server.stop()
  await standIns.stop()
  await rm(folder, { recursive: true })
})

test.concurrent.for(Object.entries(ENGINES))(
  '%s: a customer orders and pays by card, and the merchant takes the order',
  { timeout: LONGEST },
  async ([engine, open], { expect, onTestFinished }) => {
    const customer = customers.get(engine)!
    const page = await open(PHONE)
    onTestFinished(() => page.close())
    const visitor = visit(page)
    await start(page, visitor)
    for (const what of ['Vedi tutto', 'Da Gino', 'Pizze classiche']) await visitor.tap(what)
    // He takes the last one, and the list may still be on its way.
    await visitor.reads('Vegetariana')
    for (const what of ['[title="Aggiungi al carrello"]', 'Vai al Carrello']) await visitor.tap(what)
    await visitor.tap('[title="Uno in più"]')
    await visitor.reads('€ 17,00')
    for (const what of ['Tipo ordine', 'Ritiro al negozio', 'Metodo pagamento', 'Carta di credito'])
      await visitor.tap(what)
    await chooseTomorrow(visitor)
    for (const what of ['Fascia oraria', '[role=radio]', 'Invia ordine']) await visitor.tap(what)
    await signIn(visitor, customer, PASSWORDS.ada)
    for (const what of ['Invia ordine', 'Ok']) await visitor.tap(what)
    await visitor.type('.stripe-cardNumber', '4242424242424242')
    await visitor.type('.stripe-cardExpiry', '1299')
    await visitor.type('.stripe-cardCvc', '123')
    await visitor.tap('Conferma')
    await visitor.reads('inviato con successo')
    await visitor.tap('Ok')
    expect(await visitor.reads('Ordine completato')).toContain('17,00\u00a0€')

    // Safari empties the storage after a week without a visit, and she is still known.
    await page.go(`${server.origin}/client/ionic/md.css`)
    await page.run(() => localStorage.clear())
    await start(page, visitor)
    for (const what of ['[title=Account]', 'Logout', 'Ok', '[title=Account]']) await visitor.tap(what)
    await signIn(visitor, 'gino', PASSWORDS.gino)
    for (const what of ['Ordini ricevuti', `${engine} Neri`, 'Inizia la preparazione'])
      await visitor.tap(what)
    expect(await visitor.reads('In lavorazione')).toContain('Pagato con carta: € 17,00')
  },
)

// Of its own, so that no more browsers run at the same time than there are engines.
describe('what browsers allow only as part of a tap', () => {
  test.concurrent.for(Object.entries(ENGINES))(
    '%s: a tap copies a coupon, and opens the mail program',
    { timeout: LONGEST },
    async ([, open], { expect, onTestFinished }) => {
      const page = await open(PHONE)
      onTestFinished(() => page.close())
      const visitor = visit(page)
      await start(page, visitor)
      await page.run(noteAnswers)
      for (const what of ['[aria-label=Menu]', 'Contatti', 'info@']) await visitor.tap(what)
      await expect.poll(() => page.run(() => document.body.dataset.opened)).toBe('_self')
      for (const what of ['.back-button', '[aria-label=Menu]', 'Coupon']) await visitor.tap(what)
      const use = async (): Promise<Copy> => {
        await visitor.reads('FIORI10')
        await visitor.tap('USA ORA')
        const noted = (): Promise<string> => page.run(() => document.body.dataset.copy ?? '')
        await expect.poll(noted).not.toBe('')
        return JSON.parse(await noted()) as Copy
      }
      let copy = await use()
      // A starved machine comes to it too late. Then the app shows the code, and people can tap again.
      while (copy.refusal && copy.delay > IN_TIME) {
        expect(copy.shown).toBe('FIORI10')
        await page.run(() => delete document.body.dataset.copy)
        // The shop of the coupon opens.
        await expect.poll(() => visitor.reads('Fioreria Conti')).not.toContain('USA ORA')
        await visitor.tap('.back-button')
        copy = await use()
      }
      expect(copy).toMatchObject({ text: 'FIORI10', refusal: '' })
    },
  )
})

/** Safari allows copying for a second after a tap. The app needs much less. */
const IN_TIME = 500

/** What the app has copied, and what the browser has answered. */
interface Copy {
  readonly text: string
  /** Milliseconds after the tap. */
  readonly delay: number
  readonly refusal: string
  /** What the app gives people to copy by hand. */
  readonly shown: string
}

/** Notes in the page what the browser answers to the app. */
function noteAnswers(): void {
  const { clipboard } = navigator
  const copy = clipboard.writeText.bind(clipboard)
  let [tapped, shown] = [0, '']
  window.addEventListener('click', ({ timeStamp }) => (tapped = timeStamp), true)
  window.prompt = (_question, text = '') => {
    shown = text
    return null
  }
  clipboard.writeText = async (text) => {
    const delay = performance.now() - tapped
    const note = (refusal: string): void => {
      document.body.dataset.copy = JSON.stringify({ text, delay, refusal, shown })
    }
    try {
      await copy(text)
      note('')
    } catch (error) {
      // The app answers the refusal first.
      setTimeout(() => note(String(error)))
      throw error
    }
  }
  // These browsers have no mail program. They always let a page open one in its own place.
  window.open = (_address, target) => {
    document.body.dataset.opened = target
    return window
  }
}

async function start(page: EnginePage, visitor: Visitor): Promise<void> {
  await page.go(server.origin)
  // The offer.
  await visitor.tap('Chiudi')
}
