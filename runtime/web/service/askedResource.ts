// Cuts the address of a request into its parts. Each part is only decoded then, so that a value may hold any sign.

import { serviceError } from './serviceErrors'

export interface AskedResource {
  /** The set or operation. Empty: the service itself. */
  readonly name: string
  /** What stands in the brackets behind the name. */
  readonly key: string | undefined
  /** What follows: a list of children, an operation of the document. */
  readonly below: readonly string[]
  /** The options of the query in their order. */
  readonly options: readonly Option[]
}

export type Option = readonly [name: string, value: string]

const NAME_AND_KEY = /^([^()]*)(?:\((.*)\))?$/s

export function readAddress(url: string): AskedResource {
  const [path = ''] = url.split('?', 1)
  // The first two are what comes before and behind the first slash: nothing, and the name of the service.
  const segments = path.split('/').slice(2)
  while (segments.at(-1) === '') segments.pop()
  const [first = '', ...below] = segments.map(decode)
  const [, name, key] = NAME_AND_KEY.exec(first) ?? []
  if (name === undefined) throw serviceError('malformedRequest')
  return { name, key, below, options: rawOptions(url).map(readOption) }
}

/** Some programs write the key as steps of the path. `count`: the number of its values. */
export function withKeySteps(resource: AskedResource, count: number): AskedResource {
  const { below } = resource
  const key = below.slice(0, count).map((value) => `'${value.replaceAll("'", "''")}'`)
  return { ...resource, key: key.join(), below: below.slice(count) }
}

/** The options as they were sent. */
export function rawOptions(url: string): string[] {
  const start = url.indexOf('?')
  return start < 0
    ? []
    : url
        .slice(start + 1)
        .split('&')
        .filter((option) => option !== '')
}

export function readOption(raw: string): Option {
  const [name = ''] = raw.split('=', 1)
  const value = raw.slice(name.length + 1)
  return [decode(name), decode(value.replaceAll('+', ' '))]
}

function decode(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    throw serviceError('malformedRequest')
  }
}
