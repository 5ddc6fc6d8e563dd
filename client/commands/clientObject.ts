// Objects that commands can address, and the operations that they offer.

export interface ClientObject {
  readonly id: string
  /** Operations that commands may call. No other member can be reached from outside. */
  readonly commands: ReadonlySet<string>
}

type Operation = (...args: never[]) => unknown

export type OperationName<T> = { [K in keyof T]: T[K] extends Operation ? K : never }[keyof T] & string

/** The operations of a class with those of its base: `declareCommands<Tabs>(['select'], elementCommands)`. */
export function declareCommands<T>(
  names: readonly OperationName<T>[],
  inherited: ReadonlySet<string> = new Set(),
): ReadonlySet<string> {
  return new Set([...inherited, ...names])
}

/** Calls the operation if the object declares it; false when it doesn't. */
export function callOperation(target: ClientObject, name: string, args: unknown[]): boolean {
  if (!target.commands.has(name)) return false
  const operations = target as unknown as Record<string, (...args: unknown[]) => unknown>
  operations[name]!(...args)
  return true
}
