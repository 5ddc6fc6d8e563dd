// Sends commands to the renderers. They are collected during a turn and leave together on the next one, in few large
// lists.

import { msgTypeMap, OWNER } from '../../common/hostProtocol'
import type { ClientCommand } from '../../common/protocol'
import { transCmdMap } from '../../common/protocol'
import { nextTurn } from '../../common/turns'
import type { Session } from './session'

/** Which of the session's renderers get commands: with `cide` only the client `cidr`, otherwise all of them. */
interface ClientRoute {
  cidr?: string
  cide?: boolean
}

interface QueuedCommands extends ClientRoute {
  commands: ClientCommand[]
}

const ALL_CLIENTS: ClientRoute = {}

export class CommandQueue {
  private commands: QueuedCommands[] = []
  private methods: QueuedCommands[] = []
  private route = ALL_CLIENTS
  private isFlushAsked = false

  constructor(private readonly session: Session) {}

  /** Method calls leave after all plain commands of their turn, because they may need what those create. */
  add(commands: readonly ClientCommand[], isMethod: boolean): void {
    const queue = isMethod ? this.methods : this.commands
    const last = queue.at(-1)
    const { cidr, cide } = this.route
    if (last && last.cidr === cidr && last.cide === cide) last.commands.push(...commands)
    else queue.push({ cidr, cide, commands: [...commands] })
    this.askForFlush()
  }

  /** All commands that follow go to this client alone, until `sendToAll`. */
  sendOnlyTo(client: string | undefined): void {
    this.route = { cidr: client, cide: true }
  }

  sendToAll(): void {
    this.route = ALL_CLIENTS
  }

  /** What `send` queues goes to all clients, even if the commands around it are for one. */
  forAll(send: () => void): void {
    this.along(ALL_CLIENTS, send)
  }

  /** What `send` queues goes to this client alone. */
  forOne(client: string | undefined, send: () => void): void {
    this.along({ cidr: client, cide: true }, send)
  }

  /** What `send` queues goes to the session's owner, and to no guest. */
  forOwner(send: () => void): void {
    this.along({ cidr: OWNER, cide: true }, send)
  }

  private along(way: ClientRoute, send: () => void): void {
    const { route } = this
    this.route = way
    send()
    this.route = route
  }

  private askForFlush(): void {
    if (this.isFlushAsked) return
    this.isFlushAsked = true
    // Runs at the very end of the turn. Changed elements have added their commands by then.
    nextTurn(() => queueMicrotask(() => this.flush()))
  }

  private flush(): void {
    this.isFlushAsked = false
    const { application, id: sid, proxy } = this.session
    if (application.isOffline() && !proxy) {
      application.log('WARN', 'App.Session.sendCmdCache: No proxy set')
      return
    }
    // The lists are emptied before they are sent: the receiver may answer at once, which causes commands for the next
    // turn.
    const leaving = [...this.commands, ...this.methods]
    this.commands = []
    this.methods = []
    for (const { cidr, cide, commands } of leaving) {
      if (proxy) proxy.send(this.session, commands, cidr)
      else
        application.sendToHost({
          type: msgTypeMap.processRequest,
          sid,
          cidr,
          cide,
          content: commands.map(withShortId),
        })
    }
  }
}

function withShortId(command: ClientCommand): ClientCommand {
  const id = transCmdMap.get(command.id)
  return id ? { ...command, id } : command
}
