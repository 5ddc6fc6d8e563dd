// The borders between the folders hold only as long as the lint run really refuses what crosses them.

import { execFile } from 'node:child_process'
import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'

/**
 * A small project in which nearly each file breaks one rule. The path matters as much as the text:
 * app/phone.ts and app/part.cloud.ts have the same content, and only the first may be refused. An
 * import needn't lead to a file: app/door.ts names one that isn't in this list.
 */
const FILES = {
  'runtime/a.ts': 'export const a = 1\n',
  'runtime/documents/b.ts': 'export type B = number\n',
  'runtime/view/room.ts': "import type { B } from '../documents/b'\nexport type C = B\n",
  'runtime/cloud.ts': 'export const d = 1\n',
  'app/door.ts': "import { a } from '../runtime/fs/a'\nexport const e = a\n",
  'app/phone.ts': "import { d } from '../runtime/cloud'\nexport const f = d\n",
  'app/part.cloud.ts': "import { d } from '../runtime/cloud'\nexport const f = d\n",
  'test/app/data/sample.ts': "import { e } from '../../../app/door'\nexport const g = e\n",
  'tools/served.ts': "import { e } from '../app/door'\nexport const g = e\n",
  'client/border.ts': "import { a } from '../runtime/a'\nexport const b = a\n",
  'app/a.cloud.ts': 'export const a = 1\n',
  'app/screen.ts': "import { a } from './a.cloud'\nexport const b = a\n",
  'client/cycle1.ts': "import { two } from './cycle2'\nexport const one: () => number = () => two()\n",
  'client/cycle2.ts': "import { one } from './cycle1'\nexport const two: () => number = () => one()\n",
  'client/floating.ts': 'async function f(): Promise<void> {}\nexport const g = (): void => {\n  f()\n}\n',
  'client/any.ts': 'export const h = (x: any): void => x()\n',
}

test('imports across a border, cycles, unawaited promises and any are refused', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'lint-'))
  // Registered before anything is put into the folder, so that it also goes when an expectation
  // fails. Removing it removes the links, not what they lead to.
  onTestFinished(() => rm(folder, { recursive: true, force: true }))
  for (const name of ['tsconfig.json', '.oxlintrc.json', 'node_modules'])
    await symlink(resolve(name), join(folder, name))
  for (const [name, text] of Object.entries(FILES)) {
    await mkdir(dirname(join(folder, name)), { recursive: true })
    await writeFile(join(folder, name), text)
  }
  const output = await lint(folder)
  // A dot doesn't match a line break, so path and rule must stand in the same line of the output.
  // The unix format prints each finding on one line.
  expect(output).toMatch(/client\/border\.ts.*no-restricted-imports/)
  expect(output).toMatch(/app\/door\.ts.*no-restricted-imports/)
  expect(output).toMatch(/app\/phone\.ts.*no-restricted-imports/)
  expect(output).toMatch(/test\/app\/data\/sample\.ts.*no-restricted-imports/)
  expect(output).toMatch(/tools\/served\.ts.*no-restricted-imports/)
  // The counterpart to app/phone.ts: the ending .cloud.ts permits the same import. On its own this
  // would also pass with empty output, but the other expectations rule that out.
  expect(output).not.toMatch(/app\/part\.cloud\.ts.*no-restricted-imports/)
  expect(output).toMatch(/runtime\/view\/room\.ts.*no-restricted-imports/)
  expect(output).toMatch(/app\/screen\.ts.*no-restricted-imports/)
  expect(output).toMatch(/client\/cycle1\.ts.*no-cycle/)
  // This rule needs to know that f() returns a promise, hence the flag --type-aware in lint().
  expect(output).toMatch(/client\/floating\.ts.*no-floating-promises/)
  expect(output).toMatch(/client\/any\.ts.*no-explicit-any/)
})

/**
 * The linter's path is resolved here, against the directory of the test run, because the child
 * process works in the sample folder.
 */
function lint(folder: string): Promise<string> {
  const args = [
    resolve('node_modules/oxlint/bin/oxlint'),
    '--type-aware',
    '--format=unix',
    'app',
    'client',
    'runtime',
    'test',
    'tools',
  ]
  // The linter exits with an error code when it finds something, which is what the test wants, so
  // the error is ignored and the promise never rejects. If the linter can't start, the output is
  // empty and the first toMatch fails.
  return new Promise((done) => {
    execFile(process.execPath, args, { cwd: folder }, (_error, stdout) => done(stdout))
  })
}
