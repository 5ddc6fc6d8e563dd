// How the adapters of device plugins are written. An adapter carries out what apps ask of one plugin. It's a function that
// makes a table of operations, and stands in the list `adapters.ts`.

import type { LS_COOKIES, PLUGINS, PluginOperations } from '../../common/devicePlugins'
import type { LauncherApp } from '../apps/app'
import type { Launcher } from '../launcher/launcher'
import type { DeviceCall } from './deviceCall'

export type Parameters = Readonly<Record<string, unknown>>

/**
 * The app gets what it gives or resolves to, or the text of its error. When the app doesn't wait for an answer, it only gets
 * errors. An operation can also answer by itself, with `call.reply`.
 */
export type Operation = (parameters: Parameters, call: DeviceCall) => unknown

export interface Adapter<Names extends string = string> {
  /** All that apps can call, by name. */
  readonly operations: Readonly<Record<Names, Operation>>
  /** Runs before the first app starts, which waits for it. */
  init?(): Promise<void> | void
  startApp?(app: LauncherApp): void
  /** Must end what the adapter does for this app, and for no other one. */
  stopApp?(app: LauncherApp): void
}

type Table = typeof PLUGINS & { lscookies: typeof LS_COOKIES }
type NamesOf<T extends PluginOperations> = (keyof T['answered'] | keyof T['sent']) & string

/** An adapter that has all operations that sessions know of the plugin. `More`: those that only others ask for. */
export type AdapterOf<Name extends keyof Table, More extends string = never> = Adapter<
  NamesOf<Table[Name]> | More
>

export type MakeAdapter = (launcher: Launcher) => Adapter
