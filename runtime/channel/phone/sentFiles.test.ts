/*
 * Checks how files travel as arguments from one FS to another, and that answers refuse them. Both
 * FS objects share one driver on a temporary folder, but each keeps its own tempFiles, where the
 * tests see what has arrived. The last test goes the whole way through remoteCall and the
 * fileCalls of a SyncDO.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { FS } from '../../fs/fs'
import { NodeDriver } from '../../fs/node/nodeDriver'
import type { Sync } from '../sync'
import type { SyncCmd } from '../syncCmd'
import { SyncDO } from '../syncDO'
import { serializeObject } from '../taggedValues'
import { Document } from '../../documents/document'
import { remoteCall } from './remoteCall'
import { sendArgument } from './sentFiles'

async function files(): Promise<readonly [sender: FS, receiver: FS]> {
  const rootPath = await mkdtemp(join(tmpdir(), 'files-'))
  onTestFinished(() => rm(rootPath, { recursive: true }))
  const driver = new NodeDriver({ rootPath, publicUrl: 'http://host/app' })
  return [new FS(driver), new FS(driver)]
}

function syncTo(receiver: FS): Sync {
  // The receiving FS is found by the session id, so the key in sessionMap must equal sessid.
  const app = { runsLocally: () => false, application: { sessionMap: new Map([['S1', { fs: receiver }]]) } }
  return { app, sessid: 'S1', connect: () => Promise.resolve(true) } as unknown as Sync
}

test('a file from a session on the cloud arrives with its ending and its name, as from a phone', async () => {
  const [sender, receiver] = await files()
  const file = sender.file('7.png', 'temp')
  await file.create()
  await file.close()
  file.originalName = 'Menù.PNG'
  const path = expect.stringMatching(/.\.png$/) as string
  expect(await sendArgument(syncTo(receiver), file)).toEqual({ type: 'file', data: path })
  expect([...receiver.tempFiles]).toMatchObject([{ path, originalName: 'Menù.PNG' }])
})

test('an answer with a file fails, and says what to send instead', async () => {
  const [fs] = await files()
  const file = fs.file('7.png')
  // A file is refused alone, in a list and as a property of an object.
  for (const answer of [file, [file], { picture: file }])
    expect(() => serializeObject(answer)).toThrow('getPublicUrl')
})

test('of hundreds of files that are sent at once, only a few wait for their calls on the cloud', async () => {
  const [sender, receiver] = await files()
  const plugin = new SyncDO(syncTo(receiver), {} as SyncCmd)
  let most = 0
  // Plays a cloud that finishes one call at a time: it notes how many files lie there, then takes
  // out the oldest, as a Set keeps the order of insertion.
  plugin.sendCommand = async () => {
    most = Math.max(most, receiver.tempFiles.size)
    const [sent] = receiver.tempFiles
    receiver.tempFiles.delete(sent!)
  }
  const file = sender.file('7.png', 'temp')
  await file.create()
  await file.close()
  const calls = Array.from({ length: 60 }, () =>
    remoteCall(plugin, Document, 'keep', [sender.file(file.path, 'temp')], {}),
  )
  await Promise.all(calls)
  // If all 60 calls sent their files at once, up to 60 would lie there together.
  expect(most).toBeLessThan(10)
})
