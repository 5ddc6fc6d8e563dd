/*
 * Drives a frame and its navigation stack through pushes, pops, removals and swipes, then checks
 * which screens stay open, which page is selected and what the screens are told. `openFrame` gives
 * a test its own session with the small screens registered, and `names` lets queued steps run on
 * faked time before it lists the open screens from the lowest up. The log `heard` and the mock
 * `left` outlive a single test, so tests that read the log empty it first.
 */
import { expect, test, vi } from 'vitest'
import { openSession } from '../../../test/support/session'
import { header, item, list, MainPage, navBar, page, screenOf } from '../..'
import type { View } from '../..'

/**
 * Nothing here resets its count, so the expectation of one call holds only while no other test
 * swipes back on a `Careful` screen.
 */
const left = vi.fn()
const heard: unknown[] = []

const bar = () => page({ children: { header: header({ children: { bar: navBar({}) } }) } })
class First extends screenOf('First', { page: bar() }) {}
class Second extends screenOf('Second', { page: bar() }) {}
/** Puts something in order before it goes. */
class Careful extends screenOf('Careful', { page: bar() }) {
  /**
   * An edge swipe calls this handler in place of `pop`. The mock closes nothing, so `Careful`
   * stays open after the swipe.
   */
  override onBuild(): void {
    this.page.header.bar.onBackButton = left
  }
}
/** Tells what it hears. */
class Talking extends screenOf('Talking', { page: bar() }) {
  override onClose(info: unknown): void {
    heard.push(['closes', info])
  }
  override onBack({ className }: View, info: unknown): void {
    heard.push([`back from ${className}`, info])
  }
}
/** Finds nothing to show. */
class Hasty extends screenOf('Hasty', { page: bar() }) {
  override onLoad(): unknown {
    return this.close()
  }
}
class Frame extends screenOf('Frame', {}, MainPage) {}

function openFrame(): Frame {
  const { session, application } = openSession()
  // The stack looks screens up by these names. One that isn't registered would take the slower
  // path through `load`.
  for (const screen of [First, Second, Careful, Talking, Hasty, Frame])
    application.classes.register(screen.designs.at(-1)!.name, screen)
  return session.getDefaultInstance('Frame') as Frame
}

/**
 * Leaving pages are removed after 50 ms, or 500 ms when animated, so 1000 ms covers one animated
 * step and a few short ones. Steps that together need longer would be read halfway.
 */
async function names({ stack }: Frame): Promise<string[]> {
  await vi.advanceTimersByTimeAsync(1000)
  return stack.views.map(({ className }) => className)
}

test.beforeEach(() => void vi.useFakeTimers())
test.afterEach(() => void vi.useRealTimers())

test('screens below the top can go, by their number or down to a named one', async () => {
  const frame = openFrame()
  const { stack } = frame
  for (const name of ['First', 'Second', 'First', 'Second']) stack.push(name, {})
  // No screen has this name, so the range to close is empty and all four stay.
  stack.remove('Careful')
  // With four open, the range is index 2 up to 3: the upper `First` goes, the top stays.
  stack.remove(1)
  expect(await names(frame)).toEqual(['First', 'Second', 'Second'])
  stack.push('Careful', {})
  stack.remove('First')
  expect(await names(frame)).toEqual(['First', 'Careful'])
  stack.remove(true)
  expect(await names(frame)).toEqual(['Careful'])
})

test('steps back lead no farther than to the first screen', async () => {
  const frame = openFrame()
  for (const name of ['First', 'Second', 'Second', 'Careful']) frame.stack.push(name, {})
  frame.stack.pop(2)
  expect(await names(frame)).toEqual(['First', 'Second'])
  // 2 - 1 - 9 is below zero and is raised to 0, so the lowest screen is the target.
  frame.stack.pop(9)
  expect(await names(frame)).toEqual(['First'])
})

test('the beginning of a part comes back as it was, and from there the menu opens', async () => {
  const frame = openFrame()
  const { viewcontainer } = frame.split.page.content
  // `bringBack` reorders the entries but not the pages, so the page in sight has to be read
  // through `selectedPage`.
  const shown = (): unknown => viewcontainer.elements![Number(viewcontainer.selectedPage)]
  const { stack } = frame
  for (const name of ['First', 'Second', 'Careful']) stack.push(name, { root: name === 'Second' })
  await names(frame)
  const [, second] = stack.views
  stack.push('Second', { root: true })
  expect(await names(frame)).toEqual(['First', 'Careful', 'Second'])
  expect([stack.top, shown(), stack.isAtRoot]).toEqual([second, second, true])
  stack.pop()
  await names(frame)
  expect([shown(), stack.isAtRoot]).toEqual([stack.top, false])
  // With `remove` given, the open `Second` isn't brought back; a new one opens and both screens
  // below it close.
  stack.push('Second', { root: true, remove: true })
  expect(await names(frame)).toEqual(['Second'])
  // `popup` overrules `root`, so this dialog doesn't count as the beginning of a part.
  stack.push('First', { root: true, popup: true })
  await names(frame)
  expect([stack.hasDialog, stack.isAtRoot]).toEqual([true, false])
})

test('a finger from the edge opens the menu or asks the screen on top to go', async () => {
  const frame = openFrame()
  const { viewcontainer } = frame.split.page.content
  const swipe = (): unknown => viewcontainer.onEdgeSwipe?.({ side: 'left' }, viewcontainer)
  frame.stack.push('First', {})
  frame.enableMenu(false)
  // The menu needs entries before the first swipe; otherwise it would stay shut for being empty,
  // not for being disabled.
  frame.split.menu.menucontent.applyDefaults({ children: [{ name: 'menuList', ...list() }] })
  swipe()
  expect(frame.split.menu.visible).toBe(false)
  frame.enableMenu(true)
  swipe()
  expect(frame.split.menu.visible).toBe(true)
  frame.stack.push('Careful', {})
  await names(frame)
  swipe()
  expect(left).toHaveBeenCalledOnce()
  // Whoever drags a map in a dialog keeps the dialog.
  frame.stack.push('Second', { popup: true })
  await names(frame)
  swipe()
  expect(await names(frame)).toEqual(['First', 'Careful', 'Second'])
})

test.for([{ popup: true }, { popup: false }])(
  'a screen that closes itself leaves the stack, and closes once ($popup)',
  async (options) => {
    const frame = openFrame()
    heard.length = 0
    for (const name of ['First', 'Second']) frame.stack.push(name, {})
    frame.stack.push('Talking', options)
    await names(frame)
    await frame.stack.top!.close('done')
    expect(await names(frame)).toEqual(['First', 'Second'])
    const { elements, selectedPage } = frame.split.page.content.viewcontainer
    // Two pages remain and index 1 is `Second`, whether `Talking` was a page at index 2 or a
    // dialog over them.
    expect([elements!.length, selectedPage]).toEqual([2, 1])
    frame.stack.pop()
    expect(await names(frame)).toEqual(['First'])
    expect(heard).toEqual([['closes', 'done']])
  },
)

test('an entry of the menu may open a dialog, which the menu doesn’t cover', async () => {
  const frame = openFrame()
  frame.stack.push('First', {})
  await names(frame)
  frame.showMenu()
  frame.stack.push('Second', { popup: true })
  await names(frame)
  expect(frame.split.menu.visible).toBe(false)
})

test('a screen that closes itself while it opens is never on the stack', async () => {
  const frame = openFrame()
  for (const name of ['First', 'Hasty']) frame.stack.push(name, {})
  expect(await names(frame)).toEqual(['First'])
})

test('what a step back brings reaches the closing screen, and its owner or the one that appears', async () => {
  const frame = openFrame()
  heard.length = 0
  for (const name of ['Talking', 'Second', 'Talking']) frame.stack.push(name, {})
  await names(frame)
  // The lowest `Talking` is the target, so `Second` and the upper `Talking` close. The target
  // hears at once, the closing page only after the wait, hence this order.
  frame.stack.pop('Talking', 1)
  await names(frame)
  expect(heard.splice(0)).toEqual([
    ['back from Talking', 1],
    ['closes', 1],
  ])
  // Owner and reappearing screen are the same here, so telling both would leave two records
  // instead of one.
  frame.stack.push('Second', { owner: frame.stack.top!.id })
  await names(frame)
  frame.stack.pop(1, 2)
  await names(frame)
  expect(heard).toEqual([['back from Second', 2]])
})

test('one entry of the menu is marked at a time', () => {
  const frame = openFrame()
  const { menucontent } = frame.split.menu
  const entry = item({ type: 'button' })
  const entries = list({ children: { News: entry, Info: entry, Altro: item() } })
  menucontent.applyDefaults({ children: [{ name: 'menuList', ...entries }] })
  const marked = (): unknown =>
    (menucontent.elements![0] as unknown as { elements: { name: string; className?: string }[] }).elements
      .filter(({ className }) => className?.includes('menu-hilight'))
      .map(({ name }) => name)
  frame.hilightMenu('News')
  frame.hilightMenu('Info')
  expect(marked()).toEqual(['Info'])
  // A heading is no entry.
  frame.hilightMenu('Altro')
  expect(marked()).toEqual([])
})
