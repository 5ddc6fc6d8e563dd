// A session without a page. Tests read the commands that a renderer would get.

import type { MessageToHost } from '../../common/hostProtocol'
import type { ClientCommand } from '../../common/protocol'
import { turnEnded } from '../../common/turns'
import { Application } from '../../runtime/application/application'
import type { Session } from '../../runtime/session/session'

export interface TestSession {
  application: Application
  session: Session
  /** The commands since the last call. */
  sent: () => Promise<ClientCommand[]>
  /** What a session on the cloud has sent to the hosting process. */
  toHost: MessageToHost[]
}

/** `register` gives the application its classes. */
export function openSession({
  offline = true,
  register,
}: { offline?: boolean; register?: (application: Application) => void } = {}): TestSession {
  const application = new Application({ offline })
  register?.(application)
  const commands: ClientCommand[] = []
  const toHost: MessageToHost[] = []
  application.host = {
    send(message) {
      toHost.push(message)
      if (message.type === 'pr') commands.push(...message.content)
    },
    exit() {},
  }
  const session = application.createSession()
  if (offline) session.proxy = { send: (_session, list) => void commands.push(...list) }
  return {
    application,
    session,
    toHost,
    async sent() {
      // Changed elements give their commands to the queue on one turn. The queue sends them on the next.
      await turnEnded()
      await turnEnded()
      return commands.splice(0)
    },
  }
}
