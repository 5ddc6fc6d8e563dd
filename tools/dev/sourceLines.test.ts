import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build } from 'esbuild'
import { expect, onTestFinished, test } from 'vitest'
import { answerBy } from '../../host/addresses'
import { sourceLines } from './sourceLines'

test('names the lines of the app that is served, whatever its folder is called', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'lines-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const script = join(folder, 'bakery/home.ts')
  await build({
    stdin: { contents: '\n\nbake()', sourcefile: script, resolveDir: folder },
    outfile: join(folder, 'public/home.js'),
    sourcemap: true,
  })
  const linesOf = async (app: string): Promise<unknown> => {
    const server = createServer(answerBy([sourceLines(join(folder, app), join(folder, 'public'))])).listen(0)
    await once(server, 'listening')
    const { port } = server.address() as AddressInfo
    const at = encodeURIComponent('at bake (http://localhost/home.js:1:1)')
    const answer = await fetch(`http://localhost:${port}/dev/line?at=${at}`)
    server.close()
    return ((await answer.json()) as { lines: unknown }).lines
  }
  expect(await linesOf('bakery')).toEqual([
    { file: expect.stringMatching(/bakery\/home\.ts$/) as string, line: 3 },
  ])
  expect(await linesOf('baker')).toEqual([])
})
