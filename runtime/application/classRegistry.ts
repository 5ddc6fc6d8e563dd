// Classes by the text name they were registered under: "View", "ZOVIR.Negozio". Code that would otherwise import
// in a circle, and names that arrive from outside, are looked up here and nowhere else.

export type AnyClass = abstract new (...args: never[]) => object

export class ClassRegistry {
  private readonly classes = new Map<string, AnyClass>()
  private loadOthers: (() => Promise<void>) | undefined
  private others: Promise<void> | undefined
  private isWhole = true
  private readonly awaitsAll: (() => void)[] = []

  register(name: string, registered: AnyClass): void {
    const known = this.classes.get(name)
    if (known && known !== registered)
      throw new Error(
        `Two classes are called ${name}: screens, data classes and databases, too, need names of their own`,
      )
    this.classes.set(name, registered)
  }

  get(name: string): AnyClass | undefined {
    return this.classes.get(name)
  }

  /** The class of that name, which must derive from `base`. */
  find<T extends AnyClass>(name: string, base: T): T | undefined {
    const found = this.classes.get(name)
    return found && isDerived(found, base) ? found : undefined
  }

  /** Classes that the start doesn't need. `load` brings and registers them. */
  registerLater(load: () => Promise<void>): void {
    this.isWhole = false
    this.loadOthers = async () => {
      await load()
      this.isWhole = true
      for (const act of this.awaitsAll.splice(0)) act()
    }
  }

  /** Acts as soon as all classes are there. This doesn't load them. */
  onceWhole(act: () => void): void {
    if (this.isWhole) act()
    else this.awaitsAll.push(act)
  }

  /** Resolves when all classes are there. After a failure the next call tries again. */
  loadAll(): Promise<void> {
    this.others ??= this.loadOthers?.().catch((error: unknown) => {
      this.others = undefined
      throw error
    })
    return this.others ?? Promise.resolve()
  }

  names(): string[] {
    return [...this.classes.keys()]
  }
}

function isDerived<T extends AnyClass>(found: AnyClass, base: T): found is T {
  return found === base || found.prototype instanceof base
}
