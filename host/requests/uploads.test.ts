/*
 * Runs Uploads on in-memory streams to see how it shares memory between networks and how it ends
 * forms that fail. The first test fills one network's part through receiveText and then frees it.
 * The other two hand receive a multipart body and a fake create that fails, so no file is written.
 */
import { once } from 'node:events'
import type { IncomingMessage } from 'node:http'
import { PassThrough, Readable } from 'node:stream'
import { setImmediate as turn } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { TooLargeError } from './temporaryFiles'
import type { TemporaryFiles } from './temporaryFiles'
import { Uploads } from './uploads'

const MEGABYTE = 1024 * 1024

test('bodies that never end keep out nobody of another network', async () => {
  const uploads = new Uploads({ files: {} as TemporaryFiles, publicUrl: '', limit: 10 * MEGABYTE })
  const send = (remoteAddress: string) => {
    const body = new PassThrough()
    const request = Object.assign(body, { headers: {} }) as unknown as IncomingMessage
    return { body, received: uploads.receiveText(request, remoteAddress, MEGABYTE) }
  }
  const endless = Array.from({ length: 40 }, () => send('10.0.0.1'))
  // A network may take n megabytes while n is at most 32 - n. So 16 of these 40 bodies are
  // counted, and the 17th is refused because 17 > 15.
  for (const { body } of endless) body.write(Buffer.alloc(MEGABYTE, 'a'))
  await turn()
  const ask = (remoteAddress: string): Promise<string> => {
    const { body, received } = send(remoteAddress)
    body.end('b')
    return received
  }
  await expect(ask('10.0.0.1')).rejects.toThrow('troppo grande')
  expect(await ask('10.0.0.2')).toBe('b')
  for (const { body } of endless) body.end()
  // The 24 refused bodies reject only now, as they are read to their end first. The other 16 give
  // back their bytes.
  await Promise.allSettled(endless.map(({ received }) => received))
  expect(await ask('10.0.0.1')).toBe('b')
})

// An error that nobody takes makes this run fail.
test('a form that breaks off before its file has a place ends nothing else', async () => {
  const body = new PassThrough()
  // Fails only once the body has closed, so the file's error comes when the form itself is already
  // broken.
  const create = () => once(body, 'close').then(() => Promise.reject(new Error('too late')))
  const files = { create } as unknown as TemporaryFiles
  const uploads = new Uploads({ files, publicUrl: '', limit: MEGABYTE })
  const headers = { 'content-type': 'multipart/form-data; boundary=b' }
  const received = uploads.receive(Object.assign(body, { headers }) as unknown as IncomingMessage, '10.0.0.1')
  body.write('--b\r\nContent-Disposition: form-data; name="f"; filename="a.txt"\r\n\r\nhello')
  await turn()
  body.destroy()
  await expect(received).rejects.toThrow()
})

test('a form whose first file finds no place is refused without a wait for each of the others', async () => {
  const create = vi.fn(() => Promise.reject(new TooLargeError('Il file è troppo grande.')))
  const uploads = new Uploads({
    files: { create } as unknown as TemporaryFiles,
    publicUrl: '',
    limit: MEGABYTE,
  })
  // Each part is a chunk of its own, so the first file's refusal is noted before the second file
  // comes.
  const part = '--b\r\nContent-Disposition: form-data; name="f"; filename="a.txt"\r\n\r\nhello\r\n'
  const headers = { 'content-type': 'multipart/form-data; boundary=b' }
  const request = Object.assign(Readable.from([part, part, '--b--'].map((text) => Buffer.from(text))), {
    headers,
  })
  await expect(uploads.receive(request as unknown as IncomingMessage, '10.0.0.1')).rejects.toThrow('troppo')
  expect(create).toHaveBeenCalledOnce()
})
