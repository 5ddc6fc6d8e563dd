// Adapters that only pass calls on to a plugin of the phone, as tables. Browsers refuse most of them, and say so.

import { registerPlugin } from '@capacitor/core'
import type { Adapter, AdapterOf, Operation, Parameters } from './adapter'

type PhonePlugin = Readonly<Record<string, (options?: object) => Promise<unknown>>>

interface PassedCall {
  /** The name of the operation in the phone's plugin. */
  to: string
  options?: (parameters: Parameters) => object
  answer?: (result: Readonly<Record<string, unknown>>) => unknown
}

export const statusBar = (): AdapterOf<'statusBar'> =>
  passOn('StatusBar', {
    show: { to: 'show' },
    hide: { to: 'hide' },
    setBackgroundColor: { to: 'setBackgroundColor', options: ({ color }) => ({ color }) },
    overlaysWebView: { to: 'setOverlaysWebView', options: ({ status }) => ({ overlay: status === true }) },
  })

/** `name`: the phone's plugin. Its package belongs to shell/package.json. */
function passOn<Names extends string>(name: string, calls: Record<Names, PassedCall>): Adapter<Names> {
  const plugin = registerPlugin<PhonePlugin>(name)
  const operation =
    ({ to, options, answer }: PassedCall): Operation =>
    async (parameters) => {
      const result = await plugin[to]!(options?.(parameters))
      return answer?.(result as Record<string, unknown>)
    }
  const entries = Object.entries<PassedCall>(calls).map(([id, call]) => [id, operation(call)])
  return { operations: Object.fromEntries(entries) as Adapter<Names>['operations'] }
}
