// Runs the commands of the application side in the order in which they came, in slices that leave the page time to
// paint and to react.

import type { ClientCommand } from '../common/protocol'
import { plainText } from '../common/texts'
import { isRecord } from '../common/values'
import type { Client } from './client'
import { callOperation } from './clientObject'
import type { ClientObject } from './clientObject'
import { CommandCache } from './commandCache'
import { loggedArgument } from './masking'
import { expandCommand } from './nameExpansion'
import { postToPreview } from './preview'

/** How long a slice may last, in ms. The command that passes it is still run to its end. */
const SLICE = 10
/** How many property updates run between two looks at the clock. */
const CLOCK_INTERVAL = 8

export class CommandLoop {
  readonly cache = new CommandCache()
  /** Display frames that ran commands; part of the debug log. */
  private frames = 0
  private frame: number | undefined

  constructor(private readonly client: Client) {
    // A page that was hidden got no frames.
    document.addEventListener('visibilitychange', () => this.goOn())
  }

  /** Takes a list in. It runs at once until the app has started, then with the next display frame. */
  add(list: readonly ClientCommand[]): void {
    const { client, cache } = this
    const commands = client.isOffline() ? list : list.map(expandCommand)
    const last = commands.at(-1)
    if (last?.id === 'terminate' && !last.obj) {
      cache.add([last])
    } else {
      if (!client.mainFrame.requirements.paused) cache.purge(commands)
      cache.add(commands)
    }
    if (client.mainFrame.appStarted && !document.hidden && !client.mainFrame.isEditing()) this.goOn()
    else this.runSlice()
  }

  /** Runs commands until the slice is over or none is left. */
  runSlice(): void {
    const { client, cache } = this
    const { requirements } = client.mainFrame
    if (requirements.paused) return
    const start = performance.now()
    let mayStop = !client.mainFrame.isEditing()
    let reported = false
    let updates = 0
    while (cache.length > 0) {
      const command = cache.take()!
      if (client.logcmd)
        console.log('-->', this.frames, command.obj, command.id, loggedArgument(client, command))
      try {
        this.run(command)
      } catch (error) {
        console.error(`The command ${command.id} failed:`, error)
        if (!reported) this.report(command, error)
        reported = true
      }
      if (requirements.paused) {
        // It asked for files that are not there yet and runs again, from its beginning, when they are.
        cache.putBack(command)
        return
      }
      requirements.forgetFailed()
      // Nobody shall see a half-built tree.
      if (command.id === 'insertBefore' || command.id === 'removeChild') mayStop = false
      // Reading the clock takes as long as a small update does.
      updates = command.id === 'updateElement' ? updates + 1 : 0
      if (mayStop && updates % CLOCK_INTERVAL === 0 && performance.now() - start > SLICE) break
    }
    this.goOn()
  }

  /** Asks for a frame when commands wait. */
  goOn(): void {
    if (this.cache.length === 0 || this.frame !== undefined) return
    this.frame = requestAnimationFrame(() => {
      this.frame = undefined
      this.frames++
      this.runSlice()
    })
  }

  private run(command: ClientCommand): void {
    const { client } = this
    const { obj, id, cnt } = command
    const target = obj ? client.eleMap.get(obj) : undefined
    if (!obj) {
      client.mainFrame.runAppCommand(id, cnt)
    } else if (target && target !== client.mainFrame.device) {
      runOperation(target, command)
    } else if (obj.startsWith('device-')) {
      client.mainFrame.device.processRequest(command)
    } else if (obj === 'app-academy') {
      window.parent.postMessage({ type: id, txt: command.txt }, '*')
    } else if (obj === 'preview') {
      postToPreview({ type: command.type, cnt })
    }
  }

  private report(command: ClientCommand, error: unknown): void {
    const failure = isRecord(error) || error instanceof Error ? error : { message: error }
    const message = failure.message === undefined ? plainText(error) : plainText(failure.message)
    // The session finds the element in its trace by this id.
    const id = command.obj ?? command.id
    const content = { id, error: { message: `FE: ${message}`, stack: (failure as Partial<Error>).stack } }
    this.client.mainFrame.sendEvents([{ id: 'onUpdateElementError', content }])
  }
}

/** A command for an operation that the object does not offer is skipped. */
function runOperation(target: ClientObject, { id, cnt, content }: ClientCommand): void {
  // The widget takes out of the set what it handles, and the sender may still hold the record.
  if (id === 'updateElement') callOperation(target, id, [{ ...(cnt as object) }])
  else if (isRecord(cnt) && Array.isArray(cnt.params)) callOperation(target, id, cnt.params)
  else callOperation(target, id, [content ?? cnt])
}
