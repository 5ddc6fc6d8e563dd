// A customer who orders supper through the page. He looks at what is shown and does the next thing that leads to his order,
// so that he goes on wherever a reload, a lost connection or a step back has left him.

import type { Page } from 'playwright-core'
import { escapeRegExp } from '../../common/texts'

export interface Plan {
  readonly username: string
  readonly password: string
  /** Has no login yet, and registers when the checkout asks for one. */
  readonly isNew: boolean
  readonly shop: string
  readonly products: readonly PlannedProduct[]
  readonly delivery: 'Domicilio' | 'take away'
  /** Of a card; cash without one. */
  readonly card?: string | undefined
  readonly coupon?: string | undefined
}

export interface PlannedProduct {
  readonly category: string
  readonly name: string
  /** Of one piece with its options, in cents. */
  readonly price: number
  readonly options: readonly PlannedOption[]
}

export interface PlannedOption {
  readonly group: string
  readonly name: string
  readonly quantity: number
}

export interface Supper {
  /** What the checkout showed when the customer confirmed the order, in cents. */
  readonly sums: Sums
  /** Lines of the cart at that time. */
  readonly lines: number
  /** What the summary shows. */
  readonly summary: Sums
  /** All that the customer was told, in order. */
  readonly told: readonly string[]
}

export type Sums = Readonly<Record<string, number>>

interface Sight {
  /** Text of the dialog on top. */
  readonly dialog: string
  /** The wheels of a date. */
  readonly hasPicker: boolean
  readonly isCovered: boolean
  readonly title: string
  readonly text: string
}

const PATIENCE = 240_000
/** A tap that comes sooner after the last one may be held for an impatient one. */
const PAUSE = 260
/** Sooner after a scroll, a tap only stops it. */
const AFTER_SCROLL = 300
const TOP = 'ion-page:visible'
const PLACED = 'inviato con successo'
/** The page of a product with options ends with this button. */
const IN_PARTS = /Aggiungi al tuo ordine\s*$/

/** The day of the next order, when today has no hours left. */
const tomorrow = (): string => String(new Date(Date.now() + 86_400_000).getDate()).padStart(2, '0')

export async function orderSupper(page: Page, plan: Plan): Promise<Supper> {
  const told: string[] = []
  const added = new Set<string>()
  let wanted = ''
  let sums: Sums = {}
  let lines = 0
  let isCouponTyped = false
  let [isKnown, hasLogin] = [false, !plan.isNew]
  let hasHours = true
  const latest = performance.now() + PATIENCE
  const top = (selector: string) => page.locator(TOP).last().locator(selector).filter({ visible: true })
  const tap = async (selector: string): Promise<void> => {
    const target = top(selector).first()
    await target.scrollIntoViewIfNeeded({ timeout: 2000 })
    await page.waitForTimeout(AFTER_SCROLL)
    await target.tap({ timeout: 2000 })
  }
  const answer = async (name: string): Promise<void> => {
    const button = page.locator('.alert-button:visible', { hasText: name }).last()
    const dialog = await button.elementHandle({ timeout: 2000 })
    await button.tap({ timeout: 2000 })
    // Otherwise he would take it for the next one while it goes.
    await dialog?.waitForElementState('hidden', { timeout: 2000 })
  }
  const choose = (name: string | RegExp) =>
    page.locator('.alert-wrapper:visible [role=radio]', { hasText: name }).first().tap({ timeout: 2000 })
  /** "Cola" also stands in "Birra piccola". A price may follow the name. */
  const chooseOption = (name: string) => choose(new RegExp(`^\\s*${escapeRegExp(name)}\\s*(- €.*)?$`))
  const type = async (texts: Readonly<Record<string, string>>): Promise<void> => {
    for (const [name, value] of Object.entries(texts)) {
      const named = page.getByLabel(name, { exact: true }).or(page.getByTitle(name, { exact: true }))
      const field = named.filter({ visible: true }).last()
      await field.fill('')
      await field.pressSequentially(value)
    }
  }

  const answerDialog = async (text: string): Promise<Supper | undefined> => {
    const asked = options().find(({ group }) => text.startsWith(`${group}\n`))
    if (text.includes(PLACED)) {
      told.push(text)
      return { sums, lines, summary: await readSums(page), told }
    }
    if (text.startsWith('Tipo di consegna')) await choose(plan.delivery)
    else if (text.startsWith('Fascia oraria')) await choose(/\[/)
    else if (text.startsWith('Modalit')) await choose(plan.card ? /carta/i : /contanti/i)
    else if (asked) await chooseOption(asked.name)
    else if (text.includes('aggiunto al carrello')) {
      added.add(wanted)
      await answer(added.size < plan.products.length ? 'Continua' : 'Vai al')
    } else if (text.includes('Vuoi pagare con la carta')) await answer('Conferma')
    else if (text.includes('Confermi il pagamento di'))
      await page.getByRole('button', { name: 'Conferma' }).tap()
    else if (text.includes('Chiudi')) await answer('Chiudi')
    else {
      told.push(text)
      if (text.includes("Confermi l'invio")) {
        sums = await readSums(page)
        // Those that are scrolled away aren't seen.
        lines = await page.locator(TOP).last().locator('[title=Elimina]').count()
      }
      hasHours = !text.includes('Nessuna fascia')
      await answer('Ok')
    }
    return undefined
  }

  const options = (): readonly PlannedOption[] =>
    plan.products.find(({ name }) => name === wanted)?.options ?? []

  const putTogether = async (): Promise<void> => {
    for (const { group, name, quantity } of options()) {
      const place = top(`div:has(> p:text-matches("^${group}( \\\\*)?$"))`).last()
      if (!(await place.innerText()).includes(name)) return place.locator('.item').tap({ timeout: 2000 })
      const count = place.locator('p.px-3')
      const had = Number(await count.textContent())
      if (had < quantity) {
        await place.locator('[title="Uno in più"]').tap({ timeout: 2000 })
        // A tap may be lost with the page, or while it waits for the network. Then he looks again.
        return count.filter({ hasText: String(had + 1) }).waitFor({ timeout: 2000 })
      }
    }
    await tap('button:has-text("Aggiungi al tuo ordine")')
  }

  const register = async (text: string): Promise<void> => {
    // An answer was lost, and he has registered already.
    hasLogin ||= text.includes('già in uso')
    if (hasLogin) return tap('.back-button')
    await type({
      'Username *': plan.username,
      'Password *': plan.password,
      'Conferma Password *': plan.password,
      'Email *': `${plan.username}@borgochiaro.test`,
      'Telefono *': '3330100001',
      'Nome *': 'Ada',
      'Cognome *': 'Neri',
    })
    const hasAddress = await top('textarea[title=Indirizzo]').inputValue()
    await tap(hasAddress ? 'button:has-text("Registrati")' : '[title="Scegli sulla mappa"]')
  }

  const checkOut = async (text: string): Promise<void> => {
    if (text.includes('Seleziona il tipo')) return tap('.item:has-text("Tipo ordine")')
    if (text.includes('Nessun indirizzo')) return tap('.item:has-text("Indirizzo")')
    if (!hasHours) return tap('ion-datetime')
    if (text.includes("Seleziona l'orario")) return tap('.item:has-text("Fascia oraria")')
    if (text.includes('Seleziona il pagamento')) return tap('.item:has-text("Metodo pagamento")')
    if (text.includes('Attenzione!')) return tap('[title="Uno in più"]')
    if (plan.coupon && !isCouponTyped) {
      await top('input[title^=Coupon]').fill(plan.coupon)
      isCouponTyped = true
      await page.waitForTimeout(PAUSE)
      return tap('button:has-text("Applica")')
    }
    return tap('button:has-text("Invia ordine")')
  }

  const next = async ({ dialog, hasPicker, title, text }: Sight): Promise<Supper | undefined> => {
    if (dialog) return answerDialog(dialog)
    if (hasPicker) {
      await page.locator('.picker-col').first().getByRole('option', { name: tomorrow() }).tap()
      await page.locator('.picker-button', { hasText: 'Ok' }).tap()
      hasHours = true
      return undefined
    }
    const missing = plan.products.find(({ name }) => !added.has(name))
    const { category, name } = missing ?? plan.products[0]!
    // Somebody has closed the message already.
    if (text.includes('Ordine completato')) return { sums, lines, summary: await readSums(page), told }
    if (text.includes('Riprova')) await tap('button:has-text("Riprova")')
    else if (title === 'Account') {
      isKnown = true
      await tap('.back-button')
    } else if (title === 'Carrello') await checkOut(text)
    else if (title === 'Login' && !hasLogin) await tap('button:has-text("Registrati")')
    else if (title === 'Registrati') await register(text)
    else if (title === 'Mappa') {
      await type({ Indirizzo: 'Via Mazzini 21' })
      await tap('[title=Salva]')
    } else if (title === 'Login') {
      await top('input[autocomplete=username]').fill(plan.username)
      const password = top('input[autocomplete=current-password]')
      await password.fill(plan.password)
      if (plan.card) await password.press('Enter')
      else await tap('button:has-text("Accedi")')
      isKnown = true
    } else if (title === 'Carta di credito') {
      await type({ 'Numero della carta': plan.card!, Scadenza: '1299', 'Codice di sicurezza': '123' })
      await tap('button:has-text("Conferma"):not([disabled])')
    } else if (IN_PARTS.test(text)) await putTogether()
    else if (title === 'Le mie carte di credito') await tap('.item:has-text("nuova carta")')
    else if (!missing && (await top('[title=Carrello]').count())) await tap('[title=Carrello]')
    else if (title === category) {
      wanted = name
      await tap(`.item:has(:text-is("${name}")) [title="Aggiungi al carrello"]`)
    } else if (title === 'Negozi') {
      const card = `.shop-card:has(h3:text-is("${plan.shop}"))`
      // The list begins with a few shops.
      if (await top(card).count()) await tap(card)
      else await top('.search-field input').fill(plan.shop)
    } else if (await top(`.shop-hero:has-text("${plan.shop}")`).count())
      await tap(`.item:has-text("${category}")`)
    else if (await top('.shop-tile').count())
      // Whoever wants it brought home has his address in his profile.
      await tap(
        isKnown || !hasLogin || plan.delivery !== 'Domicilio'
          ? 'button:has-text("Vedi tutto")'
          : '[title=Account]',
      )
    else await tap('.back-button')
    return undefined
  }

  let [seen, failure] = ['', '']
  while (performance.now() < latest) {
    await page.waitForTimeout(PAUSE)
    try {
      const sight = await look(page)
      seen = JSON.stringify({ ...sight, text: sight.text.slice(0, 300) })
      if (sight.isCovered || !sight.text) continue
      const done = await next(sight)
      if (done) return done
      await page.waitForTimeout(2 * PAUSE)
    } catch (error) {
      // What he wanted to tap has gone meanwhile: he looks again.
      failure = String(error).slice(0, 300)
    }
  }
  throw new Error(
    `${plan.username} has no supper. He was told ${JSON.stringify(told)} and sees ${seen}: ${failure}`.slice(
      0,
      1500,
    ),
  )
}

function look(page: Page): Promise<Sight> {
  return page.evaluate(() => {
    const isSeen = (node: Element): boolean => node.getClientRects().length > 0
    const lastOf = (selector: string): HTMLElement | undefined =>
      [...document.querySelectorAll<HTMLElement>(selector)].filter(isSeen).at(-1)
    const shown = lastOf('ion-page')
    // The bank's question stands in a tree of its own.
    const bank = [...document.body.children]
      .map((node) => node.shadowRoot?.querySelector<HTMLElement>('dialog[open]'))
      .find((found) => found)
    return {
      dialog: (bank ?? lastOf('.alert-wrapper'))?.innerText.trim() ?? '',
      hasPicker: lastOf('.picker-wrapper') !== undefined,
      isCovered: !bank && lastOf('ion-loading') !== undefined,
      title: shown?.querySelector<HTMLElement>('.toolbar-title')?.innerText.trim() ?? '',
      text: shown?.innerText ?? '',
    }
  })
}

/** The rows "Subtotale € 12,00" of the page on top. */
async function readSums(page: Page): Promise<Sums> {
  const rows = await page
    .locator(TOP)
    .last()
    .locator('.justify-content-between:has(h6 + h6):visible')
    .evaluateAll((found) =>
      found.map((row) => [...row.children].map((part) => (part as HTMLElement).innerText.trim())),
    )
  return Object.fromEntries(
    rows.map(([name = '', amount = '']) => [
      ['Subtotale', 'Costi di consegna', 'Totale ordine'].includes(name) ? name : 'Sconto',
      Number(amount.replace(/\D/g, '')),
    ]),
  )
}
