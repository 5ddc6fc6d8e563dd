import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { FS } from '../../fs/fs'
import { NodeDriver } from '../../fs/node/nodeDriver'
import type { Sync } from '../sync'
import { sendArgument } from './sentFiles'

test('a file from a session on the cloud arrives with its ending and its name, as from a phone', async () => {
  const rootPath = await mkdtemp(join(tmpdir(), 'files-'))
  onTestFinished(() => rm(rootPath, { recursive: true }))
  const driver = new NodeDriver({ rootPath, publicUrl: 'http://host/app' })
  const [sender, receiver] = [new FS(driver), new FS(driver)]
  const file = sender.file('7.png', 'temp')
  await file.create()
  await file.close()
  file.originalName = 'Menù.PNG'
  const app = { runsLocally: () => false, application: { sessionMap: new Map([['S1', { fs: receiver }]]) } }
  const sync = { app, sessid: 'S1', connect: () => Promise.resolve(true) } as unknown as Sync
  const path = expect.stringMatching(/.\.png$/) as string
  expect(await sendArgument(sync, file)).toEqual({ type: 'file', data: path })
  expect([...receiver.tempFiles]).toMatchObject([{ path, originalName: 'Menù.PNG' }])
})
