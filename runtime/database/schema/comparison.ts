// Finds out what has become of each object of a definition. Objects are matched by their ids, so that a renamed one is
// kept, and by their names only where no id fits.

export interface Identified {
  readonly id: string
  readonly name: string
}

export interface Comparison<T> {
  readonly gone: readonly T[]
  /** Each object that stays, as it was and as it is wanted. */
  readonly kept: readonly (readonly [before: T, after: T])[]
  readonly added: readonly T[]
}

export function compare<T extends Identified>(
  before: readonly T[] = [],
  after: readonly T[] = [],
): Comparison<T> {
  const predecessors = new Map<T, T>()
  const free = new Set(before)
  // All ids are compared first: a new object may have the name that another one gave up.
  for (const key of ['id', 'name'] as const) {
    for (const wanted of after) {
      const found = !predecessors.has(wanted) && [...free].find((object) => object[key] === wanted[key])
      if (!found) continue
      predecessors.set(wanted, found)
      free.delete(found)
    }
  }
  return {
    gone: [...free],
    kept: after.flatMap((wanted) => {
      const found = predecessors.get(wanted)
      return found ? [[found, wanted] as const] : []
    }),
    added: after.filter((wanted) => !predecessors.has(wanted)),
  }
}

/**
 * What renames the kept objects, one after the other. When another object still has the new name, that object first gets a
 * free one.
 */
export function renames<T extends Identified, Renaming>(
  kept: Comparison<T>['kept'],
  isSame: (first: string, second: string) => boolean,
  rename: (from: string, to: string) => Renaming,
): Renaming[] {
  const renamed = kept.filter(([before, after]) => !isSame(before.name, after.name))
  const isWanted = (name: string): boolean => renamed.some(([, after]) => isSame(name, after.name))
  const names = renamed.map(([{ id, name }, after]) => ({
    from: name,
    free: isWanted(name) ? `z_${id}` : name,
    to: after.name,
  }))
  return [
    ...names.filter(({ from, free }) => from !== free).map(({ from, free }) => rename(from, free)),
    ...names.map(({ free, to }) => rename(free, to)),
  ]
}
