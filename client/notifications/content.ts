// What a notification holds, on its way from the page or from a push service to the worker that shows it.

/** What choosing it leads to. */
export interface NotificationAction {
  openURL?: string
  webRequestUrl?: string
  webRequestOpt?: {
    method?: string
    headers?: Record<string, string>
    body?: string
    /** Titles of the notification that tells how it went. */
    showResponse?: { successMessage?: string; errorMessage?: string }
  }
}

export interface NotificationContent extends NotificationAction {
  title?: string
  body?: string
  icon?: string
  image?: string
  actions?: (NotificationAction & { action: string; title: string })[]
  /** Comes back when it is clicked. */
  payload?: unknown
  /** Further options of the browser. */
  webOptions?: NotificationOptions
  /** Of the call that has shown it. */
  reqId?: string
}

/** What the worker tells the page. */
export interface NotificationAnswer {
  reqId: string
  result: { title: string; message: string; payload: unknown; action: string; id: string }
}
