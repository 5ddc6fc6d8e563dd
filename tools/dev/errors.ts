// Tells people what keeps the sources from being built, with file and line.

import { formatMessages } from 'esbuild'
import type { BuildFailure } from 'esbuild'

/** Empty when none of the works has failed. */
export async function errorsOf(...works: readonly Promise<unknown>[]): Promise<string> {
  const failures = (await Promise.allSettled(works)).flatMap((work) =>
    work.status === 'rejected' ? [work.reason as unknown] : [],
  )
  const isOfBundler = (error: unknown): error is BuildFailure => error instanceof Error && 'errors' in error
  const messages = failures
    .filter(isOfBundler)
    .flatMap(({ errors }) => errors)
    // The notes of a plugin's error only tell where the plugin stands.
    .map((message) => (message.pluginName ? { ...message, notes: [] } : message))
  const formatted = await formatMessages(messages, { kind: 'error', color: process.stdout.isTTY })
  const others = failures.filter((error) => !isOfBundler(error)).map(String)
  // Several bundles hold the same file, and then report the same errors.
  return [...new Set([...formatted, ...others])].join('\n').trimEnd()
}
