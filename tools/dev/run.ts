// `npm run dev`: serves the app, or that of a folder named after `--`, as `npm start` does, and shows in the browser what is
// saved. This process only starts the one that serves, and starts it again when something has changed that a running one can't
// take in.

import { spawn } from 'node:child_process'
import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { DEFAULT_APP, servedApp } from '../servedApp'
import { changesIn, sourcesOf } from './sources'

/** The server itself, and what it writes, draws or compares only at its start. */
const AT_START = /^(host|tools)\/|\/served\b/
const app = process.argv[2] ?? DEFAULT_APP
const { readAtStart } = await servedApp(app)

let server = start()
let isEnding = false
for (const signal of ['SIGINT', 'SIGTERM'] as const)
  process.on(signal, () => {
    isEnding = true
    if (hasEnded(server)) process.exit()
    server.kill(signal)
  })

for await (const files of changesIn(['host', 'tools', ...sourcesOf(app)])) {
  const reason = files.find((file) => AT_START.test(file) || readAtStart?.test(file) || hasEnded(server))
  if (!reason || isEnding) continue
  console.log(`${reason} has changed: the server starts again`)
  if (!hasEnded(server)) {
    server.kill('SIGTERM')
    await once(server, 'exit')
  }
  server = start()
}

function start(): ChildProcess {
  const child = spawn(process.execPath, ['--import', 'tsx', 'tools/dev/serve.ts', app], {
    stdio: 'inherit',
    // Several, since messages pass between them, but few, since they start again at each change.
    env: { WORKERS: '2', ...process.env },
  })
  child.once('exit', () => {
    if (isEnding) process.exit()
    if (child === server && child.exitCode) console.log('The next change starts it again')
  })
  return child
}

function hasEnded({ exitCode, signalCode }: ChildProcess): boolean {
  return exitCode !== null || signalCode !== null
}
