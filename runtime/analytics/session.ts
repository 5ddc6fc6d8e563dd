// What the records of use need of the session that they tell of.

import type { FS } from '../fs/fs'
import type { RoutineOwner } from '../errors/inBackground'
import type { LogLevel } from '../errors/log'

export interface Session extends RoutineOwner {
  readonly sessionName: string
  readonly cookies: Readonly<Record<string, unknown>>
  readonly fs: FS
  readonly runningSession: boolean
  /**
   * Null for a session without a channel, so ask for it before either method.
   */
  readonly sync: { isServerProxy(): boolean; getPerformanceLog(): Record<string, unknown> } | null
  /**
   * Each detail may be absent; an empty object is a valid device.
   */
  readonly device: {
    readonly language?: string | undefined
    readonly uuid?: string | undefined
    readonly platform?: string | undefined
    readonly version?: string | undefined
    readonly model?: string | undefined
    readonly operatingSystem?: string | undefined
    readonly operatingSystemVersion?: string | undefined
    readonly browserName?: string | undefined
    readonly browserVersion?: string | undefined
    readonly screenWidth?: number | undefined
    readonly screenHeight?: number | undefined
  }
  /**
   * Sessions of one application must give the same object: `openAnalytics` finds the recorders
   * that share a timer by its identity.
   */
  readonly application: RoutineOwner['application'] & {
    readonly info: Readonly<Record<string, unknown>>
    isOffline(): boolean
    log(level: LogLevel, message: string, sender?: string): void
  }
  setCookie(name: string, value: string, options: { exdays: number }): void
  /**
   * Texts to keep out of the records: in the message of an exception they are replaced by "…".
   */
  typedTexts(): readonly string[]
}
