// What a push message holds, and what the services make of it.

/** Fields that a service doesn't know travel under their own names. */
export interface PushMessage {
  /** The topic of the app's edition. Apple requires it. */
  topic?: string
  title?: string
  body?: string
  badge?: number
  sound?: string
  priority?: string | number
  /**
   * Until when an iPhone or a browser that is off may still get it, in seconds since 1970. Without it, a browser only gets it
   * within a minute.
   */
  expiry?: number
  /** What the app reads when the user opens the notification. */
  payload?: Record<string, unknown>
  [field: string]: unknown
}

/** The outcome for each device, by its token without the prefix. */
export interface DeviceOutcome {
  sent: { device: string }[]
  failed: { device: string; status: number; response: { reason: string } }[]
}
