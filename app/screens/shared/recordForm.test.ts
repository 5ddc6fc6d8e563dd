/*
 * Checks, with a small screen of its own, that `RecordForm` treats a segment like a text input,
 * and that a choice outlasts the page. A simulated change of the segment goes through the form
 * into the record, and from there into the state kept for the session. A second screen in the same
 * session, with a new record, must then read it back.
 */
import { expect, test, vi } from 'vitest'
import { openSession } from '../../../test/support/session'
import { PATIENCE } from '../../../test/support/patience'
import { box, content, page, screenOf, segment } from '../../../runtime'
import { register } from '../../app'
import { Cliente } from '../../data/accounts/cliente'
import { captioned, formField } from './forms'
import { RecordForm } from './recordForm'

const FIELDS = { Nome: formField({ label: 'Nome' }), Genere: captioned('Sesso', { field: segment() }) }

class Prova extends screenOf('Prova', {
  page: page({ children: { content: content({ children: { form: box({ children: FIELDS }) } }) } }),
}) {
  readonly record = new Cliente(this.app, { Nome: 'Ada', Genere: 'F' })
  private fields!: RecordForm<Cliente, keyof typeof FIELDS>

  override onBuild(): void {
    this.fields = new RecordForm(this, Cliente, this.page.content.form, FIELDS)
  }

  override onLoad(): void {
    this.fields.edit(this.record)
  }
}

test('any widget that shows a value can be a field, and keeps what its user has chosen when the page is loaded again', async () => {
  const { session } = openSession({ register })
  session.application.classes.register('Prova', Prova)
  const open = async (): Promise<Prova> => {
    const screen = session.createView('Prova', {}).show() as Prova
    const { field } = screen.page.content.form.Genere.item
    await vi.waitFor(() => expect(field.value).toBeTruthy(), { interval: 1, timeout: PATIENCE })
    return screen
  }
  const { page, record } = await open()
  const { Nome, Genere } = page.content.form
  expect([Nome.item.field.value, Genere.item.field.value]).toEqual(['Ada', 'F'])
  Genere.item.field.handleEvent({ id: 'chgProp', content: { name: 'value', value: 'A' } })
  expect(record.Genere).toBe('A')
  // This screen's record is created with 'F' again, so 'A' can only come from the kept state that
  // `edit` puts back. Closing the first screen before this would forget it.
  expect((await open()).record.Genere).toBe('A')
})
