// What sessions report of their use. Most sessions report nothing: they have nobody who takes it.

export interface Analytics {
  /** Where the records go. */
  serverUrl: string
  logEvent(event: UsageEvent | string, params?: Record<string, unknown>): void
  /** A screen was opened, or appears again. */
  logPage(view: UsedScreen): void
  logException(error: Error, origin?: FailureOrigin): void
  /** Takes the channel's record of its connection, which has just ended. */
  logSyncPerformance(): void
  /** The app has gone to the background, and come back. */
  onPause(): void
  onResume(): void
  /** Saves the records and stops. */
  terminate(): void
}

export interface FailureOrigin {
  /** No code of the app has caught it. */
  readonly uncought?: boolean
  /** The renderer has raised it. */
  readonly client?: boolean
}

/** `pid`: its design id. */
export interface UsedScreen {
  readonly pid?: string | undefined
  readonly name?: string | undefined
  readonly className?: string | undefined
}

export interface UsageEvent {
  /** Design id and name of the element or the screen. */
  eleId: string
  eleName: string
  eleType: 'element' | 'page'
  eventName: string
  /** Design id of its screen. */
  parentViewId: string
}
