// The way to the hosting process. A busy process answers many phones in one turn, and each write takes about as long as
// making a short answer. So messages of the channel leave together at the end of the turn.

import type { SentToHost, SyncEnvelope, WrittenMessage } from '../../common/hostProtocol'
import { nextTurn, throwUncaught } from '../../common/turns'
import type { HostPort } from '../application/application'

/** Calls `done` when the message has left this process. */
type Write = (message: SentToHost | readonly SentToHost[], done: () => void) => void

const writeToParent: Write = (message, done) => process.send?.(message, undefined, undefined, done)

export function openHostPort(write = writeToParent): HostPort {
  let waiting: WrittenMessage[] = []
  let taken = Promise.resolve()

  // When the channel closes, nobody hears the messages any more, and the process ends.
  const send = (message: SentToHost | readonly SentToHost[]): Promise<void> =>
    new Promise((resolve) => write(message, resolve))

  const sendWaiting = async (): Promise<void> => {
    const messages = waiting
    waiting = []
    if (messages.length > 0) await send(messages)
  }

  return {
    send(message) {
      if (message.type === 'sync') {
        const written = writeMessage(message)
        if (!written) return
        waiting.push(written)
        if (waiting.length === 1) taken = new Promise((resolve) => nextTurn(() => resolve(sendWaiting())))
        return
      }
      // All messages arrive in their order, and the process may end after this one.
      const earlier = sendWaiting()
      taken = Promise.all([earlier, send(message)]).then(() => undefined)
    },
    taken: () => taken,
    exit() {
      taken = sendWaiting()
      process.exit()
    },
  }
}

/** Nothing when it can't be written. Others must not suffer from that. */
function writeMessage({ sid, cnt }: SyncEnvelope): WrittenMessage | undefined {
  try {
    return { type: 'sync', sid, id: cnt.id, text: JSON.stringify({ sid, cnt }) }
  } catch (error) {
    throwUncaught(error)
    return undefined
  }
}
