// The phone's address book.

import { Capacitor, registerPlugin } from '@capacitor/core'
import { plainText } from '../../common/texts'
import { asRecord, isRecord } from '../../common/values'
import type { Launcher } from '../launcher/launcher'
import type { AdapterOf } from './adapter'
import {
  addNickname,
  CapacitorContacts,
  changeContact,
  ContactRows,
  kindOf,
  NO_NICKNAME,
} from './contactChanges'

type Fields = Record<string, unknown>

interface ContactsPlugin {
  requestPermissions(): Promise<{ contacts: string }>
  getContacts(options: object): Promise<{ contacts: Fields[] }>
  createContact(options: object): Promise<{ contactId: string }>
  deleteContact(options: object): Promise<void>
}

/** Its package belongs to shell/package.json. */
const Contacts = registerPlugin<ContactsPlugin>('Contacts')

/** Lists of a contact: their name on the phone, and there the names of what an entry has. */
const LISTS: Readonly<
  Record<string, { list: string; type: string; names: Readonly<Record<string, string>> }>
> = {
  phoneNumbers: { list: 'phones', type: 'mobile', names: { value: 'number' } },
  emails: { list: 'emails', type: 'home', names: { value: 'address' } },
  addresses: {
    list: 'postalAddresses',
    type: 'home',
    names: {
      streetAddress: 'street',
      locality: 'city',
      region: 'region',
      postalCode: 'postcode',
      country: 'country',
    },
  },
}
/**
 * From the app's names to the phone's. `toApp` reads the table backwards, so no two names may
 * share a value. The values must also be those that `contactChanges.ts` knows.
 */
const NAME = {
  givenName: 'given',
  middleName: 'middle',
  familyName: 'family',
  honorificPrefix: 'prefix',
  honorificSuffix: 'suffix',
}
const ORGANIZATION = { name: 'company', department: 'department', title: 'jobTitle' }
/**
 * Names in what `toApp` returns. They serve both for searching and for answering when the app
 * gives no list of its own.
 */
const DEFAULT = [
  'id',
  'name',
  'nickname',
  ...Object.keys(LISTS),
  'organizations',
  'birthday',
  'photos',
  'urls',
]
/**
 * An answer, not an error: the app gets it as the result.
 */
const NOT_FOUND = 'not found'

export const contacts = ({ system }: Launcher): AdapterOf<'contacts', 'pick'> => ({
  operations: {
    // The picker tells only an id. The contact is then read like any other, so that the app gets
    // the same shape as from `find`.
    async pick() {
      // The plugin for both systems never answers when nobody is picked.
      const id =
        system === 'ios'
          ? (await CapacitorContacts.pickContact()).contacts[0]?.id
          : (await ContactRows.pick()).contactId
      const picked = id && (await find(id))
      return picked ? toApp(picked) : {}
    },
    // An empty filter is part of every text, so it matches everybody as long as there is a field
    // to match.
    async find({ filter, fieldsToReturn, fieldsToMatch }) {
      const wanted = plainText(filter ?? '').toLowerCase()
      // Only a missing list gets the default. An empty `fieldsToMatch` stays empty, and then
      // nobody is found.
      const [returned, matched] = [namesIn(fieldsToReturn) ?? DEFAULT, namesIn(fieldsToMatch) ?? DEFAULT]
      const has = (value: unknown): boolean => textOf(value).toLowerCase().includes(wanted)
      const found = (await readAll())
        .map(toApp)
        .filter((contact) => matched.some((name) => has(contact[name])))
      return found.map((contact) => Object.fromEntries(returned.map((name) => [name, contact[name]])))
    },
    // An unknown id gives undefined here, not the text that `update` and `delete` answer.
    async read({ id }) {
      const found = await find(id)
      return found && toApp(found)
    },
    async create({ info }) {
      if (!isRecord(info)) throw new Error('unknown error')
      // Nothing is known of a new contact, so its lists hold just the entries without an id. The
      // nickname is taken out because it is stored on its own, once the contact has an id.
      const { nickname, ...contact } = changesOf({}, info)
      // This must come before `createContact`, or a refused call would leave a contact behind.
      if (nickname && system === 'ios') throw new Error(NO_NICKNAME)
      const { contactId } = await Contacts.createContact({ contact })
      if (nickname) await addNickname(contactId, nickname)
      return 'success'
    },
    async update({ id, info }) {
      const known = await find(id)
      if (!known) return NOT_FOUND
      // The known contact is needed because lists are written complete: what `changesOf` doesn't
      // carry over from it would be lost.
      await changeContact(system, plainText(id), changesOf(known, asRecord(info)))
      return 'success'
    },
    async delete({ id }) {
      const known = await find(id)
      if (!known) return NOT_FOUND
      await Contacts.deleteContact({ contactId: known.contactId })
      return 'success'
    },
  },
})

/** What people read of a field: neither its names and types, nor the data of a picture. */
function textOf(value: unknown): string {
  // The line breaks keep a filter from matching across two fields: "Ada" and "Neri" don't give
  // "adaneri".
  if (Array.isArray(value)) return value.map(textOf).join('\n')
  if (!isRecord(value)) return plainText(value ?? '')
  const { id: _id, type, ...texts } = value
  return type === 'base64' ? '' : Object.values(texts).map(textOf).join('\n')
}

async function readAll(): Promise<Fields[]> {
  // Only a plain refusal stops here; with another answer the phone is asked for its contacts.
  if ((await Contacts.requestPermissions()).contacts === 'denied') throw new Error('permission denied')
  const { contacts: found } = await Contacts.getContacts({ projection: projection() })
  if (Capacitor.getPlatform() !== 'android') return found
  const nicknames = await ContactRows.texts({ kind: kindOf('nickname') })
  // A contact without a nickname gets undefined, which `textOf` reads as an empty text.
  return found.map((contact) => ({ ...contact, nickname: nicknames[plainText(contact.contactId)] }))
}

async function find(id: unknown): Promise<Fields | undefined> {
  // Reads the whole address book for one contact. The comparison is strict: the number 7 doesn't
  // find the contact "7".
  return (await readAll()).find(({ contactId }) => contactId === id)
}

/** What the phone shall tell. */
function projection(): object {
  // The lists come from `LISTS`, so one added there is asked for as well. Nicknames are missing
  // because `readAll` adds them.
  const names = [
    'name',
    'organization',
    'birthday',
    'urls',
    'image',
    ...Object.values(LISTS).map(({ list }) => list),
  ]
  // An iPhone gives notes only to apps that its maker has allowed it.
  if (Capacitor.getPlatform() !== 'ios') names.push('note')
  return Object.fromEntries(names.map((name) => [name, true]))
}

/** The entries of a list get an id, by which an app can change them. */
function toApp({ contactId, name, nickname, organization, birthday, urls, image, ...lists }: Fields): Fields {
  // For example `{ company: 'X', jobTitle: 'Y' }` becomes `{ name: 'X', title: 'Y' }`. Without a
  // company the app gets no organization, even if there is a job title.
  const company = translated(asRecord(organization), swapped(ORGANIZATION))
  const picture = asRecord(image).base64String
  // An entry's id is its place in the list as just read. `changesOf` counts the same way, so both
  // must filter the lists alike, or a change would hit another entry.
  return {
    id: contactId,
    name: { ...translated(asRecord(name), swapped(NAME)), formatted: asRecord(name).display },
    nickname,
    ...Object.fromEntries(
      Object.entries(LISTS).map(([title, { list, names }]) => [
        title,
        entriesOf(lists[list]).map((entry, id) => ({
          id: String(id),
          type: entry.type,
          ...translated(entry, swapped(names)),
        })),
      ]),
    ),
    urls: textsOf(urls).map((value, id) => ({ id: String(id), type: 'other', value })),
    organizations: company.name ? [{ id: '0', type: 'work', ...company }] : [],
    birthday,
    photos: picture ? [{ id: '0', type: 'base64', value: picture }] : [],
  }
}

/** What the app changes of the contact, as the phone stores it. Lists are complete. Entries without an id are new. */
function changesOf(known: Fields, info: Fields): Fields {
  // Holds only what the app gave; a field that is absent here is left alone.
  const contact: Fields = {}
  if (isRecord(info.name)) contact.name = translated(info.name, NAME)
  // An empty text counts as well: `rowsOf` makes it a nickname change without rows.
  if (typeof info.nickname === 'string') contact.nickname = info.nickname
  for (const [title, { list, type, names }] of Object.entries(LISTS)) {
    // The type is set only if given. Otherwise an undefined one would overwrite the known type
    // when the two are merged.
    const given = entriesOf(info[title]).map(({ id, ...entry }) => ({
      id,
      entry: { ...(entry.type !== undefined && { type: entry.type }), ...translated(entry, names) },
    }))
    // An empty list means no change, not that the entries shall go.
    if (given.length === 0) continue
    // Known entries keep their places and new ones follow. With `{ type: 'custom', number: '1' }`
    // known, `{ id: '0', value: '2' }` gives `{ type: 'custom', number: '2' }`, and `{ value: '3'
    // }` adds `{ type: 'mobile', number: '3' }`. An id that fits no place is ignored.
    contact[list] = [
      ...entriesOf(known[list]).map((entry, index) => ({
        ...entry,
        ...given.find(({ id }) => id === String(index))?.entry,
      })),
      ...given.filter(({ id }) => id === undefined).map(({ entry }) => ({ type, ...entry })),
    ]
  }
  const urls = entriesOf(info.urls)
  // The phone keeps addresses as bare texts, so a given entry replaces the whole text, or leaves
  // it if it has no value.
  if (urls.length > 0)
    contact.urls = [
      ...textsOf(known.urls).map((url, index) => urls.find(({ id }) => id === String(index))?.value ?? url),
      ...urls.filter(({ id }) => id === undefined).map(({ value }) => value),
    ]
  const [organization] = entriesOf(info.organizations)
  // Merged with the known one, so that a new title alone doesn't drop the company.
  if (organization)
    contact.organization = { ...asRecord(known.organization), ...translated(organization, ORGANIZATION) }
  if (info.birthday) contact.birthday = dayOf(info.birthday)
  const picture = entriesOf(info.photos)[0]?.value
  // The phone tells the kind of the picture before its data, but doesn't want to hear it.
  if (picture) contact.image = { base64String: plainText(picture).replace(/^data:.*?,/, '') }
  return contact
}

/** The day as the phone keeps it, which may have no year. Apps can also give a date, or its text. */
function dayOf(given: unknown): Fields {
  // A day that is already in parts passes unchanged, with or without a year. A `Date` could pass
  // for a record, too, so it is excluded.
  if (isRecord(given) && !(given instanceof Date)) return given
  const text = given instanceof Date ? given.toISOString() : plainText(given)
  // Without a time, it is the same day everywhere.
  const date = new Date(text.length === 10 ? `${text}T00:00` : text)
  if (Number.isNaN(date.getTime())) throw new Error('invalid argument')
  // Read in the phone's time zone. `getMonth` counts from 0, the address book from 1.
  return { day: date.getDate(), month: date.getMonth() + 1, year: date.getFullYear() }
}

/** The fields that the record has, by their other names. */
function translated(record: Fields, names: Readonly<Record<string, string>>): Fields {
  // Names that the table doesn't have are dropped, such as the id of an entry. Null is kept, as
  // only undefined counts as missing.
  const given = Object.entries(names).filter(([name]) => record[name] !== undefined)
  return Object.fromEntries(given.map(([name, other]) => [other, record[name]]))
}

function swapped(names: Readonly<Record<string, string>>): Record<string, string> {
  return Object.fromEntries(Object.entries(names).map(([name, other]) => [other, name]))
}

/**
 * What isn't a record is left out before anybody counts places, so ids refer to the filtered list.
 */
function entriesOf(list: unknown): Fields[] {
  return Array.isArray(list) ? list.filter(isRecord) : []
}

function textsOf(list: unknown): string[] {
  return Array.isArray(list) ? list.filter((text) => typeof text === 'string') : []
}

/**
 * Undefined, unlike an empty list, lets `find` fall back to its default.
 */
function namesIn(list: unknown): string[] | undefined {
  return Array.isArray(list) ? list.map(plainText) : undefined
}
