// Fields that a renderer or the native shell reports become fields of the device object or of a plugin, whatever
// their names. What the object itself is made of, and the handlers that the app sets on it, are not theirs to change.

/** Takes over the allowed fields and gives the names of the others. `own`: the fields that the target is made of. */
export function takeReported(
  target: object,
  fields: Readonly<Record<string, unknown>>,
  own: ReadonlySet<string>,
): string[] {
  const refused: string[] = []
  for (const [name, value] of Object.entries(fields)) {
    const isHandler = /^on[A-Z]/.test(name)
    if (isHandler || own.has(name) || name in (Object.getPrototypeOf(target) as object)) refused.push(name)
    else Reflect.set(target, name, value)
  }
  return refused
}
