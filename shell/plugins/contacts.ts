// The phone's address book. The phone can't change a contact in place, so a changed one is made anew.

import { registerPlugin } from '@capacitor/core'
import { plainText } from '../../common/texts'
import { isRecord } from '../../common/values'
import type { AdapterOf } from './adapter'

type Fields = Record<string, unknown>

interface ContactsPlugin {
  requestPermissions(): Promise<{ contacts: string }>
  getContacts(options: object): Promise<{ contacts: Fields[] }>
  createContact(options: object): Promise<{ contactId: string }>
  deleteContact(options: object): Promise<void>
}

/** Its package belongs to shell/package.json. */
const Contacts = registerPlugin<ContactsPlugin>('Contacts')

const ALL = ['name', 'organization', 'birthday', 'phones', 'emails', 'urls', 'postalAddresses', 'image']
const DEFAULT = [
  'id',
  'name',
  'nickname',
  'phoneNumbers',
  'emails',
  'addresses',
  'organizations',
  'birthday',
  'photos',
  'urls',
]
const NOT_FOUND = 'not found'

export const contacts = (): AdapterOf<'contacts'> => ({
  operations: {
    async find({ filter, fieldsToReturn, fieldsToMatch }) {
      const wanted = plainText(filter ?? '').toLowerCase()
      const [returned, matched] = [namesIn(fieldsToReturn) ?? DEFAULT, namesIn(fieldsToMatch) ?? DEFAULT]
      const found = (await readAll()).filter((contact) =>
        matched.some((name) =>
          JSON.stringify(contact[name] ?? '')
            .toLowerCase()
            .includes(wanted),
        ),
      )
      return found.map((contact) => Object.fromEntries(returned.map((name) => [name, contact[name]])))
    },
    read: async ({ id }) => (await readAll()).find((contact) => contact.id === id),
    async create({ info }) {
      if (!isRecord(info)) throw new Error('unknown error')
      await store(info)
      return 'success'
    },
    async update({ id, info }) {
      const known = (await readAll()).find((contact) => contact.id === id)
      if (!known) return NOT_FOUND
      const changes = isRecord(info) ? info : {}
      const merged = Object.entries(changes).map(([name, value]) => [name, mergedList(known[name], value)])
      await store({ ...known, ...(Object.fromEntries(merged) as Fields) })
      await Contacts.deleteContact({ contactId: id })
      return 'success'
    },
    async delete({ id }) {
      if (!(await readAll()).some((contact) => contact.id === id)) return NOT_FOUND
      await Contacts.deleteContact({ contactId: id })
      return 'success'
    },
  },
})

async function readAll(): Promise<Fields[]> {
  if ((await Contacts.requestPermissions()).contacts === 'denied') throw new Error('permission denied')
  const projection = Object.fromEntries(ALL.map((name) => [name, true]))
  return (await Contacts.getContacts({ projection })).contacts.map(toApp)
}

async function store(info: Fields): Promise<void> {
  await Contacts.createContact({ contact: toPhone(info) })
}

/** Entries of a list with an id are changed, those without one are added. */
function mergedList(known: unknown, given: unknown): unknown {
  if (!Array.isArray(known) || !Array.isArray(given)) return given
  const entries = given.filter(isRecord)
  const changed = (known as Fields[]).map((entry) => ({
    ...entry,
    ...entries.find(({ id }) => id === entry.id),
  }))
  return [...changed, ...entries.filter(({ id }) => id === undefined)]
}

function toApp({
  contactId,
  name,
  phones,
  emails,
  postalAddresses,
  organization,
  image,
  urls,
  birthday,
}: Fields): Fields {
  const { given, middle, family, display } = recordOf(name)
  const { company, department, jobTitle } = recordOf(organization)
  return {
    id: contactId,
    name: { givenName: given, middleName: middle, familyName: family, formatted: display },
    phoneNumbers: listOf(phones, ({ type, number }) => ({ type, value: number })),
    emails: listOf(emails, ({ type, address }) => ({ type, value: address })),
    urls: (Array.isArray(urls) ? urls : []).map((value: unknown, id) => ({
      id: String(id),
      type: 'other',
      value,
    })),
    addresses: listOf(postalAddresses, ({ type, street, city, region, postcode, country }) => ({
      type,
      streetAddress: street,
      locality: city,
      region,
      postalCode: postcode,
      country,
    })),
    organizations: company ? [{ id: '0', type: 'work', name: company, department, title: jobTitle }] : [],
    birthday,
    photos: recordOf(image).base64String
      ? [{ id: '0', type: 'base64', value: recordOf(image).base64String }]
      : [],
  }
}

function toPhone({ name, phoneNumbers, emails, urls, addresses, organizations, birthday }: Fields): Fields {
  const { givenName, middleName, familyName } = recordOf(name)
  const {
    name: company,
    department,
    title,
  } = recordOf(Array.isArray(organizations) ? organizations[0] : undefined)
  return {
    name: { given: givenName, middle: middleName, family: familyName },
    phones: listOf(phoneNumbers, ({ type = 'mobile', value }) => ({ type, number: value })),
    emails: listOf(emails, ({ type = 'home', value }) => ({ type, address: value })),
    urls: listOf(urls, ({ value }) => ({ value })).map(({ value }) => value),
    postalAddresses: listOf(addresses, (address) => ({
      type: address.type ?? 'home',
      street: address.streetAddress,
      city: address.locality,
      region: address.region,
      postcode: address.postalCode,
      country: address.country,
    })),
    ...(company !== undefined && { organization: { company, department, jobTitle: title } }),
    ...(isRecord(birthday) && { birthday }),
  }
}

/** Each entry gets an id, by which an app can change it. */
function listOf(entries: unknown, convert: (entry: Fields) => Fields): Fields[] {
  const found = Array.isArray(entries) ? entries.filter(isRecord) : []
  return found.map((entry, id) => ({ id: String(id), ...convert(entry) }))
}

function namesIn(list: unknown): string[] | undefined {
  return Array.isArray(list) ? list.map(plainText) : undefined
}

function recordOf(value: unknown): Fields {
  return isRecord(value) ? value : {}
}
