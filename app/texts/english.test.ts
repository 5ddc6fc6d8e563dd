/*
 * Collects Italian texts from screen designs, value lists, mail templates and the app's own source
 * code, and fails when one of them has no English entry. Designs, lists and templates are read as
 * live objects, while source files are parsed and walked as syntax trees. The results are merged
 * before the check, so a text found in several places needs one entry. A second test compares the
 * `@` places of each key with those of its English words.
 */
import { transform } from 'esbuild'
import { readdir, readFile } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { parseAst } from 'vitest/node'
import { isRecord } from '../../common/values'
import type { ListOperations } from '../../runtime'
import { READ_PROPERTIES } from '../../runtime/view/designTexts'
import { accountMailTranslations } from '../data/accounts/accountMailTranslations'
import { mailTranslations } from '../data/orders/notices/mailTranslations'
import { WORDS } from '../mail/templates.cloud'
import * as firstScreens from '../screens/firstScreens'
import * as laterScreens from '../screens/laterScreens'
import { Main } from '../screens/navigation/main'
import { vlGenere, vlMessage, vlStatoOrdine, vlTipoConsegna } from '../valueLists/app'
import { drawMailTemplate } from '../served/mailTemplates'
import { MAIL_TEMPLATES } from '../resMap'
import { english } from './english'

/** What customers never read. */
const OTHERS =
  /^(data\/backOffice\/|data\/tenants\/applAdmin|data\/shops\/(shopChecks|negozioSaving)|data\/promotions\/(coupon|news)\.|data\/accounts\/createProfile|screens\/trace\/|screens\/shared\/developerOptions|screens\/orders\/checkout\/older|mail\/|tables\/)/
/** How messages to shops begin, which are always in Italian. */
const FOR_SHOPS = /^(H(ai|a) ricevuto |Nuov[oa] (ordine|prenotazione)|Ordine #$)/
/** Frames for screens to come, and a bar that nobody sees. */
const TEMPLATES = /^(Ionic\.|EmptyPage|ModalCarrelloPieno)/
const LISTS: readonly ListOperations[] = [vlTipoConsegna, vlStatoOrdine, vlGenere, vlMessage]

/** What templates of mails say in every language. */
const EVERYWHERE = new Set(['Lunaverde', 'powered by', 'stampa-ordine'])

const byWords = { ...english, ...accountMailTranslations.en }
const known = { ...byWords, ...mailTranslations.en }
const placesIn = (text: string): string[] => (text.match(/@\w+/g) ?? []).toSorted()

test('every text that customers can read has English words', async () => {
  const texts = [...textsOfScreens(), ...textsOfLists(), ...textsOfMails(), ...(await textsOfCode())]
  // An empty list would pass the next check, so this catches a collector that has stopped finding
  // texts.
  expect(texts.length).toBeGreaterThan(600)
  // Comparing sets makes a failure print the missing texts themselves, each once. An empty
  // translation counts as missing too.
  expect(new Set(texts.filter((text) => !known[text]))).toEqual(new Set())
})

test('the English words have the same places to fill', () => {
  for (const [italian, words] of Object.entries(byWords)) expect(placesIn(words)).toEqual(placesIn(italian))
})

function textsOfScreens(): string[] {
  const screens = Object.entries({ Main, ...firstScreens, ...laterScreens })
  return screens
    .filter(([name]) => !TEMPLATES.test(name))
    .flatMap(([, { designs }]) => designs.filter(({ name }) => !TEMPLATES.test(name)))
    .flatMap(({ elements }) => elements.flatMap(textsOfDesign))
}

function textsOfDesign(design: object): string[] {
  return Object.entries(design)
    .flatMap(([name, value]: [string, unknown]): unknown[] => {
      if (name === 'children') return (value as object[]).flatMap(textsOfDesign)
      if (name === 'list') return (value as { n: string }[]).map(({ n }) => n)
      // Only the first value of such an object counts, so the order of its properties matters
      // here.
      if (name === 'tooltip' || name.startsWith('&')) return Object.values(value as object).slice(0, 1)
      return READ_PROPERTIES.has(name) ? [value] : []
    })
    .filter(isText)
}

function textsOfLists(): string[] {
  // Values are taken along with the texts because in `vlMessage` the value is the message itself.
  // Codes such as 'N' then drop out by their length, and numbers such as 1 by `isText`.
  return LISTS.flatMap((list) => list.getValues().flatMap(({ n, v }) => [n, v]))
    .filter(isText)
    .filter((text) => text.length > 1)
}

function textsOfMails(): string[] {
  const names = Object.keys(MAIL_TEMPLATES) as (keyof typeof MAIL_TEMPLATES)[]
  return names
    .flatMap((name) => drawMailTemplate(name).match(WORDS) ?? [])
    .filter((text) => /\p{L}{2}/u.test(text) && !EVERYWHERE.has(text))
}

/** The texts for the translator, refusals, and whatever code writes into a screen without translating it. */
async function textsOfCode(): Promise<string[]> {
  // The paths are relative to `app`, which is why the patterns in `OTHERS` start below it. The
  // test has to run in the folder that contains `app`.
  const files = (await readdir('app', { recursive: true })).filter(
    (file) => /(?<!\.test)\.ts$/.test(file) && !OTHERS.test(file),
  )
  const found = await Promise.all(
    files.map(async (file) => {
      const { code } = await transform(await readFile(`app/${file}`, 'utf8'), {
        loader: 'ts',
        target: 'esnext',
      })
      return textsIn(parseAst(code))
    }),
  )
  return found.flat()
}

function textsIn(node: unknown): string[] {
  if (Array.isArray(node)) return node.flatMap(textsIn)
  if (!isRecord(node)) return []
  const { type, key, value, callee, left, right } = node as Record<
    string,
    Record<string, unknown> | undefined
  >
  // The children are searched first, then the node's own kind decides what happens to their texts:
  // most kinds pass them on, some add their own, and an object with a known id drops them all.
  const inner = Object.values(node).flatMap(textsIn)
  if ((type as unknown) === 'Property' && key?.name === 't')
    return [...inner, ...wordsOf(value).filter((text) => !FOR_SHOPS.test(text))]
  // The translator looks for a text by its id first.
  if ((type as unknown) === 'ObjectExpression' && hasKnownId(node)) return []
  if ((type as unknown) === 'CallExpression' && (callee?.name === 'refusal' || callee?.name === 'say'))
    return [...inner, ...wordsOf((node.arguments as Record<string, unknown>[])[0])]
  // Other kinds of nodes have a `left` too, and a plain variable has no `property`. So
  // `label.innerText = 'Ciao'` yields its text, while `label = 'Ciao'` yields nothing.
  const { property } = (left ?? {}) as { property?: { name?: string } }
  const isShown = property?.name === 'innerText' || READ_PROPERTIES.has(property?.name ?? '')
  return (type as unknown) === 'AssignmentExpression' && isShown ? [...inner, ...wordsOf(right)] : inner
}

function hasKnownId({ properties }: Record<string, unknown>): boolean {
  return (properties as { key?: { name?: string }; value?: { value?: unknown } }[]).some(
    ({ key, value }) => key?.name === 'id' && isText(value?.value) && value.value in known,
  )
}

/** The words of a literal. Marks between values aren't words. */
function wordsOf(node: Record<string, unknown> | undefined): string[] {
  if (node?.type === 'Literal') return [node.value].filter(isText)
  // Joined strings, conditions and variables yield nothing here; their literals count only if a
  // rule in `textsIn` reaches them.
  if (node?.type !== 'TemplateLiteral') return []
  // The joined form is also the key that the English words need: `Ordine ${a} di ${b}` is looked
  // up as "Ordine … di …".
  const text = (node.quasis as { value: { cooked: string } }[]).map(({ value }) => value.cooked).join('…')
  return /\p{L}{2}/u.test(text.replace(/<.*?>/g, '')) ? [text] : []
}

/** Numbers and signs are the same in every language. */
function isText(value: unknown): value is string {
  return typeof value === 'string' && /\p{L}/u.test(value)
}
