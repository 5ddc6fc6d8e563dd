// The town's app on a phone: in the launcher, from the phone's own files, with its cloud at another site.

import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Browser } from 'playwright-core'
import { afterAll, beforeAll, test } from 'vitest'
import { drawPublisherKey } from '../../tools/phone/appPackage'
import { buildAll, publicFolder } from '../../tools/build/build'
import { writePhonePages } from '../../tools/phone/phoneProjects'
import { startStandIns } from '../../tools/standIns/start'
import type { RunningStandIns } from '../../tools/standIns/start'
import { LAUNCHER } from '../../app/served/town/tenant'
import { installTown, PASSWORDS } from '../support/borgochiaro'
import { launchBrowser } from '../support/browser'
import type { EnginePage } from '../support/engines/engine'
import { chooseTomorrow } from '../support/engines/tomorrow'
import { visit } from '../support/engines/visitor'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'
import { serveFolder } from '../support/launcherPages'
import { playPhone } from '../support/playedPhone'
import type { PlayedPhone } from '../support/playedPhone'

let folder: string
let standIns: RunningStandIns
let cloud: TestHost
let own: Awaited<ReturnType<typeof serveFolder>>
let browser: Browser
let phone: PlayedPhone

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'launcher-'))
  standIns = await startStandIns(folder)
  cloud = await startTestHost({
    app: 'app',
    workers: 1,
    install: installTown,
    environment: { ...standIns.environment, LAUNCHER_ID: LAUNCHER },
    addresses: standIns.addresses,
  })
  // The build gets the same launcher id as the cloud's setting LAUNCHER_ID, so both speak of one
  // town.
  const built = { folder: join(folder, 'dist'), launcher: { id: LAUNCHER, key: drawPublisherKey() } }
  await buildAll(built)
  // This has to follow both the build, whose public folder it reads, and the start of the cloud,
  // whose origin is known only then.
  await writePhonePages(join(folder, 'www'), { publicFolder: publicFolder(built), server: cloud.origin })
  own = await serveFolder(join(folder, 'www'))
  browser = await launchBrowser()
  phone = await playPhone(browser, `${own.origin}/`)
})
afterAll(async () => {
  await browser.close()
  await own.close()
  await cloud.stop()
  await standIns.stop()
  await rm(folder, { recursive: true })
})

/** The app fills the screen, so its places are those of the launcher's page. */
const screen: EnginePage = {
  go: () => phone.restart(),
  // The app is asked for at each call and not held, so that work after a restart doesn't go to
  // what ran before it.
  run: async (work: (input: never) => unknown, input?: unknown) =>
    (await phone.app()).evaluate(work as (input: unknown) => never, input),
  tap: (x, y) => phone.page.touchscreen.tap(x, y),
  type: (text) => phone.page.keyboard.type(text),
  picture: () => phone.page.screenshot(),
  close: () => phone.close(),
}

test('a customer signs in on a phone, leaves the app and comes back, and is known at the next start', async () => {
  const visitor = visit(screen)
  for (const what of ['Chiudi', '[title=Account]']) await visitor.tap(what)
  await visitor.type('[autocomplete=username]', 'ada')
  await visitor.type('[autocomplete=current-password]', PASSWORDS.ada)
  await visitor.tap('Accedi')
  await visitor.reads('Attività in evidenza')
  // Nothing happens between the two events. The taps that follow show that the app still answers
  // after them.
  await phone.fire('App', 'pause')
  await phone.fire('App', 'resume')

  await visitor.tap('Vedi tutto')
  await visitor.reads('Da Gino')
  await phone.fire('App', 'backButton')
  await visitor.reads('Attività in evidenza')

  await phone.restart()
  for (const what of ['Chiudi', '[title=Account]']) await visitor.tap(what)
  // No password was typed since the restart, so the customer's orders can only show if the phone
  // has kept who she is.
  await visitor.reads('I miei ordini')
})

test('she orders from the phone and pays by card', async () => {
  const visitor = visit(screen)
  // The first test ended on the account's page. One step back leads to the home screen, where
  // 'Vedi tutto' is.
  await phone.fire('App', 'backButton')
  for (const what of ['Vedi tutto', 'Da Gino', 'Pizze classiche', '[title="Aggiungi al carrello"]'])
    await visitor.tap(what)
  for (const what of ['Vai al Carrello', '[title="Uno in più"]']) await visitor.tap(what)
  for (const what of ['Tipo ordine', 'Ritiro al negozio', 'Metodo pagamento', 'Carta di credito'])
    await visitor.tap(what)
  await chooseTomorrow(visitor)
  for (const what of ['Fascia oraria', '[role=radio]', 'Invia ordine']) await visitor.tap(what)
  await visitor.tap('Ok')
  await visitor.type('.stripe-cardNumber', '4242424242424242')
  // The field takes month and year, so 1299 is December of the year 99.
  await visitor.type('.stripe-cardExpiry', '1299')
  await visitor.type('.stripe-cardCvc', '123')
  await visitor.tap('Conferma')
  await visitor.reads('inviato con successo')
})
