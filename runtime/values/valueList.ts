// Named sets of constants. Code reads the members (`vlStatoOrdine.Nuovo`). Pickers and screens read the items: each
// value with its text and, where it has them, a detail, a colour and an icon.

import { t } from '../../common/texts'
import type { ListItem as Choice } from '../../common/screens'
import type { LanguageMap } from '../../common/texts'

export type ListValue = string | number

/** A member that holds texts by their names. Only the statistics lists have some. */
export type NamedTexts = Readonly<Record<string, string>>

/** What a list says of one value. */
export interface ListItem extends Choice {
  v: ListValue
  /** The member's name, where it differs from the text. */
  on?: string
  /** Colour, "#" and six hexadecimal digits. */
  s?: string
  /** Name of an icon. */
  src?: string
}

/** A member with further descriptions besides its name. */
export interface DescribedMember extends Partial<Omit<ListItem, 'v' | 'on'>> {
  v: ListValue
  /** The id of the item's translation. Text, value and detail are then given in the reader's language. */
  id?: string
}

export type ListMembers = Readonly<Record<string, ListValue | NamedTexts | DescribedMember>>

/**
 * The reader of a list, normally a session, whose language decides the texts. Without one the default texts are given.
 */
export interface ListReader {
  readonly langCode?: string | undefined
  readonly application: { readonly i18m: LanguageMap }
}

export interface ListOperations<Name extends string = string> {
  /** New items in the order of the members. */
  getValues(reader?: ListReader): ListItem[]
  /** The item of exactly this value: the text "1" is not the number 1. */
  decodeValue(value: unknown, reader?: ListReader): ListItem | undefined
  /** The text of this value, empty for an unknown one. */
  getText(value: unknown, reader?: ListReader): string
  /** The value of a member, in the reader's language where it is translated. */
  getValue(name: Name, reader?: ListReader): ListValue
}

export type ValueList<Members extends ListMembers = ListMembers> = {
  readonly [Name in keyof Members]: Members[Name] extends { v: infer Value } ? Value : Members[Name]
} & ListOperations<keyof Members & string>

export function valueList<const Members extends ListMembers>(members: Members): ValueList<Members> {
  const described = new Map(Object.entries(members).map(([name, member]) => [name, describe(member)]))
  const getValues = (reader?: ListReader): ListItem[] =>
    [...described].map(([name, member]) => makeItem(name, member, reader))
  const decodeValue = (value: unknown, reader?: ListReader): ListItem | undefined =>
    getValues(reader).find((item) => item.v === value)
  const operations: ListOperations = {
    getValues,
    decodeValue,
    getText: (value, reader) => decodeValue(value, reader)?.n ?? '',
    getValue: (name, reader) => makeItem(name, described.get(name)!, reader).v,
  }
  const values = Object.entries(members).map(([name, member]) => [
    name,
    isDescribed(member) ? member.v : member,
  ])
  return Object.freeze({ ...Object.fromEntries(values), ...operations }) as ValueList<Members>
}

/** A list whose values are the names of its members. */
export function nameList<const Names extends readonly string[]>(
  ...names: Names
): ValueList<{ [Name in Names[number]]: Name }> {
  return valueList(Object.fromEntries(names.map((name) => [name, name]))) as unknown as ValueList<{
    [Name in Names[number]]: Name
  }>
}

/** A description in two languages, in the form that the development environment reads. */
export function bilingual(italian: string, english: string): string {
  return `||lang=it||\n${italian}\n||lang=en||\n${english}`
}

/** A sentence of such a description with what there is to know besides. Names that it refers to stand between "@-" and "-@". */
export function withNotes(sentence: string, notes: string): string {
  return `${sentence}\n@--\n${notes}`
}

function describe(member: ListMembers[string]): DescribedMember {
  if (isDescribed(member)) return member
  return { v: typeof member === 'object' ? recordText(member) : member }
}

function isDescribed(member: ListMembers[string]): member is DescribedMember {
  return typeof member === 'object' && 'v' in member
}

function makeItem(name: string, { id, n, v, ...rest }: DescribedMember, reader?: ListReader): ListItem {
  const item: ListItem = { n: n ?? name, v, ...(n === undefined ? {} : { on: name }), ...rest }
  if (id === undefined || !reader) return item
  const translate = <T>(part: string, text: T): T | string =>
    t({ id: `${id}&${part}`, t: text, lc: reader.langCode ?? '' }, reader.application.i18m)
  item.n = translate('text', item.n)
  item.v = translate('value', item.v)
  if (item.d !== undefined) item.d = translate('detail', item.d)
  return item
}

function recordText(record: NamedTexts): string {
  const entries = Object.entries(record).map(([name, text]) => `${name}:"${text}"`)
  return `{${entries.join(',')}}`
}
