// The settings of a widget while somebody edits them. A name can lead into records: "plugins.legend.display".

import { asRecord } from '../../../common/values'

type Settings = Readonly<Record<string, unknown>>

export class Draft {
  private readonly edited = new Map<string, unknown>()

  /** `others`: hold where the current ones say nothing, and are not edited here. */
  constructor(
    private readonly current: Settings,
    private readonly others: Settings = {},
  ) {}

  get(name: string, usual: unknown): unknown {
    if (this.edited.has(name)) return this.edited.get(name)
    return valueAt(this.current, name) ?? valueAt(this.others, name) ?? usual
  }

  set(name: string, value: unknown): void {
    this.edited.set(name, value)
  }

  /** Whether somebody has edited any option, or one with such a name. */
  isEdited(names = /./): boolean {
    return [...this.edited.keys()].some((name) => names.test(name))
  }

  /** All settings with what has been edited. Those from before stay as they are. */
  get settings(): Settings {
    let settings = this.current
    for (const [name, value] of this.edited) settings = withValue(settings, name.split('.'), value)
    return settings
  }
}

export function valueAt(settings: unknown, name: string): unknown {
  let at = settings
  for (const part of name.split('.')) {
    if (typeof at !== 'object' || at === null || !Object.hasOwn(at, part)) return undefined
    at = Reflect.get(at, part)
  }
  return at
}

function withValue(settings: Settings, [name = '', ...rest]: readonly string[], value: unknown): Settings {
  const before = Object.hasOwn(settings, name) ? settings[name] : undefined
  return {
    ...settings,
    [name]: rest.length === 0 ? value : withValue(asRecord(before), rest, value),
  }
}
