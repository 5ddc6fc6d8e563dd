// Runs the commands of the application side in their order. It works in slices, so that the page has time to paint and
// to react.

import type { ClientCommand } from '../../common/protocol'
import { plainText } from '../../common/texts'
import { isRecord } from '../../common/values'
import type { Client } from '../client'
import { holdFocus } from '../browser/heldFocus'
import { holdPlace } from '../browser/heldPlace'
import { callOperation } from './clientObject'
import type { ClientObject } from './clientObject'
import { CommandCache } from './commandCache'
import { ComingWidget } from '../element/comingWidget'
import { Element } from '../element/element'
import { loggedArgument } from './masking'
import { expandCommand } from './nameExpansion'
import { postToPreview } from '../session/preview'

/** Milliseconds of a slice. A command that takes longer is still finished. */
const SLICE = 10
/** How many property updates run between two looks at the clock. */
const CLOCK_INTERVAL = 16

export class CommandLoop {
  readonly cache = new CommandCache()
  /** The number of frames in which commands have run. Only the debug log needs it. */
  private frames = 0
  private frame: number | undefined

  constructor(private readonly client: Client) {
    // A hidden page gets no frames, so the loop starts again when the page is shown.
    document.addEventListener('visibilitychange', () => this.goOn())
  }

  /** Takes a list of commands. They run at once until the app has started, and later with the next frame. */
  add(list: readonly ClientCommand[]): void {
    const { client, cache } = this
    const expanded = client.isOffline() ? list : list.map(expandCommand)
    const last = expanded.at(-1)
    const commands = last?.id === 'terminate' && !last.obj ? [last] : expanded
    if (!client.mainFrame.requirements.paused) cache.purge(commands)
    cache.add(commands)
    if (client.mainFrame.appStarted && !document.hidden && !client.mainFrame.isEditing()) this.goOn()
    else this.runSlice()
  }

  /** Runs commands until the slice is over or none is left. */
  runSlice(): void {
    const { client, cache } = this
    const { requirements } = client.mainFrame
    if (requirements.paused || cache.length === 0) return
    client.mainFrame.taps.look()
    const held = [holdFocus(client.root), holdPlace(client.mainFrame)]
    const release = (): void => held.forEach((letGo) => letGo())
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
        // Nobody would answer the app, which waits without a limit.
        if (!command.obj && isRecord(command.cnt))
          client.mainFrame.sendAnswer(command.cnt.cbId, { err: messageOf(error) })
      }
      if (requirements.paused) {
        // The command has asked for files that are still loading. It runs again when they are there.
        cache.putBack(command)
        release()
        return
      }
      requirements.forgetFailed()
      // The tree may be half-built here, and must not be painted.
      if (command.id === 'insertBefore' || command.id === 'removeChild') mayStop = false
      // Reading the clock takes as long as a small update does.
      updates = command.id === 'updateElement' ? updates + 1 : 0
      if (mayStop && updates % CLOCK_INTERVAL === 0 && performance.now() - start > SLICE) break
    }
    release()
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
    } else if (target instanceof ComingWidget) {
      target.take(id, (object) => runOperation(object, command))
    } else if (target && target !== client.mainFrame.device) {
      runOperation(target, command)
    } else if (obj.startsWith('device-')) {
      client.mainFrame.device.processRequest(command)
    } else if (obj === 'app-academy') {
      postToPreview({ type: id, txt: command.txt })
    } else if (obj === 'preview') {
      postToPreview({ type: command.type, cnt })
    }
  }

  private report(command: ClientCommand, error: unknown): void {
    // The session's trace finds the element by this id.
    const id = command.obj ?? command.id
    const stack = isRecord(error) ? error.stack : undefined
    const content = { id, error: { message: `FE: ${messageOf(error)}`, stack } }
    this.client.mainFrame.sendEvents([{ id: 'onUpdateElementError', content }])
  }
}

function messageOf(error: unknown): string {
  return plainText((isRecord(error) ? error.message : undefined) ?? error)
}

/** A command for an operation that the object does not offer is skipped. */
function runOperation(target: ClientObject, { id, cnt, content }: ClientCommand): void {
  if (id === 'updateElement') {
    if (target instanceof Element && isRecord(cnt)) target.takeProperties(cnt)
  } else if (isRecord(cnt) && Array.isArray(cnt.params)) callOperation(target, id, cnt.params)
  else callOperation(target, id, [content ?? cnt])
}
