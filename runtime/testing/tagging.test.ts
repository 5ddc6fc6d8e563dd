/*
 * Sends a test's questions through the session's event handling and checks the commands that
 * answer them. Each question follows `setTestAuto` in the same message, since answers are given
 * only while a test is on, and that depends on the parameter `development`.
 */
import { expect, test, vi } from 'vitest'
import { openSession } from '../../test/support/session'
import { handleEvents } from '../session/eventHandling'
import { input, box, screenOf } from '../view/design'

class Form extends screenOf('Form', {
  title: box({ text: 'Buongiorno' }),
  pwd: input({ type: 'password' }),
}) {}

/**
 * `content` is a function because the element ids are known only once the form is shown. The first
 * `sent` removes the commands of showing it, so what is returned holds only answers.
 */
async function ask(development: string, id: string, content: (form: Form) => unknown): Promise<unknown[]> {
  const { application, session, sent } = openSession()
  application.params = { development }
  application.logWriter = () => undefined
  const form = session.show(Form)
  form.pwd.value = 'segreta'
  await sent()
  handleEvents(session, { sid: session.id, content: [{ id: 'setTestAuto' }, { id, content: content(form) }] })
  // The tagging module is imported on demand, so the answer comes only after that import.
  await vi.dynamicImportSettled()
  return sent()
}

test('a test learns what an element holds, but no password', async () => {
  const properties = (form: Form): unknown => ({ elId: form.pwd.id })
  const [answer] = await ask('true', 'getTestProperties', properties)
  expect(answer).toMatchObject({
    cnt: { content: { data: { props: { type: 'password', value: '********' } } } },
  })
  expect(JSON.stringify(answer)).not.toContain('segreta')
  // Nobody learns anything from a server for users.
  expect(await ask('', 'getTestProperties', properties)).toEqual([])
})

test('recorded values are compared with those of now', async () => {
  const properties = [
    { name: 'innerText', value: 'Buonasera' },
    { name: 'visible', value: true },
    { name: 'app', value: 'x' },
  ]
  // A missing element counts as an error only through its properties. The third tag has none, so
  // its result says just that the element wasn't found.
  const tags = (form: Form): unknown => [
    { elId: form.title.id, elName: 'title', properties },
    { elId: 'gone', elName: 'old', properties: [{ name: 'innerText', value: 0 }] },
    { elId: 'gone' },
  ]
  const [answer] = await ask('true', 'calculateTagResults', tags)
  expect(answer).toMatchObject({
    cnt: [
      {
        error: true,
        elName: 'title',
        props: [
          { propName: 'innerText', oldValue: 'Buonasera', newValue: 'Buongiorno' },
          // The runtime's own members are nobody's business.
          { propName: 'app', oldValue: 'x', newValue: 'undefined' },
        ],
      },
      { elNotFound: true, error: true, props: [{ oldValue: 'undefined', newValue: 'undefined' }] },
      { elId: 'gone', elNotFound: true },
    ],
  })
})
