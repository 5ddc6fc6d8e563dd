// Changes what the platform has written into a new project.

import { readFile, writeFile } from 'node:fs/promises'

/** Fails when the platform's template has changed. */
export async function change(
  file: string,
  changes: readonly (readonly [from: string | RegExp, to: string])[],
): Promise<void> {
  let text = await readFile(file, 'utf8')
  for (const [from, to] of changes) {
    if (typeof from === 'string' ? !text.includes(from) : text.search(from) < 0)
      throw new Error(`${file} has no ${String(from)}`)
    text = text.replace(from, () => to)
  }
  await writeFile(file, text)
}
