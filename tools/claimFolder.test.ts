import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { expect, test } from 'vitest'
import { claimFolder } from './claimFolder'

test('nobody builds where a server runs, until that has ended', async () => {
  const folder = `/tmp/served-${process.pid}`
  const claim = `import { claimFolder } from './tools/claimFolder'; await claimFolder('${folder}')`
  const another = () => promisify(execFile)(process.execPath, ['--import', 'tsx', '-e', claim])
  await another()
  await claimFolder(folder)
  await expect(another()).rejects.toThrow(`another server runs from ${folder}`)
})
