// What the statistics server needs in a request. Whoever leaves something out hears it at once, and nothing is sent.

import { asRecord } from '../../common/values'
import type { Command } from './server'

type Fields = Readonly<Record<string, unknown>>
/**
 * The test passes on any truthy value, so `from: 0` counts as missing just as an absent `from`
 * does.
 */
type Need = readonly [missing: string, isThere: (given: Fields) => unknown]

/** Queries for what the server knows. They need no filter. */
const LISTS = new Set<unknown>(['apps', 'browsers', 'os', 'countries', 'languages', 'customEvents'])

/**
 * Wraps a test of the filter into a test of the whole request. For the categories in `LISTS` it
 * passes without looking at the filter.
 */
const inFilter =
  (isThere: (filter: Fields) => unknown) =>
  ({ category, filter }: Fields): unknown =>
    LISTS.has(category) || isThere(asRecord(filter))

/**
 * The order matters, since the first need that fails gives the message: `{}` is told of its
 * category, not of its filter. Commands without an entry are sent unchecked.
 */
const NEEDS: Partial<Record<Command, readonly Need[]>> = {
  query: [
    ['Cannot execute query: missing category property', ({ category }) => category],
    ['Cannot execute query: no filter set', ({ category, filter }) => LISTS.has(category) || filter],
    ['Cannot execute query: missing apps property in filter', inFilter(({ apps }) => apps)],
    ['Cannot execute query: missing from property in filter', inFilter(({ from }) => from)],
    ['Cannot execute query: missing to property in filter', inFilter(({ to }) => to)],
    [
      'Cannot execute query: bad compareWith property in filter',
      inFilter(({ compareWith }) => {
        // A comparison needs both ends of a period, or a build. Only `from` isn't enough.
        const { from, to, build } = asRecord(compareWith)
        return (from && to) || build
      }),
    ],
  ],
  setAlert: [
    ['Missing alertId property', ({ alertId }) => alertId],
    ['Missing appId property', ({ appId }) => appId],
  ],
}

/** Gives what is sent. */
export function completeRequest(command: Command, data: object = {}): object {
  // A copy, so that the caller's object stays as it is.
  const given: Fields = { ...data }
  for (const [missing, isThere] of NEEDS[command] ?? []) if (!isThere(given)) throw new Error(missing)
  if (command !== 'query') return given
  // `apps` is taken out to be put back as a list: 'shop' becomes ['shop'], and a list stays one.
  // Without it the key is left out.
  const { apps, ...filter } = asRecord(given.filter)
  return {
    ...given,
    params: asRecord(given.params),
    filter: { ...filter, ...(apps !== undefined && { apps: typeof apps === 'string' ? [apps] : apps }) },
  }
}
