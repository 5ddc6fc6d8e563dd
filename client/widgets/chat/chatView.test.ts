// A played conversation asks for elements of the app, and gets what the app allows.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { insert, openWidgets, told, update } from '../../../test/support/widgetsPage'
import type { Element } from '../../widget'
import type { Fixture } from '../base/widgets.fixture'

/**
 * Lives in the page, not in the test's own process, so it can be used only inside functions that
 * `evaluate` runs in the browser.
 */
declare const fixture: Fixture

let browser: Browser
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())

const SERVER = 'http://chat.test'
/** Says what it hears, and passes on what its own script tells the app. */
const PAGE = `<script>
  window.heard = []
  addEventListener('message', ({ data }) => heard.push(data.body))
  window.say = (msg) => parent.postMessage({ msg }, '*')
  say({ chatEventId: 'onLoad' })
</script>`

/**
 * Builds the app around the conversation: a container, a text field, a password field and then the
 * chat, each put in by its own command. Without `DOMAccess` the chat has no right at all, since
 * `ChatView` takes undefined for an empty text.
 */
async function open(DOMAccess?: string): Promise<Page> {
  const page = await openWidgets(browser, [{ class: 'Container', id: 'place' }], {
    fixture: 'client/widgets/others.fixture.ts',
  })
  // Must stand before the chat is inserted, because its frame asks for the server's page as soon
  // as it is enabled.
  await page.route(`${SERVER}/**`, (route) => route.fulfill({ contentType: 'text/html', body: PAGE }))
  const field = (id: string, type: string, value: string): object => ({
    class: 'Input',
    id,
    name: id,
    type,
    value,
  })
  const chat = { class: 'ChatView', id: 'chat', enabled: true, serverUrl: SERVER, title: 'Aiuto', DOMAccess }
  const children = [field('nome', 'text', 'Ada'), field('parola', 'password', 'segreta'), chat]
  for (const child of children)
    await page.evaluate(
      ([given]) =>
        (window as never as { fixture: { run(list: object[]): void } }).fixture.run([
          { obj: 'place', id: 'insertBefore', cnt: { child: given } },
        ]),
      [child] as const,
    )
  // The title is sent in answer to the page's `onLoad`, so once it is heard the frame exists and
  // messages pass in both directions. Later helpers rely on this.
  await expect.poll(() => heard(page)).toContainEqual(['changetitle', { title: 'Aiuto' }])
  return page
}

/**
 * Undefined until the frame has gone to the server's address.
 */
const chatFrame = (page: Page) => page.frames().find((frame) => frame.url().startsWith(SERVER))
/**
 * Reduces each message to a pair of command and parameters, such as `['changetitle', { title:
 * 'Aiuto' }]`. Without a frame it gives an empty list, so that a poll can try again instead of
 * failing.
 */
const heard = async (page: Page): Promise<unknown[]> =>
  (await chatFrame(page)?.evaluate(() =>
    (window as never as { heard: { args: { id: string; params: unknown } }[] }).heard.map(({ args }) => [
      args.id,
      args.params,
    ]),
  )) ?? []

/**
 * Sends all descriptions in a single `onMessage`, and they are carried out in the order given. The
 * `!` holds only after `open` has waited for the page.
 */
const ask = (page: Page, ...descriptions: string[]): Promise<void> =>
  chatFrame(page)!.evaluate((operations) => {
    const payload = { DOMOperations: operations.map((description) => ({ description })) }
    ;(window as never as { say(msg: object): void }).say({ chatEventId: 'onMessage', payload, text: 'Ciao' })
  }, descriptions)

const READ = { objectName: 'nome', propertyName: 'value', propertyValue: 'Ada' }

test('the program reads what it may read, never a password, and changes nothing without a right', async () => {
  const page = await open('r')
  // With the right `r` the password is answered with null and the change is dropped. The permitted
  // reading stands last, so its arrival proves that the two before it were already dealt with, and
  // the checks below needn't wait.
  await ask(page, 'parola.value', 'nome.value=Eva', 'nome.value')
  await expect.poll(() => heard(page)).toContainEqual(['getproperty', READ])
  expect(JSON.stringify(await heard(page))).not.toContain('segreta')
  expect(await page.locator('#nome').inputValue()).toBe('Ada')
  expect(await told(page)).toContain('chat onMessage')
  // The right is looked up anew for each message, so the change holds for the next one without
  // loading the page again.
  await update(page, 'chat', { DOMAccess: 'rw' })
  // Since there is an equals sign, the text is split there and not at the bracket, which stays
  // part of the value.
  await ask(page, 'nome.value=Eva (casa)')
  await expect.poll(() => page.locator('#nome').inputValue()).toBe('Eva (casa)')
})

test("the program taps the app's buttons", async () => {
  const page = await open('rw')
  await insert(page, 'place', { class: 'Button', id: 'invia', name: 'invia', events: ['onClick'] })
  await told(page)
  await ask(page, 'invia.click()', 'invia.click()')
  // The order matters: both taps are carried out before the app is told of the message that asked
  // for them.
  await expect.poll(() => told(page)).toEqual(['invia onClick', 'invia onClick', 'chat onMessage'])
})

test('the app is told what the program enters in mobile fields', async () => {
  const page = await open('rw')
  const list = [{ v: '5', n: 'Pizze' }]
  // Each value is written into a description as text and converted on the way in.
  // `IonSelect.value=5` arrives as the number 5, yet the app must be told the text '5' that stands
  // in the list.
  const entered = [
    ['IonCheckbox', 'checked', true],
    ['IonSelect', 'value', '5'],
    ['IonAutoComplete', 'value', '5'],
    ['IonRange', 'value', 7],
    ['IonDateTime', 'value', ''],
  ] as const
  for (const [name] of entered)
    await insert(page, 'place', { class: name, id: name, name, list, events: ['onChange'] })
  // Some of them are loaded when they are first needed.
  for (const tag of ['ion-range', 'ion-datetime']) await page.locator(tag).waitFor({ state: 'attached' })
  await told(page)
  await ask(page, ...entered.map(([name, property, value]) => `${name}.${property}=${value}`))
  // Two entries are expected for each field, the new value and its event. The fields may report in
  // any order, which is why the list is only searched for them.
  const news = entered.flatMap(([name, property, value]) => [
    [`${name}.${property}`, value],
    `${name} onChange`,
  ])
  await expect.poll(() => told(page)).toEqual(expect.arrayContaining(news))
})

test('without a right nothing is read', async () => {
  const page = await open()
  await ask(page, 'nome.value')
  // Operations would be handled before this event is sent, so when it is there, a reading would
  // already have been posted.
  await expect.poll(() => told(page)).toContain('chat onMessage')
  expect(JSON.stringify(await heard(page))).not.toContain('getproperty')
})

test('the program gets what its user says', async () => {
  const page = await open()
  // The phone's answers come to the element that has registered for them.
  await page.evaluate(() => {
    // Answers by the name of the request. `stopListening` has none here, so its result is
    // undefined.
    const answers: Record<string, unknown> = { hasPermission: true, startListening: ['una pizza'] }
    const chat = fixture.client.eleMap.get('chat') as Element
    // Answers at once, while the request is still being made. This works because `Voice` notes the
    // id of a question before it asks. The chain is permission, listening, then the result.
    fixture.device.processRequest = ({ id, cbId }) =>
      chat.handleRegisteredEvent({ id: `${id}CB`, content: { result: answers[id], cbId } })
  })
  await chatFrame(page)!.evaluate(() =>
    (window as never as { say(msg: object): void }).say({ chatEventId: 'onStartListening' }),
  )
  await expect
    .poll(() => heard(page))
    .toContainEqual(['listeningresult', { text: 'una pizza', cancel: false }])
})
