// Checks the types beside the bundler, which doesn't look at them.

import { spawn } from 'node:child_process'
import { createRequire } from 'node:module'
import { constants, setPriority } from 'node:os'
import { dirname, join } from 'node:path'

const COMPILER = join(dirname(createRequire(import.meta.url).resolve('typescript/package.json')), 'bin/tsc')

/** Gives a function that prints what is wrong now, and when it is mended. `folder`: keeps what is known of unchanged files. */
export function typeChecker(folder: string): () => void {
  const options = ['--incremental', '--tsBuildInfoFile', join(folder, 'types.tsbuildinfo')]
  if (process.stdout.isTTY) options.push('--pretty')
  let isRunning = false
  let isDue = false
  let isWrong = false
  return function check() {
    isDue = isRunning
    if (isRunning) return
    isRunning = true
    // It starts another program, which has to end with it.
    const compiler = spawn(process.execPath, [COMPILER, ...options], { stdio: 'inherit', detached: true })
    const stop = (): boolean => process.kill(-compiler.pid!)
    process.once('exit', stop)
    compiler.once('exit', (code) => {
      process.off('exit', stop)
      isRunning = false
      if (isWrong && code === 0) console.log('The types are right again')
      isWrong = code !== 0
      if (isDue) check()
    })
    // Meanwhile the page loads itself again, and people wait for that.
    if (compiler.pid) setPriority(compiler.pid, constants.priority.PRIORITY_LOW)
  }
}
