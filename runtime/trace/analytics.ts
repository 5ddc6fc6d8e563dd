// What a session reports for usage analytics. Nothing records it yet, so sessions have no analytics.

export interface Analytics {
  logEvent(event: UsageEvent): void
  /** A screen was opened. */
  logPage(view: UsedScreen): void
  logException(error: Error): void
  /** The app has gone to the background, and come back. */
  onPause(): void
  onResume(): void
  saveIP(address: string): void
  /** Saves the records and stops. */
  terminate(): void
}

/** `pid`: its design id. */
export interface UsedScreen {
  readonly pid?: string | undefined
  readonly name?: string | undefined
}

export interface UsageEvent {
  /** Design id and name of the element. */
  eleId: string
  eleName: string
  eleType: 'element'
  eventName: string
  /** Design id of its screen. */
  parentViewId: string
}
