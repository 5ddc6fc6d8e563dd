// The one queue behind every "on the next turn". Timers, message channels and setImmediate keep no order among
// themselves, so everything that must run in order after the current work goes through here.

/** Milliseconds for which Safari allows what belongs to a tap. */
const TAP_TIME = 1000

/** Resolves when the next turn begins. It exists once somebody has asked for that turn. */
let nextBegin: Promise<void> | undefined
const requestTurn = makeTurnRequest()

/** Runs the work on a later turn of the event loop, after all that was asked for earlier. */
export function nextTurn(work: () => void): void {
  nextBegin ??= new Promise((begin) => {
    requestTurn(() => {
      // What the work asks for runs in the turn after this one, so that input and painting get their share.
      nextBegin = undefined
      begin()
    })
  })
  // All work waits for one promise and therefore keeps its order. Each piece runs in the call chain that asked for it:
  // on the cloud, chains carry their own transactions.
  nextBegin.then(work).catch(throwUncaught)
}

/** Resolves when everything that waits for the next turn now has run. */
export function turnEnded(): Promise<void> {
  return new Promise((resolve) => nextTurn(resolve))
}

/** Raises the error outside any call, so that it reaches the platform's handler for uncaught errors. */
export function throwUncaught(error: unknown): void {
  queueMicrotask(() => {
    throw error
  })
}

function makeTurnRequest(): (run: () => void) => void {
  if (typeof setImmediate === 'function') return (run) => void setImmediate(run)
  // A zero-delay timer is held back to 4 ms by browsers, and to a second in hidden pages; a message is not.
  const channel = new MessageChannel()
  let tappedAt = -Infinity
  // Safari copies and opens windows only as part of a tap, to which timers belong and messages don't. Workers have no taps.
  if (typeof document !== 'undefined' && navigator.vendor.startsWith('Apple'))
    addEventListener('click', ({ timeStamp }) => (tappedAt = timeStamp), { capture: true })
  return (run) => {
    if (performance.now() - tappedAt < TAP_TIME) {
      setTimeout(run)
      return
    }
    channel.port1.onmessage = run
    channel.port2.postMessage(null)
  }
}
