// Changes a contact in the phone's address book where it is, so that it keeps what apps don't know of it, such as its groups and
// its ringtone.

import { registerPlugin } from '@capacitor/core'
import { plainText } from '../../common/texts'
import { asRecord, isRecord } from '../../common/values'

type Fields = Readonly<Record<string, unknown>>

/** For Android the project brings it along: see `tools/phone/ContactRows.java`. */
export const ContactRows = registerPlugin<{
  pick(): Promise<{ contactId?: string }>
  texts(options: { kind: string }): Promise<Readonly<Record<string, string>>>
  replace(options: { contactId: string; changes: readonly Replaced[] }): Promise<void>
}>('ContactRows')

/** For iPhones. Its package belongs to shell/package.json. On Android it would lose the rest of the contact. */
export const CapacitorContacts = registerPlugin<{
  pickContact(): Promise<{ contacts: { id: string }[] }>
  updateContactById(options: { id: string; contact: Fields }): Promise<void>
}>('CapacitorContacts')

interface Replaced {
  kind: string
  type?: string
  keepsOthers?: boolean
  rows: readonly Record<string, string>[]
}

/** No plugin for iPhones tells or changes it. */
export const NO_NICKNAME = 'not supported: nickname'

/** `changes`: only what is new, in the words of the plugin that reads contacts. Lists are complete. */
export async function changeContact(system: string, contactId: string, changes: Fields): Promise<void> {
  if (system === 'ios') {
    if (changes.nickname) throw new Error(NO_NICKNAME)
    await CapacitorContacts.updateContactById({ id: contactId, contact: forIphone(changes) })
  } else await ContactRows.replace({ contactId, changes: rowsOf(changes) })
}

// --- Android ---

/** For a new contact. Android may have joined it with one of the same name, which has a nickname already. */
export async function addNickname(contactId: string, nickname: unknown): Promise<void> {
  const changes = rowsOf({ nickname }).map((change) => ({ ...change, keepsOthers: true }))
  await ContactRows.replace({ contactId, changes })
}

/** What a row of a contact tells. */
export const kindOf = (name: string): string => `vnd.android.cursor.item/${name}`

/** Its numbers for the types of entries are their places here. */
const PHONE_TYPES =
  'custom home mobile work fax_work fax_home pager other callback car company_main isdn main other_fax radio telex tty_tdd work_mobile work_pager assistant mms'
const EMAIL_TYPES = 'custom home work other mobile'
const ADDRESS_TYPES = 'custom home work other'
const OTHER_SITE = '7'
const BIRTHDAY = '3'

interface Kind {
  kind: string
  /** The columns of its fields. */
  columns: Readonly<Record<string, string>>
  types?: string
}

const ENTRY = { label: 'data3' }
const KINDS: Readonly<Record<string, Kind>> = {
  name: {
    kind: 'name',
    columns: { given: 'data2', family: 'data3', prefix: 'data4', middle: 'data5', suffix: 'data6' },
  },
  organization: {
    kind: 'organization',
    columns: { company: 'data1', jobTitle: 'data4', department: 'data5' },
  },
  phones: { kind: 'phone_v2', columns: { ...ENTRY, number: 'data1' }, types: PHONE_TYPES },
  emails: { kind: 'email_v2', columns: { ...ENTRY, address: 'data1' }, types: EMAIL_TYPES },
  postalAddresses: {
    kind: 'postal-address_v2',
    columns: {
      ...ENTRY,
      street: 'data4',
      neighborhood: 'data6',
      city: 'data7',
      region: 'data8',
      postcode: 'data9',
      country: 'data10',
    },
    types: ADDRESS_TYPES,
  },
}

function rowsOf({ nickname, urls, birthday, image, ...others }: Fields): Replaced[] {
  const changes = Object.entries(others).flatMap(([name, value]) => {
    const known = KINDS[name]
    return known
      ? [{ kind: known.kind, rows: [value].flat().map((entry) => rowOf(known, asRecord(entry))) }]
      : []
  })
  const further: Replaced[] = [
    ...(nickname === undefined
      ? []
      : [{ kind: 'nickname', rows: nickname ? [{ data1: plainText(nickname) }] : [] }]),
    ...(Array.isArray(urls)
      ? [{ kind: 'website', rows: urls.map((url) => ({ data1: plainText(url), data2: OTHER_SITE })) }]
      : []),
    ...(isRecord(birthday)
      ? [
          {
            kind: 'contact_event',
            type: BIRTHDAY,
            rows: [{ data1: dayOf(birthday), data2: BIRTHDAY }],
          },
        ]
      : []),
    ...(isRecord(image) ? [{ kind: 'photo', rows: [{ data15: plainText(image.base64String) }] }] : []),
  ]
  return [...changes, ...further].map((each) => ({ ...each, kind: kindOf(each.kind) }))
}

function rowOf({ columns, types }: Kind, entry: Fields): Record<string, string> {
  const filled = Object.entries(columns).filter(([name]) => entry[name] !== undefined && entry[name] !== null)
  const row = Object.fromEntries(filled.map(([name, column]) => [column, plainText(entry[name])]))
  if (types) row.data2 = String(Math.max(types.split(' ').indexOf(plainText(entry.type)), 0))
  if (entry.isPrimary === true) row.is_primary = '1'
  return row
}

/** A birthday may have no year. */
function dayOf({ day, month, year }: Fields): string {
  const [days, months] = [day, month].map((part) => plainText(part).padStart(2, '0'))
  return `${year ? plainText(year).padStart(4, '0') : '-'}-${months}-${days}`
}

// --- iPhones ---

const NAMES = {
  given: 'givenName',
  middle: 'middleName',
  family: 'familyName',
  prefix: 'namePrefix',
  suffix: 'nameSuffix',
}
const LISTS: Readonly<Record<string, [list: string, names: Readonly<Record<string, string>>]>> = {
  phones: ['phoneNumbers', { number: 'value' }],
  emails: ['emailAddresses', { address: 'value' }],
  postalAddresses: ['postalAddresses', { region: 'state', postcode: 'postalCode' }],
}

function forIphone({ name, organization, urls, birthday, image, ...lists }: Fields): Fields {
  const { company, jobTitle } = asRecord(organization)
  return {
    ...(isRecord(name) &&
      Object.fromEntries(Object.entries(NAMES).map(([each, other]) => [other, name[each] ?? '']))),
    ...(company !== undefined && { organizationName: company }),
    ...(jobTitle !== undefined && { jobTitle }),
    ...Object.fromEntries(
      Object.entries(LISTS)
        .filter(([list]) => Array.isArray(lists[list]))
        .map(([list, [other, names]]) => [
          other,
          (lists[list] as Fields[]).map((entry) => ({
            ...Object.fromEntries(Object.entries(entry).map(([each, value]) => [names[each] ?? each, value])),
            type: plainText(entry.type ?? 'other')
              .replace(/^(fax)_(.*)/, '$2_$1')
              .toUpperCase(),
          })),
        ]),
    ),
    ...(Array.isArray(urls) && { urlAddresses: urls.map((value) => ({ value, type: 'OTHER' })) }),
    ...(isRecord(birthday) && { birthday }),
    ...(isRecord(image) && { photo: image.base64String }),
  }
}
