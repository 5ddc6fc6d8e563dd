// `npx tsx test/supper/run.ts [seed] [orders] [storm]`: people order supper through the page, and all sums are compared to
// the cent. In a storm their connections break, processes of the cloud die, and they themselves reload, go back and tap twice.

import { setTimeout as delay } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { formatNumToLocal } from '../../app/library/numbers'
import { judge } from '../storm/judge'
import type { Placed } from '../storm/judge'
import { randomNumbers } from '../support/randomNumbers'
import { orderSupper } from './customer'
import type { Plan, Supper } from './customer'
import { planSuppers } from './plans'
import { openTown } from './town'
import type { SupperTown } from './town'

const AT_ONCE = Number(process.env.PHONES ?? 4)
/**
 * In milliseconds. Bounds both the repeated judging at the end and the wait for the mails of each
 * order.
 */
const SETTLED = 60_000

/**
 * An argument that isn't given leaves its place empty, and the default applies. One that isn't a
 * number becomes NaN and gets no default. The storm is the third argument, so it needs the first
 * two.
 */
const [seed = Date.now() % 100_000, count = 50] = process.argv.slice(2, 4).map(Number)
const isStormy = process.argv[4] === 'storm'
console.log(`Seed ${seed}, ${count} orders${isStormy ? ' in a storm' : ''}`)
/**
 * All plans are drawn before anybody is served, so the seed settles them. The blows of a storm
 * draw from the same numbers while customers run side by side, so their order depends on timing.
 */
const random = randomNumbers(seed)
const town = await openTown()
const faults: string[] = []
const placed: Placed[] = []
const kills: Date[] = []
const plans = await planSuppers(town.sql, count, random)
/**
 * A list of its own, since serving empties it.
 */
const waiting = [...plans]
await Promise.all(Array.from({ length: AT_ONCE }, servePeople))
let verdict = await judgeAll()
const latest = performance.now() + SETTLED
// What the cloud still has to finish may look like a fault at first. Each round replaces the
// verdict, and only the last one is added to the faults.
while (verdict.faults.length > 0 && performance.now() < latest) {
  await delay(1000)
  verdict = await judgeAll()
}
faults.push(...verdict.faults)
console.log(verdict.notes)
for (const fault of faults) console.error(fault)
await town.close()
process.exit(faults.length > 0 ? 1 : 0)

/**
 * Runs AT_ONCE times side by side, each with one customer at a time on a new phone. A supper that
 * fails becomes a fault, and the next customer is served all the same.
 */
async function servePeople(): Promise<void> {
  for (const plan of takeFrom(waiting)) {
    const page = await town.openPhone()
    page.on('pageerror', (error) => faults.push(`${plan.username}: ${String(error)}`))
    const storm = new AbortController()
    const blowing = isStormy ? blow(page, storm.signal) : undefined
    try {
      const supper = await orderSupper(page, plan)
      placed.push(await compare(town, plan, supper, faults))
    } catch (error) {
      faults.push(String(error))
      await page.screenshot({ path: `/tmp/supper-${plan.username}.png` }).catch(() => undefined)
    }
    // The storm has to be over before the context closes, or a blow would meet a closed page. It
    // notices the abort only after its current pause, which can take up to three seconds.
    storm.abort()
    await blowing
    await page.context().close()
  }
}

/** Each customer of the line is served once, by whoever is free. */
function* takeFrom(line: Plan[]): Generator<Plan> {
  // Nothing is awaited between the look at the length and the shift, so two servers can't take the
  // same plan.
  while (line.length > 0) yield line.shift()!
}

function judgeAll(): ReturnType<typeof judge> {
  const { sql, standIns, outbox } = town
  return judge({ sql, cards: standIns.cards, messages: outbox.all, kills, placed })
}

/**
 * header and parts hold four amounts in euros: goods, coupon, delivery and total. compare relies
 * on this order.
 */
interface Stored {
  Codice: string
  Numero: string
  header: number[]
  parts: number[]
  lines: number
  count: number
  products: { name: string; price: number; options: string }[]
}

/** Screen, rows and mails. The judge compares what was charged. */
async function compare(
  { sql, outbox }: SupperTown,
  { username, card, products }: Plan,
  { sums, lines, summary, told }: Supper,
  wrong: string[],
): Promise<Placed> {
  // The cast to float[] makes the driver return numbers, where it would give numeric values as
  // text. The amounts are still euros; rounded turns them into cents.
  const cents = (columns: string): string => `array[${columns}]::float[]`
  const { rows } = await sql.query<Stored>(
    `select o."Codice", o."Numero", ${cents('o."Importo", o."ImportoCoupon", o."CostoConsegna", o."Totale"')} header,
            ${cents('n."Importo", n."ImportoCoupon", n."CostoConsegna", n."Totale"')} parts,
            (select sum(d."Totale")::float from "OrdineDettaglio" d where d."IDOrdine" = o."Codice") lines,
            (select count(*)::int from "OrdineDettaglio" d where d."IDOrdine" = o."Codice") count,
            (select json_agg(json_build_object('name', d."NomeProdotto", 'price', round(d."Prezzo" * 100), 'options', coalesce(d."DescOpzioni", '')))
               from "OrdineDettaglio" d where d."IDOrdine" = o."Codice") products
       from "Ordine" o join "OrdineNegozio" n on n."IDOrdine" = o."Codice"
       join "Utente" u on u."Codice" = o."IDUtente" where u."Username" = $1`,
    [username],
  )
  // No row means that the order was lost, several that it was sent more than once or has several
  // parts. The error ends up among the faults, and the judge doesn't get this order.
  const [order] = rows
  if (!order || rows.length !== 1)
    throw new Error(`${username} has ${rows.length} orders, told ${told.join(' | ')}`)
  // Rounding removes the noise of floats: 19.99 * 100 is 1998.9999999999998 and becomes 1999. A
  // null amount counts as 0.
  const rounded = (amounts: readonly number[]): string =>
    amounts.map((amount) => Math.round(amount * 100)).join()
  // The sums of the page are in cents already. They are put in the order of the stored columns,
  // and a row that isn't shown counts as 0: 12,00 with 2,50 for delivery and no discount gives
  // "1200,0,250,1450".
  const shown = (from: Supper['sums']): string =>
    ['Subtotale', 'Sconto', 'Costi di consegna', 'Totale ordine'].map((name) => from[name] ?? 0).join()
  const stored = rounded(order.header)
  const [Importo, , , Totale] = order.header as [number, number, number, number]
  const all = {
    // Somebody else has sent it in a storm, maybe before he had looked.
    checkout: isStormy ? stored : shown(sums),
    summary: shown(summary),
    part: rounded(order.parts),
  }
  for (const [name, found] of Object.entries(all))
    if (found !== stored) wrong.push(`${username}, ${name}: ${found}, stored ${stored}`)
  if (rounded([order.lines]) !== rounded([Importo]))
    wrong.push(`${username}: lines ${order.lines}, ${Importo}`)
  if (!isStormy && order.count !== lines) wrong.push(`${username}: ${order.count} lines of ${lines}`)
  for (const { name, price, options } of products) {
    // Both prices are in cents and for one piece with its options, so a line with the right name
    // but another price doesn't match.
    const found = order.products.find((product) => product.name === name && product.price === price)
    // The kitchen reads them there.
    const isTold = options.every((option) => found?.options.includes(`${option.group}: ${option.name}`))
    if (!isTold) wrong.push(`${username}: ${name} for ${price} is ${JSON.stringify(order.products)}`)
  }
  const until = performance.now() + SETTLED
  // The space after the number keeps #12 from matching #123.
  const mails = () =>
    outbox.all.filter((mail) => mail.kind === 'mail' && mail.subject.includes(`#${order.Numero} `))
  while (mails().length < 2 && performance.now() < until) await delay(200)
  for (const mail of mails())
    if (!JSON.stringify(mail).includes(formatNumToLocal(Totale, true)))
      wrong.push(`${username}: a mail doesn't name ${Totale}`)
  return { Codice: order.Codice, Numero: order.Numero, Totale, isCarta: Boolean(card), righe: order.count }
}

/** What befalls a customer at the checkout, about every other second. */
async function blow(page: Page, signal: AbortSignal): Promise<void> {
  // tapTwice stands here two times, so it is drawn twice as often as each of the others.
  const blows = [
    () => town.relay.cut(() => random() < 0.5),
    () => page.reload(),
    async () => {
      await page.goBack()
      // He has left the app, and comes back.
      if (page.url() === 'about:blank') await page.goForward()
    },
    () => tapTwice(page),
    () => tapTwice(page),
    async () => {
      // Asked anew for each kill, as earlier ones have changed the list. The time is noted before
      // the signal, so that it isn't later than the death.
      const processes = await town.server.processes()
      kills.push(new Date())
      process.kill(processes[Math.floor(random() * processes.length)]!, 'SIGKILL')
    },
  ]
  // After five blows the customer is left in peace for the rest of his time.
  let left = 5
  while (!signal.aborted && left > 0) {
    await delay(500 + random() * 2500)
    // The count doesn't wait for the button, and it fails while the page is loading, which is
    // taken as not being at the checkout. Such a round uses up no blow.
    const isThere = await page
      .getByText('Invia ordine')
      .count()
      .catch(() => 0)
    if (!isThere || signal.aborted) continue
    left--
    // A blow may fail because the page is just changing. That is no fault of the order, and the
    // storm goes on.
    await Promise.resolve(blows[Math.floor(random() * blows.length)]!()).catch(() => undefined)
  }
}

async function tapTwice(page: Page): Promise<void> {
  // Without such a button the wait of a second ends in an error, which blow swallows.
  const button = page.locator('button:has-text("Invia ordine"):visible, .alert-button:visible').last()
  const place = await button.boundingBox({ timeout: 1000 })
  if (!place) return
  const [x, y] = [place.x + place.width / 2, place.y + place.height / 2]
  // Both taps go to the same point without waiting for each other. A tap on the button itself
  // would first check that it is still there, while here the second hits whatever has taken its
  // place.
  await Promise.all([page.touchscreen.tap(x, y), page.touchscreen.tap(x, y)])
}
