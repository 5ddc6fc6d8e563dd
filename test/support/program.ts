// Programs that serve a test, and end with it.

import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { setTimeout as pause } from 'node:timers/promises'
import { findProgram } from '../../common/programs'
import { freePort } from '../../tools/freePort'

export interface Program {
  /** The first group of the pattern in what the program writes. Fails when the program ends without it. */
  says(pattern: RegExp): Promise<string>
  readonly output: string
  readonly hasEnded: boolean
  stop(signal?: NodeJS.Signals): Promise<void>
}

/** On Linux a program can end with the process that has started it, however that ends. */
const WITH_US = findProgram('setpriv') ? ['setpriv', '--pdeathsig', 'KILL'] : []

export function startProgram(
  name: string,
  options: readonly string[],
  environment: Record<string, string> = {},
): Program {
  const [command = name, ...words] = [...WITH_US, name, ...options]
  const program = spawn(command, words, {
    env: { ...process.env, ...environment },
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  let output = ''
  for (const stream of [program.stdout, program.stderr])
    stream.on('data', (piece) => (output += String(piece)))
  let hasEnded = false
  // Those that it has started may still hold its output.
  const ended = once(program, 'exit')
    .catch((error: unknown) => (output += String(error)))
    .then(() => (hasEnded = true))
  return {
    async says(pattern) {
      for (;;) {
        const found = pattern.exec(output)
        if (found) return found[1]!
        if (hasEnded) throw new Error(`${name} has ended: ${output}`)
        await pause(20)
      }
    },
    get output() {
      return output
    },
    get hasEnded() {
      return hasEnded
    },
    async stop(signal) {
      program.kill(signal)
      await ended
    },
  }
}

const MOST_ATTEMPTS = 5

/**
 * Starts a program that must be told its port, and waits until it answers there. Another program may take the port first,
 * even the same one of another test. Then it is started again at another port.
 */
export async function startServer(
  name: string,
  options: (port: number) => readonly string[],
  answers: (port: number) => Promise<boolean>,
  environment?: Record<string, string>,
): Promise<{ port: number; program: Program }> {
  for (let attempt = 1; ; attempt++) {
    const port = await freePort()
    const program = startProgram(name, options(port), environment)
    while (!program.hasEnded) {
      if (await answers(port)) return { port, program }
      await pause(50)
    }
    if (attempt === MOST_ATTEMPTS) throw new Error(`${name} has ended: ${program.output}`)
  }
}
