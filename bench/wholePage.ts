// Renderer and application side together in one page, as on a phone.

import { startClient } from '../client/widgets/base/widgets.fixture'
import { Application } from '../runtime/application/application'
import { processAppMessage } from '../runtime/entry/messageIntake'
import type { Session } from '../runtime/session/session'

export interface WholePage {
  session: Session
  client: ReturnType<typeof startClient>['client']
}

/**
 * Joins the two sides by direct calls: the client's events go to the application under the
 * session's id, and the session's commands go straight to the main frame.
 */
export function openPage(): WholePage {
  const { client } = startClient({ offline: true })
  const application = new Application({ offline: true })
  const session = application.createSession()
  client.setProxy({
    send: (_sender, events) => processAppMessage(application, { sid: session.id, content: events }),
  })
  session.proxy = { send: (_sender, commands) => client.mainFrame.processRequest(commands) }
  return { session, client }
}

/**
 * Asks at once and then about every millisecond until the result is truthy. There is no time
 * limit, so a condition that stays false, 0 or empty waits forever.
 */
export async function until<T>(condition: () => T): Promise<T> {
  for (;;) {
    const result = condition()
    if (result) return result
    await new Promise((resolve) => setTimeout(resolve, 1))
  }
}
