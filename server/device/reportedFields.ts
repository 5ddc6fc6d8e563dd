// Fields that a renderer or the native shell reports become fields of the device object or of a plugin, whatever
// their names. What the object itself is made of, and the handlers that the app sets on it, are not theirs to change.

export class ReportedFields {
  private readonly own: ReadonlySet<string>

  /** To be made when the target has all its own fields. */
  constructor(private readonly target: object) {
    this.own = new Set(Object.getOwnPropertyNames(target))
  }

  /** Takes over the allowed fields and gives the names of the others. */
  assign(fields: Readonly<Record<string, unknown>>): string[] {
    const refused: string[] = []
    for (const [name, value] of Object.entries(fields)) {
      if (this.isOwn(name)) refused.push(name)
      else Reflect.set(this.target, name, value)
    }
    return refused
  }

  private isOwn(name: string): boolean {
    const isHandler = /^on[A-Z]/.test(name)
    return isHandler || this.own.has(name) || name in (Object.getPrototypeOf(this.target) as object)
  }
}
