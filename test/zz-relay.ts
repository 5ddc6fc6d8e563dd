/*
 * Starts a relay and prints the port it listens on.
 */
import { startRelay } from '/work/c/supper/test/support/relay'
const r = await startRelay(() => 3180, 50)
console.log(r.port)
