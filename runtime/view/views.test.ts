import { expect, test, vi } from 'vitest'
import type { RequirementList } from '../../common/screens'
import { openSession } from '../../test/support/session'
import { createView } from './createView'
import { box, button, input, screenOf, subview, timer } from './design'
import type { Design } from './design'
import type { View } from './view'

class Inner extends screenOf('Inner', { text: box({ innerText: 'inside' }) }) {
  override requirements: RequirementList = {
    'a-$platform.js': { type: 'jc', name: 'inner' },
    'b.js': { type: 'jc', name: 'inner' },
  }
}

class Outer extends screenOf('Outer', {
  page: box({
    children: {
      inner: subview(Inner, { changes: { text: box({ innerText: 'changed' }) } }),
      button: button(),
    },
  }),
  clock: timer({ interval: 10 }),
  second: subview(Inner),
}) {
  override requirements: RequirementList = { 'b.js': { type: 'jc', name: 'outer' } }
}

function open() {
  const { session, sent } = openSession()
  session.application.classes.register('Inner', Inner)
  session.application.classes.register('Outer', Outer)
  session.theme['platform'] = 'md'
  return { session, sent, outer: createView(Outer, session) }
}

test('a screen shows with those inside it, and asks for what all of them need', async () => {
  const { sent, outer } = open()
  outer.show()
  outer.show()
  const [command, ...more] = await sent()
  expect(more).toEqual([])
  expect(command?.id).toBe('openView')
  expect(command?.cnt).toMatchObject({
    id: outer.id,
    req: { 'b.js': { name: 'outer' }, 'a-md.js': { name: 'inner' } },
    elements: [
      { n: 'page', children: [{ type: 'view', elements: [{ t: 'changed' }] }, { n: 'button' }] },
      { type: 'view', elements: [{ t: 'inside' }] },
    ],
  })
  expect(outer.page.inner.pid).toBe('Outer.page.inner')
  outer.page.inner.text.innerText = 'now'
  expect(await sent()).toMatchObject([{ id: 'updateElement', cnt: { innerText: 'now' } }])
})

test('closing closes the nested screens first, forgets everything and tells the owner', async () => {
  const { session, sent, outer } = open()
  const owner = createView(Inner, session)
  const onBack = vi.fn<(view: View, info: unknown) => void>()
  owner.onBack = onBack
  outer.show({ owner: owner.id })
  outer.clock.enabled = true
  await sent()
  const nested = [outer.page.inner.id, outer.second.id]
  expect(await outer.close('done')).toBe(true)
  const closed = (await sent()).map(({ id, cnt }) => [id, (cnt as { id: string }).id])
  expect(closed).toEqual([...nested, outer.id].map((id) => ['closeView', id]))
  expect(onBack).toHaveBeenCalledWith(outer, 'done')
  expect([...session.eleMap.values()]).not.toContain(outer.page.button)
  expect(outer.clock.enabled).toBe(false)
  expect(session.views).not.toContain(outer)
})

test.each([true, false])('a screen that has closed can be shown again (was open: %s)', async (wasOpen) => {
  const { session, sent, outer } = open()
  outer.clock.enabled = true
  if (wasOpen) outer.show()
  await outer.close()
  await sent()
  outer.show()
  expect(await sent()).toMatchObject([{ id: 'openView' }])
  for (const node of [outer, outer.second, outer.page.button]) expect(session.eleMap.get(node.id)).toBe(node)
  expect(outer.clock.enabled).toBe(true)
  expect(await outer.close()).toBe(true)
})

test('an element follows those of another screen whenever that is open', async () => {
  const { session, sent, outer } = open()
  const inner = createView(Inner, session)
  outer.show()
  inner.show()
  outer.page.button.addFormula('innerText', inner.text, 'innerText', () => inner.text.innerText)
  await inner.close()
  inner.show()
  inner.text.innerText = 'back'
  await sent()
  expect(outer.page.button.innerText).toBe('back')
})

test('a screen that refused to close, or failed to, can be closed later', async () => {
  const { outer } = open()
  outer.show()
  outer.onClose = () => false
  expect(await outer.close()).toBe(false)
  outer.onClose = () => Promise.reject(new Error('not saved'))
  await expect(outer.close()).rejects.toThrow('not saved')
  expect(outer.isOpen).toBe(true)
  outer.onClose = () => undefined
  expect(await outer.close()).toBe(true)
})

test('a nested screen cannot keep itself when what held it goes', async () => {
  const { session, outer } = open()
  outer.show()
  outer.page.inner.onClose = () => false
  outer.page.removeChild(outer.page.inner)
  expect(session.eleMap.has(outer.page.inner.id)).toBe(false)
})

test('a nested screen that is taken away as it closes goes alone', () => {
  const { outer } = open()
  const { page } = outer
  outer.show()
  page.inner.onClosed = () => page.removeChild(page.inner)
  page.removeChild(page.inner)
  expect(page.elements).toEqual([page.button])
})

test('a screen that closes itself while it loads never shows', async () => {
  const { session, sent } = open()
  class Brief extends screenOf('Brief', {}) {
    override onLoad(): Promise<boolean> {
      return this.close()
    }
  }
  expect(createView(Brief, session).show()).toBeNull()
  expect(await sent()).toEqual([])
})

test('a failing onLoad is reported and leaves the screen usable', async () => {
  const { session, sent } = open()
  const failed = vi.spyOn(session.application, 'log').mockReturnValue()
  class Failing extends screenOf('Failing', {}) {
    override onLoad(): void {
      throw new Error('no data')
    }
  }
  createView(Failing, session).show()
  expect(await sent()).toMatchObject([{ id: 'openView' }])
  expect(failed.mock.calls[0]?.[1]).toContain('no data')
})

test('the renderer can close a screen and nothing else', () => {
  const { outer } = open()
  outer.show()
  outer.handleEvent({ id: 'activate' })
  outer.handleEvent({ id: 'constructor' })
  expect(outer.isOpen).toBe(true)
  outer.handleEvent({ id: 'close', content: {} })
  expect(outer.isOpen).toBe(false)
})

test('the instance of a class is made when it is shown and is gone when it has closed', async () => {
  const { session } = open()
  const first = Outer.show(session)
  expect(Outer.show(session)).toBe(first)
  await Outer.close(session)
  expect(first?.isOpen).toBe(false)
  expect(Outer.show(session)).not.toBe(first)
})

test('a warning tells why a screen that nobody has registered stays away', () => {
  const { session } = openSession()
  const warn = vi.spyOn(session.dttobj, 'addWarning')
  expect(Inner.show(session)).toBeNull()
  expect(warn).toHaveBeenCalledWith('Inner', expect.stringContaining('register'))
})

test('a copy of a nested screen is built as its source was', () => {
  const { outer } = open()
  const copy = outer.page.clone()
  expect(copy.inner).not.toBe(outer.page.inner)
  expect(copy.inner.text.innerText).toBe('changed')
  expect(copy.inner.parent).toBe(copy)
})

test('a copy calls its own functions, and what others have set on its source', () => {
  const { session } = openSession()
  class Line extends screenOf('Line', { buy: button() }) {
    onOrder?: (line: Line) => void
    readonly order = (): void => this.onOrder?.(this)
    override onBuild(): void {
      this.buy.onClick = () => this.order()
    }
  }
  class Cart extends screenOf('Cart', { row: box({ children: { line: subview(Line) } }) }) {}
  session.application.classes.register('Line', Line)
  const { row } = createView(Cart, session)
  const onOrder = vi.fn<(line: Line) => void>()
  row.line.onOrder = onOrder
  const copy = row.clone()
  copy.line.buy.fire('onClick')
  expect(onOrder).toHaveBeenCalledExactlyOnceWith(copy.line)
})

test('a document change reaches data and nested screens unless the screen keeps it', () => {
  const { outer } = open()
  const document = {}
  const data = { handleDocUpdate: vi.fn<(document: object) => void>() }
  Reflect.set(outer, 'orders', data)
  const heard = vi.fn<() => void>()
  outer.page.inner.onDocUpdate = heard
  outer.handleDocUpdate(document)
  expect(data.handleDocUpdate).toHaveBeenCalledExactlyOnceWith(document)
  expect(heard).toHaveBeenCalledTimes(1)
  outer.onDocUpdate = (_document, options) => (options.skip = true)
  outer.handleDocUpdate(document)
  expect(data.handleDocUpdate).toHaveBeenCalledTimes(1)
})

test('hiding a screen hides its parts', () => {
  const { outer } = open()
  outer.visible = false
  expect([outer.page.visible, outer.second.text.visible]).toEqual([false, false])
  outer.visible = true
  expect(outer.page.visible).toBe(true)
})

test('a template takes over the design of the screen made from it', () => {
  const { session } = open()
  class Special extends screenOf(
    'Special',
    { page: box({ className: 'special', children: { extra: button({ innerText: 'more' }) } }) },
    Outer,
  ) {}
  const special = createView(Special, session)
  expect(special.elements).toHaveLength(3)
  expect(special.page.className).toBe('special')
  expect(special.page.extra.innerText).toBe('more')
  expect(special.page.inner.text.innerText).toBe('changed')
  expect(special.className).toBe('Special')
})

test('an element cannot take the place of an operation', () => {
  const { session } = open()
  const elements: Record<string, Design> = { close: button() }
  class Wrong extends screenOf('Wrong', elements) {}
  expect(() => createView(Wrong, session)).toThrow('"close"')
})

test("misspelt elements and properties don't compile", () => {
  const { session, outer } = open()
  // @ts-expect-error The design has no such element.
  expect(outer.page.buton).toBeUndefined()
  // @ts-expect-error A button has no such property.
  button({ lable: 'x' })
  // @ts-expect-error An element has its own use for this name,
  box({ children: { focus: button() } })
  // @ts-expect-error and so has a screen.
  screenOf('Wrong', { close: button() })

  class Row extends screenOf('Row', {
    row: box({ children: { title: input({ value: 'a' }), text: button() } }),
  }) {}
  const { row } = createView(Row, session)
  // The children, not the properties of these names; so it is in copies.
  expect([row.title.value, row.clone().title.value]).toEqual(['a', 'a'])
  row.text.onClick = () => undefined
})
