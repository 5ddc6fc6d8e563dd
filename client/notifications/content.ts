// The content of a notification, which goes from the page or a push service to the worker that shows it.

/** What happens when the user chooses the notification. */
export interface NotificationAction {
  openURL?: string
  webRequestUrl?: string
  webRequestOpt?: {
    method?: string
    headers?: Record<string, string>
    body?: string
    /** Titles of a second notification, which tells whether that has worked. */
    showResponse?: { successMessage?: string; errorMessage?: string }
  }
}

export interface NotificationContent extends NotificationAction {
  title?: string
  body?: string
  /** What phones also call the text. */
  text?: string
  message?: string
  icon?: string
  image?: string
  actions?: (NotificationAction & { action: string; title: string })[]
  /** The page gets this back when the notification is clicked. */
  payload?: unknown
  /** What phones also call it. */
  data?: unknown
  /** Further options of the browser. */
  webOptions?: NotificationOptions
  /** The id of the call that has shown the notification. */
  reqId?: string
}

/** The worker's message to the page. */
export interface NotificationAnswer {
  reqId: string
  result: { title: string; message: string; payload: unknown; action: string; id: string }
}
