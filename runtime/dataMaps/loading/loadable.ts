// What a list does when rows don't come for which its user waits. He may not scroll any more, so it has to ask by itself.

import { inBackground } from '../../errors/inBackground'
import type { DataMap } from '../dataMap'

/** Milliseconds. There may be a connection, and the database can't answer. */
const PAUSE = 2000

const waiting = new WeakSet<DataMap>()

/** Calls it when another load makes sense: after a pause, and once there is a connection. */
export function whenLoadable(map: DataMap, ask: () => Promise<void> | void): void {
  if (waiting.has(map)) return
  waiting.add(map)
  const { app } = map
  inBackground(app, async () => {
    await app.sleep(PAUSE)
    await app.sync?.whenConnected()
    waiting.delete(map)
    if (!map.isClosed) await ask()
  })
}
