// A screen looks the same whichever way it came about: at once, with properties that were set later, or with children that
// left and came back. The gallery's screens have every widget in its place.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Fixture } from '../../client/client.fixture'
import { transPropMap } from '../../common/protocol'
import type { ClientCommand } from '../../common/protocol'
import { createView } from '../../runtime/view/createView'
import { groups } from '../gallery/groups'
import { launchBrowser } from '../support/browser'
import { openScreen } from '../support/rendererPage'
import { openSession } from '../support/session'

declare const fixture: Fixture

interface Sent {
  readonly id: string
  readonly children?: readonly Sent[] | undefined
  readonly [property: string]: unknown
}

/** Only read when the widget is built. */
const FIRST = ['id', 'name', 'class', 'events', 'animations', 'type', 'tag']
const FIRST_OF_SOME = ['displayFormat', 'selectable', 'tabBar', 'usePicker']
const atFirst = new Set(
  [...FIRST, ...FIRST_OF_SOME].flatMap((name) => [name, transPropMap.get(name) ?? name]),
)

/** Their widgets draw with libraries or services, which have tests of their own. */
const DRAWN =
  /^(Calendars|Calls|Charts|Chat|Editors|Films|Gauges|Kits|Movement|Pickers|ServiceCharts|Services|Signatures|Slider)$/
/** What is there decides what comes: a bar has a button for a menu, and an open menu holds the focus. */
const WITH_MENU = /^(Menu|Navigation)$/
/** What goes takes something along: the way to a menu, or the choice of a tab. */
const BOUND = /^(MaterialBoxes|MaterialPages|Tabs)$/

const part = (sent: Sent, isFirst: boolean): object =>
  Object.fromEntries(
    Object.entries(sent).filter(([name]) => name !== 'children' && atFirst.has(name) === isFirst),
  )
const bare = (sent: Sent): Sent => ({ ...(part(sent, true) as Sent), children: sent.children?.map(bare) })
const setAll = (sent: Sent): ClientCommand[] => [
  { obj: sent.id, id: 'updateElement', cnt: part(sent, false) },
  ...(sent.children ?? []).flatMap(setAll),
]
const comeBack = ({ id: obj, children = [] }: Sent): ClientCommand[] =>
  children.flatMap((child, at) => [
    { obj, id: 'removeChild', cnt: { id: child.id } },
    { obj, id: 'insertBefore', cnt: { child, sib: children[at + 1]?.id } },
    ...comeBack(child),
  ])

let browser: Browser
let pages: Page[]
beforeAll(async () => {
  browser = await launchBrowser()
  const options = { fixture: 'client/widgets/others.fixture.ts', stays: true }
  pages = await Promise.all([1, 2, 3].map(() => openScreen(browser, [], options)))
})
afterAll(() => browser.close())

const screens = groups.filter((screen) => !DRAWN.test(nameOf(screen)) && !WITH_MENU.test(nameOf(screen)))

test.each(screens.map((screen) => [nameOf(screen), screen] as const))('%s', async (name, screen) => {
  const { session, sent } = openSession()
  const view = createView(screen as never, session) as unknown as { id: string; show(): void }
  view.show()
  const open = (await sent()).find(({ id, cnt }) => id === 'openView' && (cnt as Sent).id === view.id)
  const { elements } = open!.cnt as { elements: Sent[] }
  const ways: [Sent[], ClientCommand[]][] = [
    [elements, []],
    [elements.map(bare), elements.flatMap(setAll)],
    [elements, BOUND.test(name) ? [] : elements.flatMap(comeBack)],
  ]
  await Promise.all(ways.map((way, at) => pages[at]!.evaluate(show, way)))
  const differences = async (): Promise<unknown[]> => {
    const [atOnce, ...others] = await Promise.all(pages.map((page) => page.evaluate(look)))
    return others.map((lines) => {
      const at = lines.findIndex((line, index) => line !== atOnce![index])
      return at < 0 && lines.length === atOnce!.length ? 'none' : { seen: lines[at], atOnce: atOnce![at] }
    })
  }
  await expect.poll(differences).toEqual(['none', 'none'])
})

function nameOf(screen: (typeof groups)[number]): string {
  return screen.designs.at(-1)!.name
}

// These run in the page.

async function show([elements, changes]: [Sent[], ClientCommand[]]): Promise<void> {
  const { loop, requirements, views } = fixture.client.mainFrame
  const run = async (commands: ClientCommand[]): Promise<void> => {
    fixture.run(commands)
    while (requirements.paused || loop.cache.length > 0) await new Promise((resolve) => setTimeout(resolve))
  }
  await run(views.map(({ id }) => ({ id: 'closeView', cnt: { id } })))
  await run([{ id: 'openView', cnt: { id: 'screen', elements } }])
  await run(changes)
}

/** A line for each node, with what can be seen or heard of it. */
function look(): string[] {
  // Only a screen's first field takes the focus by itself, and not when it comes back.
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  const sorted = (text: string, by: RegExp): string => text.split(by).filter(Boolean).toSorted().join(' ')
  return [...fixture.client.root.querySelectorAll('*')].map((node) => {
    const attributes = [...node.attributes].map(({ name, value }) => {
      const isList = name === 'class' || name === 'style'
      const shown = isList ? sorted(value, name === 'class' ? / +/ : /; */) : value
      return (isList || name === 'aria-invalid') && /^(false)?$/.test(shown) ? '' : `${name}="${shown}"`
    })
    const { value, checked } = node as HTMLInputElement
    const own = [...node.childNodes].map((child) => (child instanceof Text ? child.data.trim() : '')).join('')
    return [node.localName, ...attributes.filter(Boolean).toSorted(), value, checked, own].join(' ')
  })
}
