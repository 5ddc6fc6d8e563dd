// A customer finds a coupon, orders with it, and goes on. The list of coupons stays open below all that, and must not
// disturb it.

import pg from 'pg'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { LAUNCHER } from '../../app/served/town/tenant'
import { installTown, PASSWORDS } from '../support/borgochiaro'
import { openChromium } from '../support/engines/chromium'
import { signIn } from '../support/engines/signIn'
import { chooseTomorrow } from '../support/engines/tomorrow'
import { visit } from '../support/engines/visitor'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'

/**
 * Both runs use the same host and the same database, so the second one meets the order that the
 * first has left.
 */
let server: TestHost

beforeAll(async () => {
  server = await startTestHost({
    app: 'app',
    workers: 1,
    install: installTown,
    environment: { LAUNCHER_ID: LAUNCHER },
  })
  // The host has installed the town by now, so there are coupons to delete. Only VENERDI may stay,
  // the one that the test types later.
  const sql = new pg.Client(server.database.url)
  await sql.connect()
  // So that there is one button "usa ora".
  await sql.query(`delete from "Coupon" where "CodeCoupon" <> 'VENERDI'`)
  await sql.end()
})
afterAll(() => server.stop())

test.each([
  ['in the phone’s page', '/'],
  ['on the cloud', '/BE'],
])(
  'a customer orders from the list of coupons: the app runs %s',
  { timeout: 300_000 },
  async (_place, path) => {
    // Each run opens its own browser page, so both begin as a customer who isn't signed in.
    const page = await openChromium({ width: 390, height: 844, isPhone: true })
    onTestFinished(() => page.close())
    const visitor = visit(page)
    // One after the other, never at once: most of these things appear only after the tap before
    // them.
    const tapAll = async (...things: string[]): Promise<void> => {
      for (const what of things) await visitor.tap(what)
    }
    await page.go(server.origin + path)
    await tapAll('Chiudi', '[aria-label=Menu]', 'Coupon', 'USA ORA')
    await visitor.tap('Pizze classiche')
    await visitor.reads('Vegetariana')
    await tapAll('[title="Aggiungi al carrello"]', 'Vai al Carrello')
    await tapAll('[title="Uno in più"]', '[title="Uno in più"]')
    // Both taps on the plus must have counted before the total reads this. Waiting for it keeps
    // the next steps from working on an older cart.
    await visitor.reads('€ 25,50')
    await tapAll('Tipo ordine', 'Ritiro al negozio', 'Metodo pagamento', 'Contanti')
    await chooseTomorrow(visitor)
    // The first attempt to send the order leads to the sign-in. The cart and the choices made so
    // far have to survive it.
    await tapAll('Fascia oraria', '[role=radio]', 'Invia ordine')
    await signIn(visitor, 'ada', PASSWORDS.ada)
    await visitor.type('[title^=Coupon]', 'VENERDI')
    await visitor.tap('Applica')
    // Until the cart has its new price, it takes no other tap.
    await visitor.reads('21,67')
    // Now that the customer is known, the same button sends the order, after a question.
    await tapAll('Invia ordine', 'Ok')
    await visitor.reads('inviato con successo')
    await visitor.tap('Ok')
    // The finished order has to keep the reduced price. Between number and currency sign stands a
    // no-break space, which an ordinary one wouldn't match.
    expect(await visitor.reads('Ordine completato')).toContain('21,67\u00a0€')
    await visitor.tap('Ok')
    await visitor.reads('Vedi tutto')
  },
)
