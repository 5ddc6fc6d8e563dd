// Fields that a renderer or the native shell reports become fields of the device or of a plugin, whatever their names.
// They can't change the members that the object needs itself, nor the app's handlers.

/** Takes the allowed fields and gives the names of the others. `own`: the names of the target's own fields. */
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
