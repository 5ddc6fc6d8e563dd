/*
 * Runs the contacts operations as an app would call them, against phones whose plugins are small
 * objects given to `open`. Each test checks what the app gets back, and through `phone.asked` what
 * the plugins were told. The first follows one contact through searching, changing, adding and
 * deleting; its steps share `known`, so the deletion has to come last. The second covers what an
 * iPhone refuses.
 */
import { expect, test } from 'vitest'
import { callPlugin } from '../../test/support/launcherPages'
import { nothing, pluginPhones } from '../../test/support/pluginPhones'

const { open } = pluginPhones()

test('a contact is changed where it is, so that it keeps what the app doesn’t know', async () => {
  // `getContacts` reads this variable anew at each call, and `deleteContact` puts a shorter list
  // in its place. So the last check sees what the deletion did.
  let known: Record<string, unknown>[] = [
    {
      contactId: '7',
      name: { given: 'Ada', family: 'Neri' },
      phones: [{ type: 'custom', label: 'Casa al mare', number: '1' }],
      emails: [{ type: 'home', address: 'ada@town.test' }],
    },
  ]
  const { phone, app } = await open({
    Contacts: {
      requestPermissions: () => ({ contacts: 'granted' }),
      getContacts: () => ({ contacts: known }),
      createContact: () => ({ contactId: '7' }),
      deleteContact({ contactId }: { contactId: string }) {
        known = known.filter((each) => each.contactId !== contactId)
      },
    },
    ContactRows: { replace: nothing, texts: () => ({ 7: 'Adina' }), pick: nothing },
  })
  const ask = (method: string, parameters: object): Promise<unknown> =>
    callPlugin(app, 'contacts', method, parameters)
  // "neri" is in the family name. "adina" comes only from `ContactRows.texts`, which tells
  // nicknames by contact id.
  for (const filter of ['neri', 'adina'])
    expect(await ask('find', { filter, fieldsToReturn: ['id'] })).toEqual({ result: [{ id: '7' }] })
  // The names of what a contact has are no texts of it.
  for (const filter of ['al', 'type']) expect(await ask('find', { filter })).toEqual({ result: [] })
  expect(await ask('pick', {})).toEqual({ result: {} })
  // The first number names place "0" and the second has no id. So the first changes a known entry,
  // which keeps its type and label, and the second is added. Emails aren't mentioned and must not
  // appear among the changes.
  const info = {
    name: { givenName: 'Ada' },
    nickname: 'Ad',
    phoneNumbers: [
      { id: '0', value: '2' },
      { type: 'work', value: '3' },
    ],
    birthday: { day: 1, month: 2 },
    photos: [{ value: 'data:image/png;base64,AAAA' }],
  }
  expect(await ask('update', { id: '7', info })).toEqual({ result: 'success' })
  const kind = (name: string): string => `vnd.android.cursor.item/${name}`
  expect(phone.asked.at(-1)).toEqual({
    call: 'ContactRows.replace',
    options: {
      contactId: '7',
      changes: [
        { kind: kind('name'), rows: [{ data2: 'Ada' }] },
        {
          kind: kind('phone_v2'),
          rows: [
            { data1: '2', data2: '0', data3: 'Casa al mare' },
            { data1: '3', data2: '3' },
          ],
        },
        { kind: kind('nickname'), rows: [{ data1: 'Ad' }] },
        { kind: kind('contact_event'), type: '3', rows: [{ data1: '--02-01', data2: '3' }] },
        { kind: kind('photo'), rows: [{ data15: 'AAAA' }] },
      ],
    },
  })
  // Month 1 of a `Date` is February, so both forms mean the same day.
  for (const birthday of ['1990-02-01', new Date(1990, 1, 1)]) {
    await ask('update', { id: '7', info: { birthday } })
    const rows = [{ data1: '1990-02-01', data2: '3' }]
    expect(phone.asked.at(-1)?.options).toMatchObject({ changes: [{ rows }] })
  }
  expect(await ask('update', { id: '7', info: { birthday: 'in May' } })).toEqual({
    error: 'invalid argument',
  })
  // Android may join a new contact with one that is there already.
  expect(await ask('create', { info: { nickname: 'Ad' } })).toEqual({ result: 'success' })
  const added = { kind: kind('nickname'), rows: [{ data1: 'Ad' }], keepsOthers: true }
  expect(phone.asked.at(-1)?.options).toEqual({ contactId: '7', changes: [added] })
  expect(await ask('delete', { id: 'nobody' })).toEqual({ result: 'not found' })
  expect(await ask('delete', { id: '7' })).toEqual({ result: 'success' })
  expect(known).toEqual([])
})

test('an iPhone says that it keeps no nicknames', async () => {
  // `update` looks for the contact before it changes anything, so contact 7 must be there for the
  // refusal to be reached.
  const contacts = { requestPermissions: nothing, getContacts: () => ({ contacts: [{ contactId: '7' }] }) }
  const { phone, app } = await open({ Contacts: { ...contacts, createContact: nothing } }, 'ios')
  for (const method of ['create', 'update'])
    expect(await callPlugin(app, 'contacts', method, { id: '7', info: { nickname: 'Ad' } })).toEqual({
      error: 'not supported: nickname',
    })
  // The refusal has to come first, or a contact without its nickname would stay behind.
  expect(phone.asked.map(({ call }) => call)).not.toContain('Contacts.createContact')
})
