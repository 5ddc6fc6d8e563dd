import { execFile } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { expect, onTestFinished, test } from 'vitest'

test('whoever starts the connector first reads what must run before it', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'connector-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const start = promisify(execFile)(process.execPath, ['--import', 'tsx', 'tools/connector.ts'], {
    env: { ...process.env, DATA_DIR: folder },
  })
  await expect(start).rejects.toMatchObject({
    stderr: expect.stringMatching(/^The .*npm run sample/) as string,
  })
})
